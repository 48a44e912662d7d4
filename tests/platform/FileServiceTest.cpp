#include "Disk.h"

#include <framework/Errors.h>
#include <platform/ClipboardService.h>
#include <platform/FileService.h>

#include <fcntl.h>
#include <QApplication>
#include <QClipboard>
#include <QFileDialog>
#include <QLineEdit>
#include <QMimeData>
#include <sys/mount.h>
#include <thread>
#include <unistd.h>

namespace {

class FileServiceTest : public Disk {
protected:
    FileServiceTest()
    {
        QDir().mkdir(path(".temporary"));
        qputenv("TMPDIR", path(".temporary").toUtf8()); // files outside of this folder do not count as temporary
    }
    ~FileServiceTest() override { qputenv("TMPDIR", _temporary); }

private:
    const QByteArray _temporary = qgetenv("TMPDIR");
};

// Returns the open file dialog, or null if there is none.
QFileDialog* openDialog()
{
    QFileDialog* found = nullptr;
    waitUntil([&] {
        for (auto* widget : QApplication::topLevelWidgets())
            if (auto* dialog = qobject_cast<QFileDialog*>(widget); dialog && dialog->isVisible())
                found = dialog;
        return found;
    });
    return found;
}

// Sets the folder that was used last, as if by an earlier run.
void rememberFolder(FileService& service, const QString& folder)
{
    QFile note(service.localStore()->path() + "/LastFolder.txt");
    ASSERT_TRUE(note.open(QIODevice::WriteOnly) && note.write(folder.toUtf8()) > 0);
}

// Network mount that does not respond. Its requests fail after half a minute, so that blocked threads can continue.
class UnresponsiveMount {
public:
    explicit UnresponsiveMount(const QString& folder)
        : _folder(folder.toStdString()), _device(::open("/dev/fuse", O_RDWR | O_CLOEXEC))
    {
        const auto options = "fd=" + std::to_string(_device) + ",rootmode=40000,user_id=0,group_id=0";
        isMounted = _device >= 0 && ::mount("share", _folder.c_str(), "fuse", 0, options.c_str()) == 0;
        _end = std::jthread([this](std::stop_token token) {
            for (int i = 0; i < 3000 && !token.stop_requested(); ++i)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            hasFailed = true;
            ::close(_device);
        });
    }
    ~UnresponsiveMount()
    {
        _end = {};
        ::umount2(_folder.c_str(), MNT_DETACH);
    }

    bool isMounted = false;
    std::atomic<bool> hasFailed = false;

private:
    const std::string _folder;
    const int _device;
    std::jthread _end;
};

} // namespace

TEST_F(FileServiceTest, tokenIsValidAfterARestartUntilItsFileIsDeleted)
{
    const auto file = createFile("a.pdf", "a");
    const auto folder = directory();
    // Created before the entries are added, like an instance that starts while the previous one is still ending.
    const auto restarted = makeShared<FileService>();
    const auto token = await(makeShared<FileService>()->addFutureAccess(file));
    const auto folderToken = await(makeShared<FileService>()->addFutureAccess(folder));

    EXPECT_EQ(await(await(restarted->getFile(token))->readText()), "a");
    EXPECT_EQ(await(restarted->getDirectory(folderToken))->path(), folder->path());
    EXPECT_FALSE(await(restarted->getDirectory(token)));
    EXPECT_EQ(await(restarted->checkFutureAccess(file)), token);

    // Earlier versions stored the list in another folder.
    const auto list = qEnvironmentVariable("XDG_DATA_HOME") + "/quillmark/FutureAccess.json";
    const auto oldFolder = path("state/quillmark");
    qputenv("XDG_STATE_HOME", path("state").toUtf8());
    ASSERT_TRUE(QDir().mkpath(oldFolder) && QFile::rename(list, oldFolder + "/FutureAccess.json"));
    EXPECT_TRUE(await(makeShared<FileService>()->getFile(token)));

    await(file->remove(true));
    EXPECT_FALSE(await(restarted->getFile(token)));
    EXPECT_EQ(await(restarted->checkFutureAccess(file)), "");
    EXPECT_EQ(await(makeShared<FileService>()->checkFutureAccess(file)), "");
    EXPECT_FALSE(await(restarted->getFile({})));
}

TEST_F(FileServiceTest, tokenOfAnAttachmentIsRemovedWithItsTemporaryFolder)
{
    const auto service = makeShared<FileService>();
    const auto token = await(service->addFutureAccess(createFile(".temporary/pid-1234/a.pdf")));
    ASSERT_TRUE(QDir(path(".temporary/pid-1234")).removeRecursively());
    EXPECT_FALSE(await(service->getFile(token)));
    EXPECT_FALSE(service->getRememberedFile(token));
}

TEST_F(FileServiceTest, tokenIsKeptWhileItsDiskIsNotMounted)
{
    const auto service = makeShared<FileService>();
    const auto token = await(service->addFutureAccess(createFile("disk/a.pdf")));
    ASSERT_TRUE(QFile::rename(path("disk"), path("unplugged")));
    EXPECT_FALSE(await(service->getFile(token)));
    ASSERT_TRUE(QDir().mkdir(path("disk"))); // an empty mount point
    EXPECT_FALSE(await(service->getFile(token)));
    ASSERT_TRUE(QDir().rmdir(path("disk")) && QFile::rename(path("unplugged"), path("disk")));
    EXPECT_TRUE(await(service->getFile(token)));

    // The mount point was removed, but that of another disk still exists.
    ASSERT_TRUE(QDir().mkpath(path("media/stick")) && QDir().mkpath(path("media/other")));
    const auto stick = makeShared<DirectoryWrapper>(path("media/stick"), StorageType::External);
    const auto stickToken = await(service->addFutureAccess(stick));
    ASSERT_TRUE(QDir().rmdir(stick->path()));
    // Read-only, like the parent folder of mount points, which belongs to the system.
    ASSERT_TRUE(QFile::setPermissions(path("media"), QFile::ReadOwner | QFile::ExeOwner));
    EXPECT_FALSE(await(service->getDirectory(stickToken)));
    EXPECT_TRUE(service->getRememberedDirectory(stickToken));
    ASSERT_TRUE(QFile::setPermissions(path("media"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
}

TEST_F(FileServiceTest, filesOfTheSameNameHaveDifferentTokens)
{
    const auto service = makeShared<FileService>();
    await(service->clearFutureAccess());
    const auto first = createFile("one/a.pdf");
    const auto second = createFile("two/a.pdf");
    const auto firstToken = await(service->addFutureAccess(first));
    const auto secondToken = await(service->addFutureAccess(second));
    EXPECT_EQ(await(service->checkFutureAccess(second)), secondToken);

    EXPECT_EQ(service->trimFutureAccess({secondToken}), std::vector{firstToken});
    EXPECT_EQ(await(service->checkFutureAccess(first)), "");
    EXPECT_EQ(await(service->checkFutureAccess(second)), secondToken);
}

TEST_F(FileServiceTest, fullListRemovesOnlyItsOldestEntry)
{
    FutureAccessList list(path("list"));
    std::vector<QString> tokens;
    for (std::size_t i = 0; i <= FutureAccessList::maximumCount; ++i)
        tokens.push_back(list.add(QString::number(i)));
    EXPECT_EQ(list.findPath(tokens[0]), "");
    EXPECT_EQ(list.findPath(tokens[1]), "1");
    EXPECT_EQ(list.findPath(tokens.back()), QString::number(FutureAccessList::maximumCount));
}

TEST_F(FileServiceTest, dataFoldersAreNotAccessibleToOtherUsers)
{
    const auto service = makeShared<FileService>();
    const std::pair<std::shared_ptr<IDirectory>, StorageType> stores[] = {
        {service->localStore(), StorageType::Local},
        {service->roamingStore(), StorageType::Roaming},
        {service->temporaryStore(), StorageType::Temporary},
    };
    for (const auto& [store, type] : stores) {
        EXPECT_EQ(store->storageType(), type);
        constexpr auto others =
            QFileDevice::ReadGroup | QFileDevice::ExeGroup | QFileDevice::ReadOther | QFileDevice::ExeOther;
        EXPECT_FALSE(QFileInfo(store->path()).permissions() & others);
    }
}

TEST_F(FileServiceTest, saveDialogAddsTheExtensionWithoutReplacingAnotherFile)
{
    const auto service = makeShared<FileService>();
    create("Version 1.2.pdf", "precious");
    const std::vector<FileTypeChoice> types{{"PDF document", {".pdf"}}};

    const auto choosing = service->browseForSave(types, "Version 1.2");
    auto* dialog = openDialog();
    ASSERT_TRUE(dialog);
    dialog->setDirectory(path(""));
    dialog->findChild<QLineEdit*>()->setText("Version 1.2");
    static_cast<QDialog*>(dialog)->accept();
    const auto file = await(choosing);

    ASSERT_TRUE(file);
    EXPECT_EQ(file->path(), path("Version 1.2 (2).pdf"));
    EXPECT_EQ(read(path("Version 1.2.pdf")), "precious");

    const auto beside = service->browseForSave(types, "Version 1.2", {}, true);
    EXPECT_EQ(openDialog()->selectedFiles(), QStringList{path("Version 1.2 (3).pdf")});
    openDialog()->reject();
    EXPECT_FALSE(await(beside));

    const auto cancelled = service->browseForFile({".pdf"});
    EXPECT_EQ(openDialog()->directory().path(), QDir(path("")).path()); // the folder that was used last
    openDialog()->reject();
    EXPECT_FALSE(await(cancelled));
    EXPECT_TRUE(waitUntil([&] { return QDir(await(folderForDialog())) == QDir(path("")); }))
        << "The folder was not stored for the next run.";
    EXPECT_THROW(await(service->browseForSave(types, " ")), ArgumentError);
}

TEST_F(FileServiceTest, saveDialogSkipsTemporaryAndReadOnlyFolders)
{
    const auto service = makeShared<FileService>();
    const auto temporary = path(".temporary/pid-1234");
    const auto readOnly = path("lectures");
    ASSERT_TRUE(QDir().mkpath(temporary) && QDir().mkpath(readOnly));
    QFile::setPermissions(readOnly, QFileDevice::ReadOwner | QFileDevice::ExeOwner);
    for (const auto& folder : {temporary, readOnly}) {
        rememberFolder(*service, folder); // earlier versions stored such folders
        const auto choosing = service->browseForSave({{"PDF document", {".pdf"}}}, "attachment", folder);
        auto* dialog = openDialog();
        ASSERT_TRUE(dialog);
        EXPECT_NE(dialog->directory().path(), folder);
        dialog->reject();
        EXPECT_FALSE(await(choosing));
    }
}

TEST_F(FileServiceTest, nextDialogStartsInTheChosenFolderOrItsParent)
{
    const auto service = makeShared<FileService>();
    ASSERT_TRUE(QDir().mkpath(path("media/stick")));
    const auto choosing = service->browseForDirectory();
    auto* dialog = openDialog();
    ASSERT_TRUE(dialog);
    dialog->findChild<QLineEdit*>()->setText(path("media/stick"));
    static_cast<QDialog*>(dialog)->accept();
    ASSERT_TRUE(await(choosing));

    const auto saving = service->browseForSave({{"PDF document", {".pdf"}}}, "notes");
    EXPECT_EQ(openDialog()->directory().path(), path("media/stick"));
    openDialog()->reject();
    EXPECT_FALSE(await(saving));
    const auto next = service->browseForDirectory();
    EXPECT_EQ(openDialog()->directory().path(), path("media"));
    openDialog()->reject();
    EXPECT_FALSE(await(next));
}

TEST_F(FileServiceTest, saveDialogSuggestsAnUnusedNameInAnotherFolder)
{
    const auto service = makeShared<FileService>();
    const auto invoice = createFile("Invoices/invoice.pdf")->path();
    rememberFolder(*service, path("Invoices"));
    const std::pair<QString, QString> cases[]{
        {path("Invoices"), invoice}, {path("renamed since"), path("Invoices/invoice (2).pdf")},
        {path(".temporary/pid-1234"), path("Invoices/invoice (2).pdf")}, // attachment that a mail program has opened
    };
    for (const auto& [folder, proposed] : cases) {
        const auto choosing = service->browseForSave({{"PDF document", {".pdf"}}}, "invoice.pdf", folder);
        auto* dialog = openDialog();
        ASSERT_TRUE(dialog);
        EXPECT_EQ(dialog->selectedFiles(), QStringList{proposed}) << folder.toStdString();
        dialog->reject();
        EXPECT_FALSE(await(choosing));
    }
}

TEST_F(FileServiceTest, saveDialogSuggestsTheSameFileInATemporaryFolder)
{
    const auto service = makeShared<FileService>();
    const auto folder = path(".temporary");
    const std::vector<FileTypeChoice> types{{"PDF document", {".pdf"}}};
    const auto saving = service->browseForSave(types, "a.pdf", folder);
    auto* dialog = openDialog();
    ASSERT_TRUE(dialog);
    dialog->setDirectory(folder);
    static_cast<QDialog*>(dialog)->accept();
    ASSERT_TRUE(await(saving));

    const auto again = service->browseForSave(types, "a.pdf", folder);
    EXPECT_EQ(openDialog()->selectedFiles(), QStringList{folder + "/a.pdf"});
    openDialog()->reject();
    EXPECT_FALSE(await(again));
}

TEST_F(FileServiceTest, dialogDoesNotWaitForAnUnresponsiveNetworkMount)
{
    const auto service = makeShared<FileService>();
    QDir().mkpath(path("share"));
    rememberFolder(*service, path("share"));
    const UnresponsiveMount share(path("share"));
    if (!share.isMounted)
        GTEST_SKIP() << "Only root may mount a file system.";

    const auto choosing = service->browseForSave({{"PDF document", {".pdf"}}}, "a", path("share"));
    auto* dialog = openDialog();
    ASSERT_TRUE(dialog);
    EXPECT_NE(dialog->directory().path(), path("share"));
    dialog->reject();
    EXPECT_FALSE(await(choosing));
    EXPECT_FALSE(share.hasFailed) << "The dialog has waited for the network mount.";
}

TEST_F(FileServiceTest, pastingACopiedFileDoesNotBlockTheUiThreadOnAnUnresponsiveNetworkMount)
{
    QDir().mkpath(path("share"));
    const UnresponsiveMount share(path("share"));
    if (!share.isMounted)
        GTEST_SKIP() << "Only root may mount a file system.";
    auto* const copied = new QMimeData;
    copied->setUrls({QUrl::fromLocalFile(path("share/a.png"))});
    QGuiApplication::clipboard()->setMimeData(copied);

    const auto images = ClipboardService().tryGetImages();
    EXPECT_FALSE(images.isDone() || share.hasFailed);
}

TEST_F(FileServiceTest, dialogOpensWithoutADataFolder)
{
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", create("no folder").toUtf8());
    const auto folder = folderForDialog({path("")});
    qputenv("XDG_DATA_HOME", data);
    EXPECT_EQ(await(folder), path(""));
}

TEST_F(FileServiceTest, itemsOfAFolderAreFetchedOnDemand)
{
    for (int i = 0; i < 25; ++i)
        create(QStringLiteral("%1.PDF").arg(i, 2, 10, QChar('0')));
    create("notes.txt");
    create("sub/deep.pdf");
    const auto service = makeShared<FileService>();
    auto items = service->getItems(directory(), {".pdf"});
    ASSERT_TRUE(await(items.moveNext()));
    EXPECT_EQ(items.current()->itemType(), DirectoryItemType::Directory);
    EXPECT_EQ(await(items.moveNext(100)).size(), 25U);
    EXPECT_FALSE(await(items.moveNext()));
}
