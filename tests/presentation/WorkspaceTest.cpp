#include <context/files/IFiles.h>
#include <document/DataTexts.h>
#include <platform/FileWrapper.h>
#include <presentation/dialogs/MergePromptFormVM.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/pages/PageManagerVM.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <support/PresentationFixture.h>

namespace {

class WorkspaceTest : public PresentationTest {
protected:
    WorkspaceTest() { await(workspace->activate()); }
    ~WorkspaceTest() override { await(workspace->disposeAsync()); }

    std::shared_ptr<UserFile> createFile(const QString& name, const QByteArray& content)
    {
        write("cache/" + name, content);
        return UserFile::create(makeShared<FileWrapper>(path("cache/" + name), StorageType::External));
    }
    std::shared_ptr<UserFile> createPdf(const QString& name)
    {
        const auto document = createDocument(2);
        const auto file = createFile(name, {});
        await(document->saveScratchAndCopyTo(file->data));
        await(context().documents().removeContextDoc(document, true));
        return file;
    }
    // Waits, because the workspace is notified of changed documents with a delay.
    bool showsPages(int count)
    {
        return waitUntil([&] { return workspace->getPageCount() == count; });
    }

    const std::shared_ptr<WorkspaceViewModel> workspace =
        makeShared<WorkspaceViewModel>(PresentationServices{nullptr, storage, clipboard, nullptr}, context());
};

} // namespace

TEST_F(WorkspaceTest, showsTheDocumentThatWasSelectedLast)
{
    const auto first = createDocument(1);
    const auto second = createDocument(2);
    ASSERT_TRUE(showsPages(2));
    const std::weak_ptr left = workspace->documentVM();
    for (const auto& id : {first->docId, second->docId, first->docId})
        context().documents().selectDocument(id).forget();
    ASSERT_TRUE(showsPages(1));
    EXPECT_TRUE(waitUntil([&] { return left.expired(); }));
    EXPECT_TRUE(workspace->documentVM()->isActive());
    EXPECT_EQ(workspace->getSelectedDocId(), first->docId);
    EXPECT_EQ(workspace->docTitle(), first->sourceName.value());

    for (const auto& document : {first, second})
        await(context().documents().removeContextDoc(document, true));
    ASSERT_TRUE(waitUntil([&] { return !workspace->documentVM(); }));
    EXPECT_EQ(workspace->docTitle(), "");
    EXPECT_EQ(workspace->getPageCount(), 0);
    EXPECT_FALSE(workspace->isPageIndicatorEnabled());
    EXPECT_FALSE(workspace->commandCloseAllDocuments.isEnabled());
}

TEST_F(WorkspaceTest, documentsWithTheSameNameShowTheirFolders)
{
    const QStringList folders{"Anna/Sheet 1", "Anna/Sheet 2", "Bert/Sheet 1", "Bert/Sheet 2", "Carl"};
    for (const QString& folder : folders)
        await(workspace->openFile(createPdf(folder + "/a.pdf")));
    QStringList shown;
    for (const QUuid& id : workspace->getDocIds())
        shown << workspace->getDocFolder(id);
    EXPECT_EQ(shown, folders);
}

TEST_F(WorkspaceTest, unfinishedNoteIsStoredWhenTheProgramEnds)
{
    const auto document = createDocument(1);
    const auto note = makeShared<TextEntryViewModel>();
    const auto insert = [&]() -> Task<> {
        co_await workspace->modal().enqueue(note);
        const auto page = document->getPage(1);
        co_await document->addAnnotation(DataNote::createNew(page, Point2D(100, 100), note->text()));
    };
    const auto insertion = insert();
    note->setText("half a thought");
    await(workspace->deactivate());
    await(insertion);
    const auto kept = await(PdfService().open(document->scratch()->scratchFile(), false));
    kept->initialize();
    EXPECT_EQ(kept->getPage(1)->searchAnnotations(AnnotationSearchQuery()).size(), 1u);
}

TEST_F(WorkspaceTest, zoomPercentageIsHalfOfTheViewerScale)
{
    createDocument(1);
    ASSERT_TRUE(showsPages(1));
    struct Case {
        int percentage;
        double scale;
        const char* label;
    };
    for (const auto& [percentage, scale, label] : std::vector<Case>{
             {75, 1.5, "75 %"}, {33, 0.66, "33 %"}, {1, 0.25, "13 %"}, {99999, 25, "1250 %"}, {50, 1, "50 %"}}) {
        workspace->commandSetZoom.execute(percentage);
        EXPECT_DOUBLE_EQ(workspace->documentVM()->scale(), scale);
        EXPECT_EQ(workspace->zoomLevelLabel(), label);
    }
}

TEST_F(WorkspaceTest, goingBackReturnsToThePageBeforeTheJump)
{
    const auto document = createDocument(12);
    ASSERT_TRUE(showsPages(12));
    EXPECT_FALSE(workspace->commandPageHistoryBack.isEnabled());
    workspace->changePage(999);
    EXPECT_EQ(workspace->currentPage(), 12);
    ASSERT_TRUE(workspace->commandPageHistoryBack.isEnabled());

    createDocument(2);
    ASSERT_TRUE(showsPages(2));
    EXPECT_FALSE(workspace->commandPageHistoryBack.isEnabled());
    await(context().documents().selectDocument(document->docId));
    ASSERT_TRUE(showsPages(12));
    ASSERT_TRUE(workspace->commandPageHistoryBack.isEnabled());
    workspace->commandPageHistoryBack.execute();
    EXPECT_EQ(workspace->currentPage(), 1);
    EXPECT_FALSE(workspace->commandPageHistoryBack.isEnabled());
    EXPECT_TRUE(workspace->commandPageHistoryForward.isEnabled());
}

TEST_F(WorkspaceTest, insertingPagesDoesNotScrollAnotherDocument)
{
    const auto first = createDocument(5);
    ASSERT_TRUE(showsPages(5));
    const auto pages = std::dynamic_pointer_cast<PageManagerVM>(workspace->getPageManagerVM());
    const std::vector forms{pages->insertOptions(), workspace->documentVM()->manipulationInsertViewModel()};
    auto edits = await(first->lockEdits());
    for (const auto& form : forms) {
        form->setInsertPagePosition(4);
        form->commandInsert.execute();
    }
    createDocument(9);
    ASSERT_TRUE(showsPages(9));
    edits.release();
    const auto isDone = [](const auto& form) { return form->commandInsert.isEnabled(); };
    ASSERT_TRUE(waitUntil([&] { return std::ranges::all_of(forms, isDone); }));
    EXPECT_EQ(first->pageCount.value(), 7);
    EXPECT_EQ(workspace->currentPage(), 1);
}

TEST_F(WorkspaceTest, damagedFileShowsAMessageAndOthersAreOpened)
{
    const TaskSource<> neverRead;
    dialogs->reading = neverRead.task();
    const auto one = createPdf("one.pdf");
    const auto two = createPdf("two.pdf");
    await(workspace->deactivate());
    std::vector<Task<>> openings;
    for (const auto& file : {one, createFile("damaged.pdf", "nothing to read"), two})
        openings.push_back(workspace->openFile(file));
    EXPECT_EQ(workspace->getDocCount(), 0);
    await(workspace->activate());
    await(all(openings));
    EXPECT_EQ(workspace->getDocCount(), 2);
    ASSERT_EQ(dialogs->shown.size(), 1);
    EXPECT_TRUE(dialogs->shown[0].contains("damaged.pdf")) << dialogs->shown[0].toStdString();

    workspace->commandShowSettings.execute();
    await(workspace->openFile(two)); // must close the settings, which cover the document
    EXPECT_FALSE(workspace->overlayVM());
}

TEST_F(WorkspaceTest, openQuestionDoesNotBlockDeactivation)
{
    for (int count = 0; count < 5; ++count)
        createDocument(1);
    const auto file = createPdf("one.pdf");
    await(workspace->deactivate());
    const auto opening = workspace->openFile(file); // asks whether too many documents are open
    const TaskSource<> read;
    dialogs->reading = read.task();
    dialogs->answers = {std::nullopt};
    await(workspace->activate());
    await(workspace->deactivate());
    EXPECT_FALSE(opening.isDone());
    read.complete();
    await(opening);
}

TEST_F(WorkspaceTest, disabledRecentFilesKeepOnlyPinnedOnes)
{
    const auto pinned = createPdf("pinned.pdf");
    const auto other = createPdf("other.pdf");
    await(workspace->openFile(pinned));
    ASSERT_TRUE(await(context().files().pin(context().files().recentFiles().at(0))).isSuccessful());
    context().settings().isRecentFilesDisabled.set(true);
    await(workspace->openFile(other));
    ASSERT_TRUE(waitUntil([&] { return context().files().recentFiles().count() == 1; }));
    EXPECT_EQ(context().files().recentFiles().at(0)->name, "pinned.pdf");
    EXPECT_TRUE(await(context().files().isPinned(context().files().recentFiles().at(0))));
}

TEST_F(WorkspaceTest, printingAsksForThePages)
{
    createDocument(1);
    ASSERT_TRUE(showsPages(1));
    workspace->commandPrint.execute();
    ASSERT_TRUE(waitUntil([&] { return workspace->dialogVM(); }));
    EXPECT_EQ(workspace->dialogVM()->id(), static_cast<int>(ViewType::PrintAdvancedModal));
    workspace->commandCancelDialog.execute();
    ASSERT_TRUE(waitUntil([&] { return workspace->documentVM()->commandPrint.isEnabled(); }));
    EXPECT_FALSE(workspace->dialogVM());
    EXPECT_TRUE(dialogs->shown.empty());
    EXPECT_EQ(std::ranges::count(analytics->calls, QStringLiteral("Document|Print Document|")), 0);
}

TEST_F(WorkspaceTest, theFavouritesKeepTheirVisibilityOnTheOtherSide)
{
    using enum FavouriteToolsVisibility;
    auto& settings = context().settings();
    createDocument(1);
    ASSERT_TRUE(showsPages(1));
    EXPECT_EQ(workspace->favouritesVisibility.value(), RightVisible);
    settings.favouritesToolboxSide.set(FavouritesToolBoxSide::Left);
    EXPECT_EQ(workspace->favouritesVisibility.value(), LeftVisible);
    workspace->commandToggleFavourites.execute();
    settings.favouritesToolboxSide.set(FavouritesToolBoxSide::Right);
    EXPECT_EQ(workspace->favouritesVisibility.value(), RightHidden);

    createDocument(2); // the setting also applies to the next document
    ASSERT_TRUE(showsPages(2));
    EXPECT_EQ(workspace->favouritesVisibility.value(), RightHidden);
}

TEST_F(WorkspaceTest, mergingReplacesTheArrangementAfterConfirmation)
{
    const auto merge = [&] {
        workspace->commandOpenSelectedDocInDocBuilder.execute();
        std::dynamic_pointer_cast<MergePromptFormVM>(workspace->modal().current().value())->commandSubmit.execute();
        ASSERT_TRUE(waitUntil([&] { return workspace->commandOpenSelectedDocInDocBuilder.isEnabled(); }));
    };
    createDocument(1);
    ASSERT_TRUE(showsPages(1));
    merge();
    createDocument(2); // the new document has the same name
    ASSERT_TRUE(showsPages(2));
    for (const bool isSure : {false, true}) {
        dialogs->answers = {isSure};
        merge();
        const auto builder = std::dynamic_pointer_cast<DocBuilderVM>(workspace->overlayVM());
        ASSERT_TRUE(builder);
        ASSERT_EQ(builder->arrangements.count(), 1);
        EXPECT_EQ(builder->arrangements.at(0)->docPageCount(), isSure ? 2 : 1);
    }
}
