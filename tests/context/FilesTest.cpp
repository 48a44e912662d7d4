#include <document/DataTexts.h>
#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <engine/PDFDoc.h>
#include <filesystem>
#include <framework/ReplaceFile.h>
#include <fstream>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <platform/TileService.h>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <support/ProgramFixture.h>
#include <support/Qpdf.h>

using namespace std::chrono_literals;

namespace {

using Response = ContextResponseType;

// File service with dialogs that the test answers, and a network mount that may not respond.
class PickingFileService : public FileService {
public:
    QString pick; // path that the user picks; the dialog is canceled if it is empty
    QStringList offeredTypes;
    std::optional<TaskSource<>> mountResponse;

    Task<std::shared_ptr<IFile>> getFile(QString token) override
    {
        const auto file = getRememberedFile(token);
        if (mountResponse && file && file->path().contains("/share/"))
            co_await mountResponse->task();
        co_return co_await FileService::getFile(token);
    }

    Task<std::shared_ptr<IFile>> browseForFile(std::vector<QString> fileTypes) override
    {
        offeredTypes = QStringList(fileTypes.begin(), fileTypes.end());
        if (pick.isEmpty())
            co_return nullptr;
        co_return makeShared<FileWrapper>(pick, StorageType::External);
    }
    using FileService::browseForSave;
    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice>, QString, QString, bool) override
    {
        co_return makeShared<FileWrapper>(pick, StorageType::External);
    }
    Task<std::shared_ptr<IDirectory>> browseForDirectory() override
    {
        if (pick.isEmpty())
            co_return nullptr;
        co_return makeShared<DirectoryWrapper>(pick, StorageType::External);
    }
};

// Service for desktop shortcuts that can refuse to create them.
class RefusingTileService : public TileService {
public:
    bool isRefusing = false;

    Task<bool> createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail) override
    {
        if (isRefusing)
            co_return false;
        co_return co_await TileService::createOrUpdate(id, title, onCreateThumbnail);
    }
};

// PDF service that delays opened files until the test releases them.
class GatedPdfService : public PdfService {
public:
    using PdfService::open;

    bool isGateClosed = false;
    std::vector<TaskSource<>> waiting;

    Task<std::shared_ptr<IPdfDocument>> open(std::shared_ptr<IFile> source, bool autoFix, bool isUntrusted) override
    {
        if (isGateClosed) {
            waiting.emplace_back();
            co_await waiting.back().task();
        }
        co_return co_await PdfService::open(source, autoFix, isUntrusted);
    }
};

class Reader : public IDocumentView {
public:
    Subscription createHighlight(quint32, const Rectangle2D&) override { return {}; }
    void showRegion(quint32, const Rectangle2D&) override { }
};

// Tests the program with a folder of user documents.
class FilesTest : public ProgramTest {
protected:
    IFiles& restart()
    {
        stop();
        picker = makeShared<PickingFileService>();
        picker->mountResponse = mountResponse;
        auto services = this->services();
        services.fileService = picker;
        services.pdfService = pdfService;
        services.tileServiceFactory = [tiles = tiles] { return tiles; };
        return start(std::move(services)).files();
    }
    void SetUp() override { restart(); }

    IFiles& files() { return context().files(); }
    IDocuments& documents() { return context().documents(); }
    IServiceFactory& program() { return context(); }
    std::shared_ptr<ContextDoc> shownDocument() { return documents().selectedContextDoc().value(); }

    QString documentPath(const QString& name) const { return _documents.filePath(name); }

    static QByteArray pdf(int pageCount)
    {
        const auto engine = rudu::PDFDoc::create();
        for (int page = 0; page < pageCount; ++page)
            engine->appendPage(engine->createPage({0, 0, 100, 200}));
        return engine->saveToBuffer();
    }
    // Creates a file, and a record for it as in the list of recent files.
    std::shared_ptr<UserFile> createFile(const QString& name, const QByteArray& content) const
    {
        replaceFile(documentPath(name), content);
        return UserFile::create(makeShared<FileWrapper>(documentPath(name), StorageType::External));
    }
    std::shared_ptr<UserPdfFile> createPdf(const QString& name, int pageCount = 1) const
    {
        return std::dynamic_pointer_cast<UserPdfFile>(createFile(name, pdf(pageCount)));
    }
    std::shared_ptr<UserFile> createImage(const QString& name) const
    {
        QImage image(40, 20, QImage::Format_RGB32);
        image.fill(Qt::red);
        image.save(documentPath(name));
        return UserFile::create(makeShared<FileWrapper>(documentPath(name), StorageType::External));
    }

    Response open(std::shared_ptr<UserFile> file, bool asCopy = false)
    {
        return await(files().open(std::move(file), asCopy)).status;
    }
    static QString kindOf(const UserItemBase& item)
    {
        if (item.itemType() == DirectoryItemType::Directory)
            return "folder ";
        return dynamic_cast<const UserPdfFile*>(&item) ? "document " : "picture ";
    }
    std::string recentNames()
    {
        QStringList names;
        for (const auto& file : files().recentFiles())
            names << file->name;
        return names.join(' ').toStdString();
    }
    QStringList picturesOf(const QString& key) const
    {
        return QDir(path("data/v2/Scratch/" + key)).entryList({"*.jpg"}, QDir::Files);
    }

    const std::shared_ptr<RefusingTileService> tiles = std::make_shared<RefusingTileService>();
    const std::shared_ptr<GatedPdfService> pdfService = std::make_shared<GatedPdfService>();
    std::shared_ptr<PickingFileService> picker;
    std::optional<TaskSource<>> mountResponse; // applies from the next start on

private:
    const QTemporaryDir _documents;
};

} // namespace

TEST_F(FilesTest, openedFileIsSelectedAndListed)
{
    createPdf("a.pdf", 3);
    EXPECT_EQ(
        await(files().openViaFileBrowser(false, AcceptedFiles::DocumentAndImageFileTypes)).status, Response::Canceled);
    EXPECT_EQ(picker->offeredTypes.join(' '), ".pdf .jpg .jpeg .png .tiff .tif");
    picker->pick = documentPath("a.pdf");
    EXPECT_EQ(await(files().openViaFileBrowser(false, AcceptedFiles::DocumentFileType)).status, Response::Successful);
    EXPECT_EQ(picker->offeredTypes.join(' '), ".pdf");
    EXPECT_EQ(shownDocument()->pageCount.value(), 3u);
    EXPECT_FALSE(shownDocument()->isTemporary());

    const auto other = createPdf("b.pdf");
    EXPECT_EQ(open(other), Response::Successful);
    EXPECT_EQ(recentNames(), "b.pdf a.pdf");
    const auto first = files().recentFiles().at(1);
    EXPECT_EQ(open(first), Response::Successful);
    EXPECT_EQ(shownDocument()->sourceFile(), first);
    EXPECT_EQ(open(other), Response::Successful);
    EXPECT_EQ(documents().tabbedDocs().count(), 2);

    restart();
    EXPECT_EQ(recentNames(), "b.pdf a.pdf");
    EXPECT_EQ(shownDocument()->sourceFile(), files().recentFiles().at(0));
}

TEST_F(FilesTest, keepsHundredRecentFiles)
{
    stop();
    QJsonArray records{7, QJsonObject{{"StorageType", 9}, {"Key", "bad"}}, QJsonObject{{"Key", 3}},
        QJsonObject{{"StorageType", 0}, {"Key", "gone"}}};
    const auto storage = makeShared<FileService>();
    for (int number = 100; number > 0; --number) {
        const auto key = await(storage->addFutureAccess(createPdf(QString::number(number) + ".pdf")->data));
        records.append(QJsonObject{{"StorageType", 0}, {"Key", key}});
    }
    write("data/v2/RecentFiles.json", QJsonDocument(records).toJson());

    restart();
    EXPECT_EQ(files().recentFiles().count(), 100);
    const auto newest = createPdf("newest.pdf");
    const auto key = await(picker->addFutureAccess(newest->data));
    EXPECT_TRUE(await(files().addRecent(key)).isSuccessful());
    EXPECT_EQ(files().recentFiles().count(), 100);
    EXPECT_EQ(files().recentFiles().at(0)->name, "newest.pdf");
    EXPECT_EQ(files().recentFiles().at(99)->name, "2.pdf");

    // Pinned files stay in the list, because their launchers need the entry.
    await(files().pin(files().recentFiles().at(99)));
    await(files().addRecent(await(picker->addFutureAccess(createPdf("another.pdf")->data))));
    EXPECT_EQ(files().recentFiles().count(), 100);
    EXPECT_EQ(files().recentFiles().at(98)->name, "4.pdf");
    EXPECT_EQ(files().recentFiles().at(99)->name, "2.pdf");

    const auto file = files().recentFiles().at(50);
    EXPECT_EQ(await(files().addRecent(file->key)).result, file);
    EXPECT_EQ(files().recentFiles().at(0), file);
    EXPECT_EQ(files().recentFiles().count(), 100);
    EXPECT_EQ(await(files().addRecent("gone")).status, Response::NotFound);

    const auto saved = QJsonDocument::fromJson(read("data/v2/RecentFiles.json")).array();
    ASSERT_EQ(saved.size(), 100);
    EXPECT_EQ(saved[2].toObject(), (QJsonObject{{"StorageType", 0}, {"Key", key}}));
}

// Two records can refer to the same file if it was picked twice.
TEST_F(FilesTest, removesOnlyOneRecordOfSameFile)
{
    for (int i = 0; i < 2; ++i)
        await(files().addRecent(await(picker->addFutureAccess(createPdf("a.pdf")->data))));
    const auto kept = files().recentFiles().at(0);
    const auto removed = files().recentFiles().at(1);
    EXPECT_EQ(await(files().removeRecent(removed)).status, Response::Successful);
    EXPECT_EQ(files().recentFiles().items(), std::vector{kept});
    EXPECT_EQ(await(files().getRecent(removed->key)).status, Response::NotFound);
    EXPECT_EQ(await(files().removeRecent(createPdf("b.pdf"))).status, Response::NotFound);
}

TEST_F(FilesTest, missingFileIsRemovedFromRecentFiles)
{
    open(createPdf("a.pdf"));
    const auto file = files().recentFiles().at(0);
    await(documents().removeContextDoc(shownDocument()));
    createPdf("b.pdf"); // the folder must not be empty, because that could mean that its disk is not mounted
    QFile::remove(documentPath("a.pdf"));
    EXPECT_EQ(open(file), Response::NotFound);
    EXPECT_EQ(files().recentFiles().count(), 0);
    EXPECT_EQ(await(files().get(file->key)).status, Response::NotFound);
    EXPECT_TRUE(dialogs->shown.empty());
}

TEST_F(FilesTest, keepsFilesOfDisconnectedDisk)
{
    QDir().mkpath(documentPath("disk/Plans"));
    picker->pick = documentPath("disk/Plans");
    await(files().addDirectory());
    for (const char* name : {"disk/a.pdf", "b.pdf", "disk/c.pdf"})
        open(createPdf(name));
    await(documents().removeContextDoc(documents().tabbedDocs().at(0)));
    await(shownDocument()->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));

    ASSERT_TRUE(QFile::rename(documentPath("disk"), documentPath("unplugged")));
    for (int start = 0; start < 2; ++start) {
        restart();
        EXPECT_EQ(recentNames(), "c.pdf b.pdf a.pdf");
        ASSERT_EQ(files().directories().count(), 1);
        EXPECT_EQ(files().directories().at(0)->name, "Plans");
        EXPECT_EQ(shownDocument()->sourcePath.value(), documentPath("disk/c.pdf"));
        EXPECT_EQ(shownDocument()->getPage(1)->rotation(), PageRotation::Clockwise90);
    }
    EXPECT_EQ(open(files().recentFiles().at(2)), Response::NotFound);
    EXPECT_EQ(dialogs->shown,
        std::vector<QString>{"Quillmark cannot open your file|“a.pdf” was not found. Its folder was moved, renamed or "
                             "deleted, or its disk is not connected.|OK"});

    ASSERT_TRUE(QFile::rename(documentPath("unplugged"), documentPath("disk")));
    EXPECT_EQ(await(documents().saveDocument(shownDocument())).status, Response::Successful);
    EXPECT_EQ(open(files().recentFiles().at(2)), Response::Successful);
    EXPECT_EQ(shownDocument()->sourceName.value(), "a.pdf");
    EXPECT_EQ(dialogs->shown.size(), 1u);
}

TEST_F(FilesTest, startDoesNotWaitForUnresponsiveMount)
{
    QDir().mkpath(documentPath("share"));
    for (const char* name : {"share/a.pdf", "b.pdf", "share/c.pdf", "d.pdf"})
        open(createPdf(name));
    for (const int closed : {3, 0})
        await(documents().removeContextDoc(documents().tabbedDocs().at(closed)));
    await(documents().selectDocument(documents().tabbedDocs().at(1)->docId));
    await(shownDocument()->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    stop();
    QFile::remove(documentPath("d.pdf"));

    mountResponse.emplace();
    restart();
    EXPECT_TRUE(waitUntil([&] { return recentNames() == "c.pdf b.pdf a.pdf"; }));
    EXPECT_EQ(documents().tabbedDocs().count(), 2);
    EXPECT_EQ(shownDocument()->sourcePath.value(), documentPath("share/c.pdf"));
    EXPECT_EQ(shownDocument()->getPage(1)->rotation(), PageRotation::Clockwise90);
    ASSERT_EQ(dialogs->shown.size(), 1u);
    EXPECT_TRUE(dialogs->shown[0].startsWith("Some files are not available|c.pdf\n"));

    mountResponse->complete();
    EXPECT_EQ(await(documents().saveDocument(shownDocument())).status, Response::Successful);
    EXPECT_TRUE(waitForWork());
}

TEST_F(FilesTest, resetKeepsTabsAndPinnedFolders)
{
    QDir().mkpath(documentPath("Plans"));
    picker->pick = documentPath("Plans");
    await(files().addDirectory());
    open(createPdf("a.pdf"));
    await(context().reset());
    restart();
    EXPECT_EQ(recentNames(), "");
    EXPECT_EQ(files().directories().count(), 1);
    EXPECT_EQ(shownDocument()->sourcePath.value(), documentPath("a.pdf"));
}

TEST_F(FilesTest, warnsBeforeSixthDocument)
{
    for (int number = 1; number <= 5; ++number)
        ASSERT_EQ(open(createPdf(QString::number(number) + ".pdf")), Response::Successful);
    EXPECT_EQ(open(files().recentFiles().at(4)), Response::Successful);
    const auto fromDesktop = makeShared<FileWrapper>(documentPath("5.pdf"), StorageType::External);
    EXPECT_EQ(open(UserFile::create(fromDesktop)), Response::Successful);
    EXPECT_TRUE(dialogs->shown.empty());

    const auto sixth = createPdf("6.pdf");
    dialogs->answers = {std::nullopt, true, false};
    EXPECT_EQ(open(sixth), Response::Canceled);
    EXPECT_EQ(sixth->key, QString());
    EXPECT_EQ(recentNames(), "5.pdf 4.pdf 3.pdf 2.pdf 1.pdf");
    EXPECT_EQ(dialogs->shown.back(),
        "Warning|Too many open documents may cause Quillmark PDF to become unstable. Open file anyway?|Yes, open "
        "it|Yes && don't show this again|Cancel");
    EXPECT_EQ(open(sixth), Response::Successful);
    EXPECT_EQ(open(createPdf("7.pdf")), Response::Successful);
    EXPECT_EQ(dialogs->shown.size(), 2u); // the answer applies to all later documents

    while (documents().tabbedDocs().count() >= 5)
        await(documents().removeContextDoc(shownDocument()));
    EXPECT_EQ(open(createPdf("5.pdf")), Response::Successful);
    std::optional<Task<ContextResponse>> waiting;
    dialogs->beforeAnswer = [&] { waiting = files().open(createPdf("7.pdf")); };
    EXPECT_EQ(open(createPdf("6.pdf")), Response::Successful);
    ASSERT_TRUE(waiting);
    EXPECT_EQ(await(*waiting).status, Response::Successful);
    EXPECT_EQ(dialogs->shown.size(), 3u);
    EXPECT_FALSE(context().settings().showTooManyDocumentsWarning.value());
}

TEST_F(FilesTest, openedFileIsSelectedWhenUserIsIdle)
{
    const auto file = createPdf("a.pdf");
    open(file);
    open(createPdf("b.pdf"));
    const auto doc = shownDocument();
    userActivity->sinceStroke = 100ms;
    const Task<ContextResponse> openings[] = {files().open(file), files().open(createPdf("c.pdf"))};
    EXPECT_FALSE(waitUntil([&] { return shownDocument() != doc; }, 700));
    ASSERT_EQ(documents().tabbedDocs().count(), 3);
    await(documents().removeContextDoc(documents().tabbedDocs().at(2))); // closed before it was shown
    userActivity->sinceStroke = 1s;
    for (const auto& opening : openings)
        EXPECT_TRUE(await(opening).isSuccessful());
    EXPECT_EQ(shownDocument()->sourceName.value(), "a.pdf");
}

TEST_F(FilesTest, reopensFileThatIsBeingSavedAndClosed)
{
    const auto file = createPdf("a.pdf");
    for (const bool isEach : {false, true}) {
        open(file);
        const auto before = shownDocument();
        before->setSavingState(LoadingState::Loading);
        const auto closing = isEach ? documents().removeAllContextDocs() : documents().removeContextDoc(before);
        const auto opening = files().open(file);
        waitForWork();
        before->setSavingState(LoadingState::LoadSuccessful);
        EXPECT_TRUE(await(closing).isSuccessful());
        EXPECT_TRUE(await(opening).isSuccessful());
        ASSERT_EQ(documents().tabbedDocs().count(), 1);
        EXPECT_EQ(shownDocument(), documents().tabbedDocs().at(0));
        EXPECT_FALSE(shownDocument()->isClosed());
    }
}

TEST_F(FilesTest, asksBeforeReplacingOpenDocumentByNewVersion)
{
    open(createPdf("a.pdf", 1));
    const auto doc = shownDocument();
    const auto openAgain = [&] { return open(await(files().get(doc->sourceKey())).result); };
    await(doc->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    ASSERT_TRUE(await(documents().saveDocument(doc)).isSuccessful());
    EXPECT_EQ(openAgain(), Response::AlreadyExists);
    EXPECT_TRUE(dialogs->shown.empty());

    createPdf("a.pdf", 4);
    dialogs->answers = {false, true};
    EXPECT_EQ(openAgain(), Response::AlreadyExists);
    EXPECT_EQ(shownDocument(), doc);
    EXPECT_EQ(dialogs->shown.back(),
        "Discard old?|You are loading a newer version of a document that is already open.|Discard old|Keep old");
    EXPECT_EQ(open(doc->sourceFile()), Response::Successful);
    EXPECT_EQ(documents().tabbedDocs().count(), 1);
    EXPECT_EQ(shownDocument()->pageCount.value(), 4u);

    const auto note = std::make_shared<DataNote>();
    note->setPage(shownDocument()->getPage(1));
    note->setBounds({10, 10, 28, 28});
    await(shownDocument()->addAnnotation(note));
    ASSERT_TRUE(await(documents().saveDocument(shownDocument())).isSuccessful());
    const auto noted = shownDocument();
    createPdf("a.pdf", 5);
    dialogs->answers = {false, std::nullopt};
    openAgain();
    EXPECT_TRUE(dialogs->shown.back().contains("It may not have the annotations in the old version."));
    EXPECT_EQ(shownDocument()->pageCount.value(), 5u);
    EXPECT_EQ(await(documents().removeContextDoc(noted)).status, Response::Canceled);
}

// Programs such as LaTeX write the whole file again, without the annotations that were saved in it. If another program
// only edits the file, they are still there.
TEST_F(FilesTest, keepsOldVersionIfNewOneLacksAnnotations)
{
    const QByteArray temporary = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkpath(path("tmp")));
    qputenv("TMPDIR", path("tmp").toUtf8()); // otherwise, the documents of this test would count as temporary files
    enum class End { Closed, Restarted, Reset, Discarded };
    struct Case {
        bool isSaved;
        bool isMadeAnew;
        End end;
        int tabs;
    };
    for (const auto& [isSaved, isMadeAnew, end, tabs] :
        {Case{true, true, End::Closed, 2}, {true, true, End::Restarted, 2}, {true, true, End::Reset, 2},
            {true, true, End::Discarded, 1}, {true, false, End::Closed, 1}, {false, true, End::Closed, 1}}) {
        SCOPED_TRACE(QString("%1 %2 %3").arg(isSaved).arg(isMadeAnew).arg(int(end)).toStdString());
        const auto file = createPdf("a.pdf", 1);
        const auto name = file->data->path().toStdString();
        std::filesystem::last_write_time(name, std::filesystem::file_time_type::clock::now() - 1min);
        open(file);
        const auto note = std::make_shared<DataNote>();
        note->setPage(shownDocument()->getPage(1));
        note->setBounds({10, 10, 28, 28});
        await(shownDocument()->addAnnotation(note));
        if (isSaved)
            ASSERT_TRUE(await(documents().saveDocument(shownDocument())).isSuccessful());
        if (isMadeAnew)
            createPdf("a.pdf", 4);
        else
            std::ofstream(name, std::ios::app) << '\n';

        // Answers "Discard old?" if the new file lacks saved annotations, and "Save Changes?" if they were never saved.
        // `false` means "Keep old" or "Discard Changes".
        dialogs->answers = {end == End::Discarded};
        if (end == End::Restarted)
            restart();
        if (end == End::Closed || end == End::Reset)
            EXPECT_TRUE(await(documents().removeContextDoc(shownDocument())).isSuccessful());
        if (end == End::Reset)
            await(context().reset());
        open(UserFile::create(makeShared<FileWrapper>(documentPath("a.pdf"), StorageType::External)));
        Reader reader;
        shownDocument()->attachView(reader);
        ASSERT_TRUE(waitForWork());
        ASSERT_EQ(documents().tabbedDocs().count(), tabs);
        const auto last = documents().tabbedDocs().at(tabs - 1);
        await(last->ensurePdfDocIsReady());
        EXPECT_EQ(last->getPage(1)->hasAnnotations(), tabs == 2 || !isMadeAnew);
        EXPECT_EQ(last->hasUnsavedChanges.value(), tabs == 2);
        dialogs->answers = {false};
        EXPECT_TRUE(await(documents().removeAllContextDocs()).isSuccessful());
    }
    qputenv("TMPDIR", temporary);
}

// The user saves the old version under another name while the program asks whether to discard it.
TEST_F(FilesTest, oldVersionKeepsFileOfSaveAs)
{
    open(createPdf("a.pdf", 1));
    const auto doc = shownDocument();
    const auto note = std::make_shared<DataNote>();
    note->setPage(doc->getPage(1));
    note->setBounds({10, 10, 28, 28});
    await(doc->addAnnotation(note));
    ASSERT_TRUE(await(documents().saveDocument(doc)).isSuccessful());
    createPdf("a.pdf", 4);
    picker->pick = createPdf("b.pdf")->data->path(); // the save dialog creates the file
    dialogs->beforeAnswer = [&] { EXPECT_TRUE(await(documents().saveDocumentAs(doc, {})).isSuccessful()); };
    dialogs->answers = {false};
    open(await(files().get(doc->sourceKey())).result);
    EXPECT_EQ(doc->sourcePath.value(), documentPath("b.pdf"));
    EXPECT_FALSE(doc->hasUnsavedChanges.value());
    EXPECT_EQ(shownDocument()->sourcePath.value(), documentPath("a.pdf"));
}

TEST_F(FilesTest, warnsBeforeDiscardingLockedDocument)
{
    const auto createLocked = [&](int pages) { return createFile("a.pdf", qpdf::encrypted(pdf(pages), "u", "o")); };
    open(createLocked(1));
    dialogs->answers = {false};
    open(createLocked(2));
    ASSERT_EQ(dialogs->shown.size(), 1u);
    EXPECT_TRUE(dialogs->shown[0].contains("It may not have the annotations in the old version."));
}

TEST_F(FilesTest, keepsUnsavedEditsNextToNewVersion)
{
    open(createPdf("a.pdf", 1));
    const auto doc = shownDocument();
    await(doc->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    createPdf("a.pdf", 4);
    EXPECT_EQ(open(await(files().get(doc->sourceKey())).result), Response::Successful);
    EXPECT_TRUE(dialogs->shown.empty());
    EXPECT_EQ(shownDocument()->pageCount.value(), 4u);

    restart();
    ASSERT_EQ(documents().tabbedDocs().count(), 2);
    const auto edited = documents().tabbedDocs().at(0);
    await(documents().selectDocument(edited->docId));
    EXPECT_TRUE(edited->isTemporary());
    EXPECT_EQ(edited->getPage(1)->rotation(), PageRotation::Clockwise90);
    EXPECT_EQ(documents().tabbedDocs().at(1)->sourcePath.value(), documentPath("a.pdf"));
}

TEST_F(FilesTest, keepsTabOfEmptiedFile)
{
    open(createPdf("a.pdf"));
    const auto doc = shownDocument();
    createFile("a.pdf", {});
    EXPECT_ANY_THROW(open(await(files().get(doc->sourceKey())).result));
    EXPECT_TRUE(dialogs->shown.empty());
    EXPECT_EQ(shownDocument(), doc);
    EXPECT_TRUE(doc->isTemporary() && doc->hasUnsavedChanges.value());
}

TEST_F(FilesTest, openPdfReadsCopyWithUnsavedChanges)
{
    const auto shown = createPdf("a.pdf", 2);
    open(shown);
    await(shownDocument()->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    const auto first = await(files().openPdf(shown->data));
    const auto second = await(files().openPdf(createPdf("b.pdf", 3)->data));
    for (const char* name : {"a.pdf", "b.pdf"}) {
        QFile file(documentPath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("written anew") > 0);
    }
    first->initialize();
    second->initialize();
    EXPECT_EQ(first->getPage(1)->rotation(), PageRotation::Clockwise90);
    EXPECT_EQ(second->pageCount(), 3u);
}

// A file must not be open in two tabs, because both documents would write to the same working copy.
TEST_F(FilesTest, reopeningSelectsTabOfUnlistedFile)
{
    const auto file = createPdf("a.pdf");
    open(file);
    const auto doc = shownDocument();
    await(files().clearRecent());
    EXPECT_EQ(open(file), Response::AlreadyExists);
    EXPECT_EQ(documents().tabbedDocs().items(), std::vector{doc});
    EXPECT_EQ(recentNames(), "a.pdf");
}

TEST_F(FilesTest, reopensFileThatIsBeingClosed)
{
    open(createPdf("a.pdf"));
    const auto old = shownDocument();
    const auto file = old->sourceFile();
    await(old->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    const auto closing = documents().removeContextDoc(old, true);
    EXPECT_EQ(open(file), Response::Successful);
    await(closing);
    ASSERT_TRUE(shownDocument());
    EXPECT_NE(shownDocument(), old);
    EXPECT_EQ(shownDocument()->getPage(1)->rotation(), PageRotation::None);
    EXPECT_TRUE(QFile::exists(path("data/v2/Scratch/" + file->key + "/Document.pdf")));
}

TEST_F(FilesTest, copiesAndImagesBecomeNewDocuments)
{
    const std::pair<std::shared_ptr<UserFile>, QString> cases[] = {
        {createPdf("plan.v2.pdf"), "plan.v2"}, {createImage("photo.png"), "photo"}};
    for (const auto& [file, title] : cases) {
        userActivity->sinceStroke = 100ms; // the new document is only shown when the user has stopped writing
        const auto opening = files().open(file, true);
        EXPECT_FALSE(waitUntil([&] { return opening.isDone(); }, 300));
        userActivity->sinceStroke = 1s;
        EXPECT_TRUE(await(opening).isSuccessful());
        EXPECT_TRUE(shownDocument()->isTemporary());
        EXPECT_EQ(shownDocument()->sourceName.value().section(".pdf", 0, 0), title);
        EXPECT_EQ(file->key, QString());
    }
    EXPECT_EQ(files().recentFiles().count(), 0);
    EXPECT_TRUE(dialogs->shown.empty());

    EXPECT_EQ(open(createFile("broken.png", "no picture")), Response::Failed);
    EXPECT_EQ(dialogs->shown,
        std::vector<QString>{"Quillmark cannot open your file|“broken.png” cannot be opened. It is damaged, or it is "
                             "not a PDF, JPEG, PNG or TIFF file.|OK"});
}

TEST_F(FilesTest, unreadableFileLeavesNoTab)
{
    const QByteArray cutOff = pdf(1).split('\n').mid(0, 4).join('\n');
    for (const QByteArray& content : {QByteArray("no document"), cutOff})
        EXPECT_ANY_THROW(open(createFile("broken.pdf", content)));
    EXPECT_EQ(documents().tabbedDocs().count(), 0);
    restart();
    EXPECT_EQ(documents().tabbedDocs().count(), 0);
}

TEST_F(FilesTest, listsItemsOfPinnedFolders)
{
    QDir().mkpath(documentPath("Plans/Old"));
    createPdf("Plans/b.PDF");
    createImage("Plans/a.png");
    createFile("Plans/notes.txt", "text");

    EXPECT_EQ(await(files().addDirectory()).status, Response::Canceled);
    picker->pick = documentPath("Plans");
    const auto directory = await(files().addDirectory()).result;
    const auto again = await(files().addDirectory());
    EXPECT_EQ(again.status, Response::AlreadyExists);
    EXPECT_EQ(again.result, directory);
    picker->pick = documentPath("");
    await(files().addDirectory());

    restart();
    ASSERT_EQ(files().directories().count(), 2);
    const auto pinned = files().directories().at(0);
    EXPECT_EQ(pinned->name, "Plans");
    EXPECT_EQ(pinned->path, documentPath("Plans"));
    auto items = files().getItems(pinned);
    QStringList names;
    for (const auto& item : await(items.moveNext(10)))
        names << kindOf(*item) + item->name;
    EXPECT_EQ(names.join(", "), "folder Old, picture a.png, document b.PDF");

    EXPECT_EQ(await(files().removeDirectory(pinned)).status, Response::Successful);
    EXPECT_EQ(await(files().removeDirectory(pinned)).status, Response::NotFound);
    EXPECT_EQ(await(picker->getDirectory(pinned->key)), nullptr);
    EXPECT_EQ(files().directories().count(), 1);
}

TEST_F(FilesTest, pinningCreatesLauncherWithImages)
{
    const auto file = createPdf("a.pdf");
    EXPECT_FALSE(await(files().isPinned(file)));
    EXPECT_EQ(await(files().pin(file)).status, Response::Successful);
    EXPECT_EQ(recentNames(), "a.pdf");
    EXPECT_TRUE(await(files().isPinned(createPdf("a.pdf"))));
    EXPECT_TRUE(await(files().isPinned(file->key)));
    for (const auto size : {QSize(30, 30), QSize(70, 70), QSize(150, 150), QSize(310, 150), QSize(310, 310)}) {
        const auto name =
            QString("data/v2/Thumbnails/%1.%2x%3.png").arg(file->key).arg(size.width()).arg(size.height());
        EXPECT_FALSE(QImage(path(name)).isNull()) << name.toStdString();
    }
    const QDir launchers(path("data/../applications"));
    const auto launcher = launchers.entryList({"quillmark-tile-*"});
    ASSERT_EQ(launcher.size(), 1);
    EXPECT_TRUE(read("data/../applications/" + launcher[0]).contains(path("data/v2/Thumbnails/" + file->key).toUtf8()));

    EXPECT_EQ(await(files().removeRecent(files().recentFiles().at(0))).status, Response::Successful);
    EXPECT_FALSE(await(files().isPinned(file)));
    EXPECT_EQ(launchers.entryList({"quillmark-tile-*"}).size(), 0);
    EXPECT_TRUE(QDir(path("data/v2/Thumbnails")).isEmpty());
}

TEST_F(FilesTest, reportsFailedPinning)
{
    tiles->isRefusing = true;
    EXPECT_EQ(await(files().pin(createPdf("a.pdf"))).status, Response::Canceled);
    tiles->isRefusing = false;
    EXPECT_TRUE(dialogs->shown.empty());
    const auto broken = std::dynamic_pointer_cast<UserPdfFile>(createFile("broken.pdf", "no document"));
    EXPECT_EQ(await(files().pin(broken)).status, Response::Failed);
    EXPECT_EQ(dialogs->shown.size(), 1u);
    EXPECT_FALSE(await(files().isPinned(broken)));
    EXPECT_EQ(files().recentFiles().count(), 0);
    EXPECT_THROW(await(files().pin(std::make_shared<UserPdfFile>())), ArgumentError);
}

TEST_F(FilesTest, clearingTheRecentFilesUnpinsThem)
{
    const auto file = createPdf("a.pdf");
    await(files().pin(file));
    open(createPdf("b.pdf"));
    EXPECT_EQ(await(files().clearRecent()).status, Response::Successful);
    EXPECT_EQ(files().recentFiles().count(), 0);
    EXPECT_FALSE(await(files().isPinned(file)));
    EXPECT_EQ(read("data/v2/RecentFiles.json"), "[]");
}

TEST_F(FilesTest, cachesThumbnailsOfFiles)
{
    const auto picture = [&](const std::shared_ptr<UserFile>& file, std::stop_token token = {}) {
        return await(files().getThumbnail(file, 1, 50, 100, token));
    };
    const auto image = createImage("a.png");
    EXPECT_EQ(picture(image).result, [&] {
        QFile file(documentPath("a.png"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }());

    const auto file = createPdf("a.pdf");
    const auto drawn = picture(file).result;
    EXPECT_EQ(QImage::fromData(drawn).size(), QSize(50, 100));
    file->key = await(picker->addFutureAccess(file->data));
    const auto note = path("data/v2/Scratch/" + file->key + "/Pictures.txt");
    ASSERT_TRUE(QDir().mkpath(note)); // makes every write fail
    EXPECT_EQ(picture(file).result, drawn);
    ASSERT_TRUE(QDir().rmdir(note));
    EXPECT_EQ(picture(file).result, drawn);
    pdfService->isGateClosed = true;
    EXPECT_EQ(picture(file).result, drawn);
    pdfService->isGateClosed = false;
    const auto large = await(files().getThumbnail(file, 1, 150, 300)).result;
    EXPECT_EQ(QImage::fromData(large).size(), QSize(150, 300));
    EXPECT_EQ(picture(file).result, large);

    createFile("a.pdf", qpdf::encrypted(pdf(1), "secret", "owner"));
    QFile other(documentPath("a.pdf")); // a file that was moved here, and is older than the thumbnail
    ASSERT_TRUE(other.open(QIODevice::ReadWrite)
        && other.setFileTime(QDateTime::currentDateTime().addYears(-1), QFileDevice::FileModificationTime));
    other.close();
    EXPECT_EQ(picture(file).status, Response::Unauthorized);
    QFile::remove(documentPath("a.pdf"));
    file->key.clear();
    EXPECT_EQ(picture(file).status, Response::NotFound);

    std::stop_source canceled;
    canceled.request_stop();
    EXPECT_EQ(picture(createPdf("b.pdf"), canceled.get_token()).status, Response::Canceled);
    EXPECT_EQ(picture(createFile("broken.pdf", "no document")).status, Response::Failed);
    EXPECT_EQ(picture(createPdf("b.pdf")).status, Response::Successful);
}

TEST_F(FilesTest, limitsSimultaneousThumbnails)
{
    pdfService->isGateClosed = true;
    std::vector<Task<ContextResponseWith<QByteArray>>> pictures;
    for (int number = 0; number < 5; ++number)
        pictures.push_back(files().getThumbnail(createPdf(QString::number(number) + ".pdf"), 1, 50, 100));
    EXPECT_TRUE(waitUntil([&] { return pdfService->waiting.size() >= 3; }));
    EXPECT_FALSE(waitUntil([&] { return pdfService->waiting.size() > 3; }, 100));
    pdfService->isGateClosed = false;
    for (const auto& waiting : pdfService->waiting)
        waiting.complete();
    for (const auto& picture : pictures)
        EXPECT_FALSE(await(picture).result.isEmpty());
}

// Thumbnails of encrypted files must not be written to the disk. Lists show them only while the document is unlocked.
TEST_F(FilesTest, thumbnailsOfProtectedFilesAreNotStored)
{
    const auto file = createFile("a.pdf", qpdf::encrypted(pdf(1), "secret", "owner"));
    open(file);
    const auto doc = shownDocument();
    const auto picture = [&] { return await(files().getThumbnail(doc->sourceFile(), 1, 50, 100)); };
    EXPECT_EQ(picture().result, QByteArray());
    EXPECT_EQ(await(documents().unlockDocument(doc, "secret")).status, Response::Successful);
    EXPECT_FALSE(picture().result.isEmpty());
    EXPECT_EQ(picturesOf(doc->sourceKey()), QStringList());
    const auto recent = doc->sourceFile();
    await(documents().removeContextDoc(doc));
    EXPECT_EQ(await(files().getThumbnail(recent, 1, 50, 100)).status, Response::Unauthorized);
}

TEST_F(FilesTest, buildsDocumentFromPages)
{
    context().settings().setUserFirstName("Ann");
    const auto source = await(files().openPdf(createPdf("a.pdf", 3)->data));
    source->initialize();
    std::vector<double> progress;
    const auto target = createFile("new.pdf", {})->data;
    const BuildDocumentsData pages{{{source, {{3}, {1}}}}};
    await(files().buildDocument("New", target, pages, {}, [&](double percent) {
        EXPECT_TRUE(isOnUiThread());
        progress.push_back(percent);
    }));
    EXPECT_FALSE(progress.empty());
    const auto built = await(files().openPdf(target));
    built->initialize();
    EXPECT_EQ(built->pageCount(), 2u);
    EXPECT_EQ(built->author(), "Ann");
}
