#include <engine/PDFDoc.h>
#include <framework/ReplaceFile.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <presentation/files/ExplorerViewModel.h>
#include <presentation/files/LandingViewModel.h>
#include <QDir>
#include <support/PresentationFixture.h>

namespace {

class ExplorerTest : public PresentationTest {
protected:
    // Creates a file in the user's documents, or a folder if the name has no extension.
    QString create(const QString& name) const
    {
        const QString path = _documents.filePath(name);
        QDir().mkpath(name.contains(u'.') ? QFileInfo(path).path() : path);
        if (name.contains(u'.')) {
            const auto document = rudu::PDFDoc::create();
            document->appendPage(document->createPage({0, 0, 100, 200}));
            replaceFile(path, document->saveToBuffer());
        }
        return path;
    }
    void remove(const QString& name) const { QFile::remove(_documents.filePath(name)); }
    std::shared_ptr<UserFile> createFile(const QString& name) const
    {
        return UserFile::create(makeShared<FileWrapper>(create(name), StorageType::External));
    }
    void open(const QString& name) { await(files().open(createFile(name))); }
    void pinFolder(const QString& name)
    {
        storage->pickedFolder = makeShared<DirectoryWrapper>(create(name), StorageType::External);
        await(files().addDirectory());
    }

    IFiles& files() { return context().files(); }
    template <class List> static std::string names(const List& items)
    {
        QStringList names;
        for (const auto& item : items)
            names << item->name();
        return names.join(' ').toStdString();
    }
    // Waits until the folder shows the expected entries.
    static testing::AssertionResult shows(const DirectoryViewModel& folder, const std::string& expected)
    {
        if (waitUntil([&] { return names(*folder.parts) == expected; }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << names(*folder.parts);
    }

private:
    const QTemporaryDir _documents;
};

} // namespace

TEST_F(ExplorerTest, startsWithRecentFilesIfThereAreAny)
{
    const auto empty = makeShared<ExplorerViewModel>(presentation);
    await(empty->activate());
    EXPECT_TRUE(empty->isUserFoldersActive());
    open("a.pdf");
    const auto explorer = makeShared<ExplorerViewModel>(presentation);
    await(explorer->activate());
    EXPECT_TRUE(explorer->isHistoryActive());
    explorer->setIsHistoryActive(false);
    EXPECT_TRUE(explorer->isHistoryActive());
    explorer->setIsUserFoldersActive(true);
    EXPECT_FALSE(explorer->isHistoryActive());
    await(empty->disposeAsync());
    await(explorer->disposeAsync());
}

TEST_F(ExplorerTest, countsOnlyFilesThatWereOpened)
{
    const auto explorer = makeShared<ExplorerViewModel>(presentation);
    await(explorer->activate());
    const auto browse = [&] {
        analytics->calls.clear();
        explorer->commandOpenFile.execute();
        EXPECT_TRUE(waitUntil([&] { return explorer->commandOpenFile.isEnabled(); }));
        return std::ranges::count(analytics->calls, QStringLiteral("Document|Open|Desktop"));
    };
    EXPECT_EQ(browse(), 0);
    storage->pick = createFile("a.pdf")->data;
    EXPECT_EQ(browse(), 1);
    EXPECT_EQ(context().documents().tabbedDocs().count(), 1);
    await(explorer->disposeAsync());
}

TEST_F(ExplorerTest, openedFilesAppearInTheRecentFiles)
{
    const auto history = makeShared<HistoryViewModel>(presentation);
    const auto landing = makeShared<LandingViewModel>(presentation);
    await(history->activate());
    await(landing->activate());
    EXPECT_FALSE(history->commandClear.isEnabled());
    for (const char* name : {"b.pdf", "a.pdf"})
        open(name);
    EXPECT_EQ(names(*history->parts), "a.pdf b.pdf");
    EXPECT_EQ(names(*landing->recentItems), "a.pdf b.pdf");

    const auto file = history->parts->at(0);
    history->parts->selectedIndex.set(0);
    EXPECT_TRUE(waitUntil([&] { return file->dateModified().isValid(); }));
    EXPECT_EQ(file->size(), await(file->file()->data->getSize()));
    EXPECT_TRUE(file->commandRemove.isEnabled());
    file->commandRemove.execute();
    EXPECT_TRUE(waitUntil([&] { return names(*history->parts) == "b.pdf"; }));

    for (const bool isSure : {false, true}) {
        dialogs->answers = {isSure};
        history->option()->command()->execute();
        EXPECT_TRUE(waitUntil([&] { return dialogs->answers.empty() && history->parts->count() == (isSure ? 0 : 1); }));
    }
    EXPECT_EQ(dialogs->shown.back(),
        "Are you sure?|You're about to clear all recent files. The files themselves will not be deleted.|Yes|No");
    EXPECT_TRUE(waitUntil([&] { return !history->commandClear.isEnabled(); }));
    EXPECT_EQ(landing->recentItems->count(), 0);
    await(history->disposeAsync());
    await(landing->disposeAsync());
}

TEST_F(ExplorerTest, aFileIsPinnedToTheStartAndUnpinned)
{
    const auto file = makeShared<FileViewModel>(presentation, createFile("a.pdf"));
    await(file->updateDetails());
    EXPECT_TRUE(file->commandPin.isEnabled());
    EXPECT_FALSE(file->commandUnpin.isEnabled());
    EXPECT_FALSE(file->commandRemove.isEnabled());
    const auto press = [&](auto& command) {
        command.execute();
        EXPECT_TRUE(waitUntil([&] { return file->pinningState() == LoadingState::Idle; }));
    };
    press(file->commandPin);
    EXPECT_FALSE(file->commandPin.isEnabled());
    press(file->commandUnpin);
    EXPECT_TRUE(file->commandPin.isEnabled());
    EXPECT_FALSE(file->commandUnpin.isEnabled());
}

TEST_F(ExplorerTest, folderFollowsTheDiskAndKeepsItsSelection)
{
    for (const char* name : {"Plans/Zoo/z.pdf", "Plans/b.pdf", "Plans/d.pdf"})
        create(name);
    pinFolder("Plans");
    const auto plans = makeShared<DirectoryViewModel>(presentation, files().directories().at(0));
    await(plans->activate());
    plans->setIsSelected(true);
    ASSERT_TRUE(shows(*plans, "Zoo b.pdf d.pdf"));
    const auto zoo = plans->parts->at(0);
    plans->parts->selectedIndex.set(0);
    ASSERT_TRUE(shows(dynamic_cast<DirectoryViewModel&>(*zoo), "z.pdf"));

    create("Plans/aa");
    create("Plans/c.pdf");
    remove("Plans/b.pdf");
    EXPECT_TRUE(shows(*plans, "aa Zoo c.pdf d.pdf"));
    EXPECT_EQ(plans->parts->selectedItem.value(), zoo);
    EXPECT_EQ(plans->parts->at(1), zoo);
    create("Plans/e.pdf"); // so soon after the last change that the update of the list is delayed
    EXPECT_TRUE(shows(*plans, "aa Zoo c.pdf d.pdf e.pdf"));

    plans->setIsSelected(false);
    plans->setIsSelected(true);
    EXPECT_TRUE(shows(*plans, "aa Zoo c.pdf d.pdf e.pdf"));
    plans->setIsSelected(false);
    EXPECT_TRUE(shows(*plans, ""));
    await(plans->disposeAsync());
}

TEST_F(ExplorerTest, selectionInPinnedFoldersIsRestored)
{
    create("B/one/x.pdf");
    create("B/two/y.pdf");
    for (const char* name : {"A", "B", "C"})
        pinFolder(name);
    const auto pinned = makeShared<UserFoldersViewModel>(presentation);
    await(pinned->activate());
    EXPECT_EQ(names(*pinned->folders), "A B C");
    EXPECT_EQ(pinned->folders->selectedIndex.value(), 0);

    pinned->folders->selectedIndex.set(1);
    ASSERT_TRUE(shows(*pinned->folders->at(1), "one two"));
    pinned->folders->at(1)->parts->selectedIndex.set(1);
    await(pinned->deactivate());
    EXPECT_EQ(pinned->folders->count(), 0);
    await(pinned->activate());
    const auto folder = pinned->folders->selectedItem.value();
    ASSERT_TRUE(folder);
    EXPECT_EQ(folder->name(), "B");
    ASSERT_TRUE(waitUntil([&] { return folder->parts->selectedItem.value() != nullptr; }));
    EXPECT_EQ(folder->parts->selectedItem.value()->name(), "two");

    // Pinning a folder again only selects it. New folders are added at the end.
    pinned->commandAddDirectory.execute();
    EXPECT_TRUE(waitUntil([&] { return pinned->folders->selectedIndex.value() == 2; }));
    storage->pickedFolder = makeShared<DirectoryWrapper>(create("D"), StorageType::External);
    EXPECT_TRUE(waitUntil([&] { return pinned->commandAddDirectory.isEnabled(); }));
    pinned->commandAddDirectory.execute();
    EXPECT_TRUE(waitUntil([&] { return pinned->folders->selectedIndex.value() == 3; }));

    for (const bool isSure : {false, true}) {
        const auto last = pinned->folders->at(3);
        dialogs->answers = {isSure};
        last->option()->command()->execute();
        EXPECT_TRUE(waitUntil([&] { return last->commandUnpin.isEnabled(); }));
    }
    EXPECT_EQ(dialogs->shown.back(), "Are you sure?|You're about to unpin the folder 'D'.|Yes|No");
    EXPECT_EQ(names(*pinned->folders), "A B C");
    EXPECT_EQ(pinned->folders->selectedIndex.value(), 2);
    await(pinned->disposeAsync());
}
