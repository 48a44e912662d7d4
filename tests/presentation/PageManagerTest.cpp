#include <context/files/IFiles.h>
#include <document/DataTexts.h>
#include <document/IPdfDocument.h>
#include <platform/FileWrapper.h>
#include <presentation/dialogs/ImportPagesFormViewModel.h>
#include <presentation/pages/PageManagerVM.h>
#include <QImage>
#include <random>
#include <support/PresentationFixture.h>
#include <support/Qpdf.h>
#include <support/TextPdf.h>

namespace {

class PageManagerTest : public PresentationTest, public IPageManagerVmDelegate {
protected:
    ~PageManagerTest() override
    {
        if (manager)
            await(manager->disposeAsync());
    }

    // Opens a document whose pages have the widths 101, 102, …, so that tests can tell them apart.
    void open(int pageCount)
    {
        const auto document = createDocument(pageCount);
        const DataEditor::Pages originals = document->getPages();
        for (int page = 1; page <= pageCount; ++page)
            await(document->createPages(PagesAddArgs(quint32(page), 1, PaperSize(100 + page, 200), 0xFFFFFFFF)));
        await(document->deletePages(originals));
        manage(document);
    }
    void manage(std::shared_ptr<ContextDoc> opened)
    {
        if (manager)
            await(manager->disposeAsync());
        document = std::move(opened);
        manager = makeShared<PageManagerVM>(presentation, document, *this);
        await(manager->activate());
    }
    std::vector<std::shared_ptr<IThumbVM>> thumbs(std::initializer_list<int> numbers) const
    {
        std::vector<std::shared_ptr<IThumbVM>> chosen;
        for (const int number : numbers)
            chosen.push_back(manager->pages.at(number - 1));
        return chosen;
    }
    std::vector<int> shown() const
    {
        std::vector<int> widths;
        for (const auto& thumb : manager->pages)
            widths.push_back(qRound(thumb->paperSize().dimensions().width()) % 100);
        return widths;
    }
    bool areNumbersRight() const
    {
        int number = 0;
        return std::ranges::all_of(manager->pages, [&](const auto& thumb) { return thumb->pageNumber() == ++number; });
    }
    std::vector<int> inDocument() const
    {
        std::vector<int> widths;
        for (const auto& page : document->getPages())
            widths.push_back(qRound(page->bounds().width()) % 100);
        return widths;
    }
    bool shows(const std::vector<int>& pages)
    {
        return waitUntil([&] { return inDocument() == pages && shown() == pages && areNumbersRight(); });
    }
    // Returns the last two digits of the widths of the thumbnail images, which identify the pages. The images are as
    // large as the pages, because they are requested with the height of the pages.
    std::vector<int> thumbnailWidths()
    {
        std::vector<int> widths;
        for (const auto& thumb : manager->pages)
            widths.push_back(QImage::fromData(await(thumb->createThumbnailHandler()({1000, 200}, {}))).width() % 100);
        return widths;
    }
    // Moves a page as the thumbnail view does.
    void drag(int from, int to)
    {
        const auto before = manager->pages.items();
        manager->pages.move(from - 1, to - 1);
        manager->commandPageReorder.execute(ReorderPayload<IThumbVM>(before, manager->pages.items()));
    }

    int getCurrentPage() const override { return currentPage; }
    void changePage(int pageNumber) override { currentPage = pageNumber; }

    std::shared_ptr<ContextDoc> document;
    std::shared_ptr<PageManagerVM> manager;
    int currentPage = 1;
};

} // namespace

TEST_F(PageManagerTest, thumbnailsFollowEditsUndoAndRedo)
{
    open(5);
    EXPECT_TRUE(shows({1, 2, 3, 4, 5}));
    drag(2, 4);
    EXPECT_TRUE(shows({1, 3, 4, 2, 5}));
    manager->commandDuplicatePages.execute(thumbs({3, 1}));
    EXPECT_TRUE(shows({1, 3, 4, 1, 4, 2, 5}));
    await(document->undo());
    await(document->undo());
    EXPECT_TRUE(shows({1, 2, 3, 4, 5}));
    await(document->redo());
    EXPECT_TRUE(shows({1, 3, 4, 2, 5}));
}

TEST_F(PageManagerTest, deletesTheSelectedPagesEvenIfAnEarlierEditMovesThem)
{
    open(5);
    currentPage = 5;
    manager->focusOnPage(5);
    dialogs->answers = {true};
    const auto chosen = thumbs({2, 3});
    const auto moving = document->reorderPages(PagesReorderArgs({1, 2, 3}, {3, 1, 2}));
    manager->commandDeletePages.execute(chosen);
    EXPECT_TRUE(shows({1, 4, 5}));
    await(moving);
    EXPECT_EQ(manager->focussedPage(), 3);
    EXPECT_TRUE(manager->pages.at(2)->isHero());

    ASSERT_TRUE(waitUntil([&] { return manager->commandDeletePages.isEnabled(); }));
    manager->commandDeletePages.execute(thumbs({1, 2, 3}));
    ASSERT_TRUE(waitUntil([&] { return dialogs->shown.size() == 2; }));
    EXPECT_TRUE(dialogs->shown.back().contains("must have at least 1 page remaining"));
    EXPECT_TRUE(shows({1, 4, 5}));
    EXPECT_TRUE(manager->commandDeletePages.isEnabled());
}

TEST_F(PageManagerTest, failedEditShowsAnErrorAndRestoresTheOrder)
{
    open(3);
    document->closeEditor();
    drag(1, 3);
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    EXPECT_TRUE(dialogs->shown.front().startsWith("Reordering failed|An error occurred while reordering pages."));
    EXPECT_EQ(shown(), (std::vector{1, 2, 3}));
    EXPECT_TRUE(manager->commandPageReorder.isEnabled());
}

TEST_F(PageManagerTest, eachThumbnailShowsItsOwnPage)
{
    open(5);
    EXPECT_EQ(thumbnailWidths(), shown());
    int refreshed = 0;
    QObject::connect(manager->pages.at(4).get(), &IThumbVM::createThumbnailHandlerChanged, [&] { ++refreshed; });
    await(document->deletePages(DataEditor::Pages{document->getPage(2)}));
    EXPECT_EQ(thumbnailWidths(), (std::vector{1, 3, 4, 5}));
    EXPECT_TRUE(waitUntil([&] { return refreshed == 1; }))
        << "a thumbnail that was requested by the old number may show another page";

    const QSizeF upright = manager->pages.at(0)->imageSize();
    await(document->rotatePages(DataEditor::Pages{document->getPage(1)}, RotationDirection::Clockwise));
    EXPECT_EQ(manager->pages.at(0)->imageSize(), upright.transposed());
}

// Each page contains a note with its number, which must stay with the page.
TEST_F(PageManagerTest, thumbnailsDocumentAndFileAgreeAfterAnyEdits)
{
    open(6);
    for (const int number : shown()) {
        const auto page = document->getPage(quint32(number));
        await(document->addAnnotation(DataNote::createNew(page, {50, 50}, QString::number(number))));
    }
    write("cache/pages.pdf", "nothing yet");
    const auto file = makeShared<FileWrapper>(path("cache/pages.pdf"), StorageType::External);
    const auto save = [&] {
        await(document->copyTo(file));
        const auto copy = await(context().files().openPdf(file));
        copy->initialize();
        return copy;
    };
    const auto other = save();
    // Opens the saved file as a new document without an undo history, so that undo cannot remove the notes.
    manage(await(context().documents().createAndSelectContextDoc("Pages", 1, file)).result);
    std::mt19937 random(7);
    dialogs->answers.assign(100, true);
    for (int step = 0; step < 100; ++step) {
        const int count = manager->pages.count();
        const int one = 1 + int(random() % count);
        const int another = 1 + int(random() % count);
        switch (random() % 9) {
        case 0:
            manager->commandDuplicatePages.execute(thumbs({one}));
            break;
        case 1:
            if (count > 3)
                manager->commandDeletePages.execute(thumbs({one}));
            break;
        case 2:
        case 3:
            drag(one, another);
            break;
        case 4:
            document->undo().forget();
            break;
        case 5:
            document->redo().forget();
            break;
        case 6:
            withLoggedFailure(document->importPages(quint32(one), {2, 5}, other)).forget();
            break;
        case 7: // invalid, so that it fails
            withLoggedFailure(document->reorderPages(PagesReorderArgs({1, 99}, {99, 1}))).forget();
            break;
        default:
            static_cast<void>(await(document->lockEdits())); // waits until all requested edits are done
        }
        QCoreApplication::processEvents();
    }
    static_cast<void>(await(document->lockEdits()));
    EXPECT_TRUE(waitUntil([&] { return shown() == inDocument() && areNumbersRight(); }));
    EXPECT_EQ(thumbnailWidths(), shown());
    std::vector<int> notes;
    const auto saved = save();
    for (const auto& page : saved->getPages())
        for (const auto& note : page->searchAnnotations({}))
            notes.push_back(note->contents().toInt());
    EXPECT_EQ(notes, shown());
    saved->dispose();
    other->dispose();
}

TEST_F(PageManagerTest, pagesOfAnotherDocumentAreCopiedAfterTheCurrentOne)
{
    open(3);
    currentPage = 2;
    const auto pick = [&](const char* name, const QByteArray& content) {
        write(name, content);
        storage->pick = makeShared<FileWrapper>(path(name), StorageType::External);
    };
    const auto dialog = [&] {
        return std::dynamic_pointer_cast<ImportPagesFormViewModel>(main.modal().current().value());
    };
    manager->commandImportPages.execute(manager->pages.at(2));
    ASSERT_TRUE(waitUntil([&] { return dialog() != nullptr; }));
    EXPECT_EQ(dialog()->selectedPlacement.name(), "After page 3");
    dialog()->commandCancel.execute();
    ASSERT_TRUE(waitUntil([&] { return !dialog(); }));
    manager->commandImportPages.execute(nullptr);
    ASSERT_TRUE(waitUntil([&] { return dialog() != nullptr; }));
    const auto form = dialog();
    const auto isReady = [&] { return form->commandPickDocument.isEnabled(); };
    EXPECT_EQ(form->importButtonLabel(), "Copy 0 Pages");
    EXPECT_FALSE(form->commandImport.isEnabled());

    pick("cache/other.pdf", textPdf({"a", "b", "c", "d"}));
    form->commandPickDocument.execute();
    ASSERT_TRUE(waitUntil(isReady));
    ASSERT_EQ(form->pages.count(), 4);
    form->selectedPages.add(form->pages.at(3));

    pick("cache/locked.pdf", qpdf::encrypted(textPdf({"a"}), "secret", "owner"));
    form->commandPickDocument.execute();
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    EXPECT_TRUE(dialogs->shown.back().contains("“locked.pdf” is protected."));
    EXPECT_TRUE(form->pages.isEmpty());
    EXPECT_FALSE(form->commandImport.isEnabled());

    pick("cache/other.pdf", textPdf({"a", "b", "c", "d"}));
    form->commandPickDocument.execute();
    ASSERT_TRUE(waitUntil([&] { return isReady() && form->pages.count() == 4; }));
    for (const int index : {3, 0})
        form->selectedPages.add(form->pages.at(index));
    EXPECT_EQ(form->importButtonLabel(), "Copy 2 Pages");
    form->commandImport.execute();
    // The number 12 stands for a copied page, because these pages are 612 points wide.
    EXPECT_TRUE(shows({1, 2, 12, 12, 3})) << testing::PrintToString(shown());
    EXPECT_TRUE(waitUntil([&] { return !dialog(); }));
    EXPECT_EQ(document->getPage(3)->extractText()->toString(), "a");
    EXPECT_EQ(document->getPage(4)->extractText()->toString(), "d");
}
