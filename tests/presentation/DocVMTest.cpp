#include "DocVMFixture.h"

#include <document/AnnotEditArgs.h>
#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <engine/PDFDoc.h>
#include <platform/FileWrapper.h>
#include <QBuffer>
#include <QImage>
#include <support/FullDisk.h>
#include <support/Qpdf.h>
#include <support/TextPdf.h>

namespace {

QByteArray png(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.setPixel(x, y, qRgb(x * y, x, y)); // an image with a single color would be compressed to a few bytes
    QBuffer file;
    image.save(&file, "png");
    return file.data();
}

} // namespace

TEST_F(DocVMTest, restoresViewSettingsAndIgnoresInvalidValues)
{
    const auto document = createDocument(12);
    context().settings().defaultDocLayoutMode.set(DocLayoutMode::Cover);
    context().settings().defaultPageViewMode.set(PageFitMode::FitHeight);
    struct Case {
        const char* file;
        int page;
        double scale;
        DocLayoutMode layout;
        PageFitMode fit;
        bool areAnnotationsVisible;
    };
    using enum DocLayoutMode;
    using enum PageFitMode;
    const std::vector<Case> cases{
        {nullptr, 1, 1, Cover, FitHeight, true},
        {"{", 1, 1, Cover, FitHeight, true},
        {R"({"CurrentPage": 40})", 12, 1, Cover, FitPage, true},
        {R"({"CurrentPage": -3, "AreAnnotationsVisible": false})", 1, 1, Cover, FitPage, false},
        {R"({"Scale": 2.5})", 1, 2.5, Cover, FitPage, true},
        {R"({"Scale": 1e300, "DocLayoutMode": 7, "PageFitMode": "wide"})", 1, 1, Cover, FitPage, true},
        {R"({"DocLayoutMode": 4, "PageFitMode": 1})", 1, 1, DoubleContinuous, FitWidth, true},
    };
    for (const auto& [file, page, scale, layout, fit, areAnnotationsVisible] : cases) {
        SCOPED_TRACE(file ? file : "no file");
        if (file)
            replaceFile(document->cacheDirectory()->path() + "/ViewSettings.json", file);
        const auto& view = show(document);
        EXPECT_EQ(view.currentPage(), page);
        EXPECT_EQ(view.scale(), scale);
        EXPECT_EQ(view.docLayoutMode(), layout);
        EXPECT_EQ(view.pageFitMode(), fit);
        EXPECT_EQ(view.includeAnnotations(), areAnnotationsVisible);
        leave();
    }
}

TEST_F(DocVMTest, quickTabSwitchKeepsViewSettings)
{
    const auto document = createDocument(9);
    auto& first = show(document);
    first.changePage(7);
    first.setScrollOffset({3, 4000});
    first.setIsNightMode(true);
    const auto& second = show(document);
    EXPECT_EQ(second.currentPage(), 7);
    EXPECT_EQ(second.scrollOffset(), Point2D(3, 4000));
    EXPECT_TRUE(second.isNightMode());
}

TEST_F(DocVMTest, zoomAndPageCommandsStayWithinLimits)
{
    auto& view = show(9);
    view.setScale(20);
    view.commandZoomIn.execute();
    EXPECT_EQ(view.scale(), 25);
    view.commandSetZoom.execute(1);
    EXPECT_EQ(view.scale(), 0.25);
    view.setDocLayoutMode(DocLayoutMode::Cover);
    view.changePage(2);
    view.commandNextPage.execute();
    EXPECT_EQ(view.currentPage(), 4);
    view.changePage(2);
    view.commandPreviousPage.execute();
    EXPECT_EQ(view.currentPage(), 1);
}

TEST_F(DocVMTest, selectingTheCurrentFitAppliesItAgain)
{
    auto& view = show(1);
    view.setIsFitToWidth(true);
    int triggers = 0;
    QObject::connect(&view, &DocVM::triggerZoomToFitModeChanged, [&] { ++triggers; });
    view.setIsFitToWidth(true);
    EXPECT_EQ(triggers, 1);
    EXPECT_EQ(view.triggerZoomToFitMode(), PageFitMode::FitWidth);
    view.setIsFitToWidth(false);
    EXPECT_EQ(triggers, 1);
    EXPECT_TRUE(view.isFitToWidth());
}

TEST_F(DocVMTest, historySkipsDeletedPages)
{
    auto& view = show(30);
    view.changePage(3);
    view.changePageWithHistory(10);
    view.changePageWithHistory(25);
    await(view.deletePages({10}));
    view.undoPageNavigation();
    EXPECT_EQ(view.currentPage(), 3);
    EXPECT_EQ(reportedPages.back(), "3 on");
    view.changePageWithHistory(7);
    EXPECT_EQ(reportedPages.back(), "7 back");
}

namespace {

// View that shows page 3.
class Reader : public IDocumentView {
public:
    explicit Reader(const Point2D& corner) : corner(corner) { }
    Subscription createHighlight(quint32, const Rectangle2D&) override { return {}; }
    void showRegion(quint32, const Rectangle2D&) override { }
    bool isRegionVisible(quint32 page, const Rectangle2D&) const override { return page == 3; }
    PageDestination place() const override { return {.pageNumber = 3, .zoom = zoom, .zoomPoint = corner}; }

    Point2D corner;
    std::optional<double> zoom; // empty if the page is fitted
};

} // namespace

TEST_F(DocVMTest, goingBackRestoresScrollPositionAndZoom)
{
    auto& view = show(12);
    Reader reader({60, 230});
    view.contextDoc()->attachView(reader);
    view.changePage(3);
    view.jumpTo({.pageNumber = 10, .zoomPoint = Point2D(0, 700)});
    EXPECT_EQ(view.triggerPageNavigation().pageNumber, 10);
    view.changePage(10); // called by the viewer when it has reached the page
    view.undoPageNavigation();
    EXPECT_EQ(view.triggerPageNavigation().pageNumber, 3);
    EXPECT_EQ(view.triggerPageNavigation().zoomPoint, Point2D(60, 230));
    EXPECT_EQ(view.triggerPageNavigation().fitMode, view.pageFitMode());
    reader.zoom = 1.5;
    view.changePage(3);
    view.redoPageNavigation();
    view.changePage(10);
    view.undoPageNavigation();
    EXPECT_EQ(view.triggerPageNavigation().zoom, 1.5);
    view.contextDoc()->detachView(reader);
}

TEST_F(DocVMTest, goingBackWorksWithinAPage)
{
    auto& view = show(12);
    Reader reader({0, 300});
    view.contextDoc()->attachView(reader);
    view.changePage(3);
    view.changePageWithHistory(3);
    EXPECT_EQ(view.triggerPageNavigation().pageNumber, 3);
    reader.corner = {0, 800};
    view.changePageWithHistory(3); // the page is already shown
    view.undoPageNavigation();
    EXPECT_EQ(view.triggerPageNavigation().zoomPoint, Point2D(0, 300));
    EXPECT_EQ(reportedPages.back(), "3 on");
    view.contextDoc()->detachView(reader);
}

TEST_F(DocVMTest, facingPagesAreOneHistoryEntry)
{
    auto& view = show(30);
    view.setDocLayoutMode(DocLayoutMode::Double);
    for (const int page : {12, 20}) {
        view.changePageWithHistory(page);
        view.changePage(page - 1); // the viewer reports the left one of the facing pages
    }
    view.undoPageNavigation();
    EXPECT_EQ(view.currentPage(), 11);
    view.undoPageNavigation();
    EXPECT_EQ(reportedPages.back(), "1 on");
}

TEST_F(DocVMTest, goingBackToTheCurrentPageEnablesForward)
{
    auto& view = show(12);
    view.changePage(3);
    view.changePageWithHistory(10);
    view.changePage(3); // the user scrolls back
    view.undoPageNavigation();
    EXPECT_EQ(reportedPages.back(), "3 on");
    view.redoPageNavigation();
    EXPECT_EQ(view.currentPage(), 10);
}

TEST_F(DocVMTest, undoAndRedoGoToAnInvisiblePage)
{
    auto& view = show(4);
    for (const int page : {2, 3}) {
        const auto record = std::make_shared<DataRectangle>();
        record->setPage(view.getPage(page));
        record->setBounds({100, 100, 200, 150});
        await(view.getDataEditor()->addAnnotation(record));
    }
    Reader reader({0, 792});
    view.contextDoc()->attachView(reader);
    view.changePage(3);
    view.commandUndo.execute();
    ASSERT_TRUE(waitUntil([&] { return annotations(view, 3).empty(); }));
    EXPECT_EQ(reportedPages.back(), "3");
    view.commandUndo.execute();
    EXPECT_TRUE(waitUntil([&] { return reportedPages.back() == "2 back"; }));
    view.undoPageNavigation();
    view.changePage(3);
    view.commandRedo.execute();
    EXPECT_TRUE(waitUntil([&] { return reportedPages.back() == "2 back"; }));

    await(view.getDataEditor()->rotatePages(
        PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
    view.commandUndo.execute();
    EXPECT_TRUE(waitUntil([&] { return reportedPages.back() == "1 back"; }));
    view.contextDoc()->detachView(reader);
}

TEST_F(DocVMTest, theUserCanContinueTypingAfterRedo)
{
    struct Editor : IOpenEditor {
        Task<> commit() override { return isOpen = false, completedTask(); }
        Task<> store() override { return isStored = true, completedTask(); }
        bool isOpen = true;
        bool isStored = false;
    };
    auto& view = show(1);
    const auto editor = std::make_shared<Editor>();
    view.contextDoc()->openEditors.add(editor);
    view.commandRedo.execute();
    EXPECT_TRUE(waitUntil([&] { return editor->isStored; }));
    EXPECT_TRUE(editor->isOpen);
    view.contextDoc()->openEditors.remove(*editor);
}

TEST_F(DocVMTest, undoScrollsToTheHiddenPartOfAVisiblePage)
{
    // View that shows the end of page 2 and the beginning of page 3.
    struct BetweenPages : Reader {
        BetweenPages() : Reader({0, 300}) { }
        void showRegion(quint32 page, const Rectangle2D&) override { shown = page; }
        bool isRegionVisible(quint32 page, const Rectangle2D& region) const override
        {
            return (page == 2 && region.minY() < 200) || (page == 3 && region.maxY() > 600);
        }
        quint32 shown = 0;
    };
    auto& view = show(4);
    for (const auto& [page, y, shown] : {std::tuple(2, 600, 2), {2, 50, 0}, {3, 100, 3}, {3, 700, 0}}) {
        const auto record = std::make_shared<DataRectangle>();
        record->setPage(view.getPage(page));
        record->setBounds(Rectangle2D(100, y, 200, y + 40));
        await(view.getDataEditor()->addAnnotation(record));
        BetweenPages reader;
        view.contextDoc()->attachView(reader);
        view.changePage(3);
        view.commandUndo.execute();
        EXPECT_TRUE(waitForWork());
        EXPECT_EQ(reader.shown, shown) << page << ", " << y;
        view.contextDoc()->detachView(reader);
    }
}

TEST_F(DocVMTest, annotationDrawnAfterSeveralUndosRemains)
{
    auto& view = show(1);
    const auto draw = [&](double width) {
        const auto record = std::make_shared<DataRectangle>();
        record->setPage(view.getPage(1));
        record->setBounds({100, 100, 100 + width, 150});
        return view.getDataEditor()->addAnnotation(record);
    };
    for (const int width : {10, 20, 30})
        await(draw(width));
    view.commandUndo.execute();
    view.commandUndo.execute();
    await(draw(40));
    ASSERT_TRUE(waitUntil([&] { return annotations(view, 1).size() == 2; }));
    EXPECT_EQ(annotations(view, 1).back().width(), 40);
}

TEST_F(DocVMTest, deletingAPageDeselectsItsContent)
{
    write("cache/text.pdf", textPdf({"one", "two"}));
    const auto file = makeShared<FileWrapper>(path("cache/text.pdf"), StorageType::External);
    auto& view = show(await(context().documents().createAndSelectContextDoc("Text", 1, file)).result);
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(2));
    record->setBounds({100, 100, 200, 150});
    view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
    await(view.deletePages({1}));
    EXPECT_EQ(view.selectedElements.count(), 1);

    view.commandSelectText.execute();
    ASSERT_TRUE(waitUntil([&] { return view.selectedText.count() == 1; }));
    await(view.getDataEditor()->createPages(PagesAddArgs(2, 1, PaperSize(PageType::A4), ColorPalette::white)));
    EXPECT_EQ(view.selectedText.count(), 1);
    await(view.deletePages({1}));
    EXPECT_EQ(view.selectedText.count(), 0);
}

TEST_F(DocVMTest, pastedCopiesDoNotCoverTheirSourceOrEachOther)
{
    struct Case {
        PageRotation rotation;
        Point2D offset;
    };
    for (const auto& [rotation, offset] :
        {Case{PageRotation::None, {10, -10}}, Case{PageRotation::Clockwise90, {10, 10}}}) {
        auto& view = show(1);
        if (rotation != PageRotation::None)
            await(view.getDataEditor()->rotatePages(PagesRotateArgs({1}, rotation, RotationDirection::Clockwise)));
        const auto record = std::make_shared<DataRectangle>();
        record->setPage(view.getPage(1));
        record->setBounds({100, 100, 200, 150});
        view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
        const auto place = annotations(view).at(0);
        clipboard->text = "older";
        view.addSelectedElementsToCopyBuffer();
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return view.selectedElements.at(0)->bounds() != place; }));
        EXPECT_EQ(annotations(view), (std::vector{place, place + offset}));

        view.cutSelectedElements();
        ASSERT_TRUE(waitUntil([&] { return annotations(view).size() == 1; }));
        view.commandPasteCopiedElements.execute();
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return annotations(view).size() == 3; }));
        EXPECT_EQ(annotations(view), (std::vector{place, place + offset, place + offset * 2}));
        EXPECT_TRUE(waitUntil([&] { return view.selectedElements.count() == 1; }));
    }
}

TEST_F(DocVMTest, tabSwitchKeepsPastePositions)
{
    const Rectangle2D place(100, 100, 200, 150);
    const auto record = std::make_shared<DataRectangle>();
    record->setBounds(place);
    for (const bool isCut : {false, true}) {
        const auto document = createDocument(1);
        auto& view = show(document);
        record->setPage(view.getPage(1));
        view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
        if (isCut)
            view.cutSelectedElements();
        else
            view.addSelectedElementsToCopyBuffer();
        ASSERT_TRUE(waitUntil([&] { return annotations(view).empty() == isCut; }));
        show(1);
        auto& again = show(document);
        again.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return again.selectedElements.count() == 1; }));
        EXPECT_EQ(again.selectedElements.at(0)->bounds(), isCut ? place : place + Point2D(10, -10));
    }
}

namespace {

class SlowFile : public FileWrapper {
public:
    using FileWrapper::FileWrapper;
    Task<> copyTo(QIODevice& destination) override
    {
        co_await read.task();
        co_await FileWrapper::copyTo(destination);
    }

    const TaskSource<> read;
};

} // namespace

TEST_F(DocVMTest, undoCancelsAPendingPaste)
{
    auto& view = show(1);
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({100, 100, 200, 150});
    view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
    const auto place = annotations(view);
    view.addSelectedElementsToCopyBuffer();
    view.commandPasteCopiedElements.execute();
    view.commandUndo.execute();
    ASSERT_TRUE(waitForWork());
    EXPECT_EQ(annotations(view), place);

    auto edits = await(view.getDataEditor()->lockEdits());
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitForWork());
    view.commandUndo.execute();
    ASSERT_TRUE(waitForWork());
    const auto next = std::make_shared<DataRectangle>(); // drawn before the pasted annotation was added
    next->setPage(view.getPage(1));
    next->setBounds({300, 300, 400, 350});
    const auto drawing = view.getDataEditor()->addAnnotation(next);
    edits.release();
    ASSERT_TRUE(waitForWork());
    const std::vector drawn{place.front(), next->bounds()};
    EXPECT_EQ(annotations(view), drawn);

    write("cache/picture.png", png(60, 40));
    const auto picture = makeShared<SlowFile>(path("cache/picture.png"), StorageType::External);
    storage->pick = picture;
    view.commandInsertImageFromFile.execute();
    view.commandUndo.execute();
    ASSERT_TRUE(waitForWork());
    picture->read.complete();
    ASSERT_TRUE(waitForWork());
    EXPECT_EQ(annotations(view), drawn);
}

// Undo cancels the insertion while the image is still being read. Reading the image fails later.
TEST_F(DocVMTest, undoOfAFailingInsertionKeepsLaterAnnotations)
{
    auto& view = show(1);
    write("cache/picture.png", png(60, 40));
    const auto picture = makeShared<SlowFile>(path("cache/picture.png"), StorageType::External);
    storage->pick = picture;
    view.commandInsertImageFromFile.execute();
    view.commandUndo.execute();
    const auto drawn = std::make_shared<DataRectangle>();
    drawn->setPage(view.getPage(1));
    drawn->setBounds({100, 100, 200, 150});
    await(view.getDataEditor()->addAnnotation(drawn));
    picture->read.cancel();
    ASSERT_TRUE(waitForWork());
    EXPECT_EQ(annotations(view), std::vector{drawn->bounds()});
}

TEST_F(DocVMTest, elementsCopiedDuringAPasteCanBePasted)
{
    for (const char* const text : {"", "Text from another program"}) {
        auto& view = show(1);
        const auto add = [&](const Rectangle2D& bounds) {
            const auto record = std::make_shared<DataRectangle>();
            record->setPage(view.getPage(1));
            record->setBounds(bounds);
            return await(view.getDataEditor()->addAnnotation(record));
        };
        view.select({add({100, 100, 200, 150})});
        view.addSelectedElementsToCopyBuffer();
        view.select({add({300, 300, 340, 340})});
        auto edits = await(view.getDataEditor()->lockEdits());
        clipboard->text = text;
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitForWork());
        view.addSelectedElementsToCopyBuffer();
        edits.release();
        ASSERT_TRUE(waitForWork());
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitForWork());
        EXPECT_EQ(annotations(view).back(), Rectangle2D(310, 290, 350, 330)) << text;
    }
}

TEST_F(DocVMTest, copiesKeepTheirPositionOnOtherPagesAndInOtherDocuments)
{
    auto& first = show(2);
    const auto document = first.contextDoc();
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(first.getPage(1));
    record->setBounds({100, 100, 200, 150});
    first.selectElements({await(first.getDataEditor()->addAnnotation(record))});
    const auto place = annotations(first);
    first.addSelectedElementsToCopyBuffer();
    first.changePage(2);
    first.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return annotations(first, 2) == place; }));

    auto& second = show(1);
    await(context().documents().removeContextDoc(document, true));
    second.commandPasteCopiedElements.execute();
    EXPECT_TRUE(waitUntil([&] { return annotations(second) == place; }));
}

TEST_F(DocVMTest, copiesAreMovedOntoASmallPageButNotOnTheNextOne)
{
    auto& view = show(2);
    await(view.getDataEditor()->createPages(PagesAddArgs(2, 1, PaperSize(200, 100), ColorPalette::white)));
    using Places = std::vector<Rectangle2D>;
    const std::pair<Places, Places> cases[] = {
        {{{500, 20, 540, 40}}, {{160, 0, 200, 20}}},
        // Only the second annotation would be cut off by the edge of the small page, but both are moved together.
        {{{10, 700, 20, 710}, {10, 680, 20, 700}}, {{10, 20, 20, 30}, {10, 0, 20, 20}}},
        {{{10, 600, 20, 710}}, {{10, -92, 20, 18}}}, // higher than the page, and therefore not moved
        {{{10, 700, 20, 710}, {10, 650, 30, 660}}, {{10, 50, 20, 60}, {10, 0, 30, 10}}},
        // The annotations are too far apart to keep all distances. Only adjacent ones keep theirs.
        {{{10, 780, 20, 790}, {10, 400, 30, 410}, {10, 412, 30, 420}},
            {{10, 90, 20, 100}, {10, 0, 30, 10}, {10, 12, 30, 20}}},
    };
    for (const auto& [from, to] : cases)
        for (const bool isCut : {false, true}) {
            std::vector<std::shared_ptr<DataMarkupBase>> records;
            for (const Rectangle2D& place : from) {
                records.push_back(std::make_shared<DataRectangle>());
                records.back()->setPage(view.getPage(1));
                records.back()->setBounds(place);
            }
            const auto added = await(view.getDataEditor()->addAnnotations(records));
            view.select({added.begin(), added.end()});
            isCut ? view.cutSelectedElements() : view.addSelectedElementsToCopyBuffer();
            view.changePage(2);
            view.commandPasteCopiedElements.execute();
            ASSERT_TRUE(waitForWork());
            EXPECT_EQ(annotations(view, 2), to);
            view.changePage(3);
            view.commandPasteCopiedElements.execute();
            ASSERT_TRUE(waitForWork());
            EXPECT_EQ(annotations(view, 3), from);
            await(view.getDataEditor()->undo());
            await(view.getDataEditor()->undo());
            EXPECT_EQ(annotations(view, 2), Places());
            await(view.getDataEditor()->clearAnnotations(1));
            view.changePage(1);
        }
}

TEST_F(DocVMTest, twoCopiesOnASmallPageDoNotMoveThatOnTheNextOne)
{
    auto& view = show(2);
    await(view.getDataEditor()->createPages(PagesAddArgs(2, 1, PaperSize(200, 100), ColorPalette::white)));
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({500, 20, 540, 40});
    view.select({await(view.getDataEditor()->addAnnotation(record))});
    view.addSelectedElementsToCopyBuffer();
    for (const int page : {2, 2, 3}) {
        view.changePage(page);
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitForWork());
    }
    EXPECT_EQ(annotations(view, 3), std::vector{record->bounds()});
}

TEST_F(DocVMTest, copyingAMovedCopyKeepsItsNewPosition)
{
    auto& view = show(2);
    await(view.getDataEditor()->createPages(PagesAddArgs(2, 1, PaperSize(200, 100), ColorPalette::white)));
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({500, 20, 540, 40});
    view.select({await(view.getDataEditor()->addAnnotation(record))});
    for (const int page : {2, 3}) {
        view.addSelectedElementsToCopyBuffer();
        view.changePage(page);
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitForWork());
    }
    // The annotation has the same distance from the top of the page as on the small page.
    EXPECT_EQ(annotations(view, 3), (std::vector<Rectangle2D>{{160, 692, 200, 712}}));
}

// Between cutting and pasting, either nothing happens, or another document is shown, or the page of the annotation is
// deleted. In the last case, only a copy without the replies can be pasted.
TEST_F(DocVMTest, pastingACutAnnotationRestoresItsReplies)
{
    enum class Meanwhile { Nothing, OtherDocument, PageDeleted };
    for (const auto meanwhile : {Meanwhile::Nothing, Meanwhile::OtherDocument, Meanwhile::PageDeleted}) {
        SCOPED_TRACE(static_cast<int>(meanwhile));
        const auto engine = rudu::PDFDoc::create();
        for (int i = 0; i < 2; ++i)
            engine->appendPage(engine->createPage({0, 0, 600, 800}));
        rudu::Page page = engine->page(1);
        const rudu::Annot shape = engine->createAnnot(rudu::AnnotType::Square, {100, 100, 200, 200});
        rudu::Annot answer = engine->createAnnot(rudu::AnnotType::Text, {100, 100, 120, 120});
        answer.obj().put("IRT", shape.obj());
        page.appendAnnot(shape);
        page.appendAnnot(answer);
        write("cache/answered.pdf", engine->saveToBuffer());
        const auto file = makeShared<FileWrapper>(path("cache/answered.pdf"), StorageType::External);
        const auto document = await(context().documents().createAndSelectContextDoc("Answered", 1, file)).result;

        auto* view = &show(document);
        const auto before = view->getPage(1)->searchAnnotations({});
        ASSERT_EQ(before.size(), 2);
        view->selectElements({before.front()});
        view->cutSelectedElements();
        if (meanwhile == Meanwhile::OtherDocument) {
            ASSERT_TRUE(waitForWork());
            show(1);
            view = &show(document);
        }
        if (meanwhile == Meanwhile::PageDeleted)
            await(view->deletePages({1}));
        const int last = view->getPageCount();
        view->changePage(last);
        view->commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return view->selectedElements.count() == 1; }));
        if (meanwhile == Meanwhile::PageDeleted) {
            EXPECT_EQ(annotations(*view, last).size(), 1);
            continue;
        }
        EXPECT_EQ(view->getPage(2)->searchAnnotations({}), before);
        await(document->undo());
        EXPECT_TRUE(annotations(*view, 1).empty() && annotations(*view, 2).empty());
        await(document->undo());
        EXPECT_EQ(view->getPage(1)->searchAnnotations({}), before);
    }
}

// The copies must also look the same after their appearance was regenerated.
TEST_F(DocVMTest, copiesLookTheSameOnRotatedAndCroppedPages)
{
    struct Case {
        PageRotation rotation;
        Point2D corner; // corner of the crop box
        bool isCut;
    };
    using enum PageRotation;
    const Case cases[] = {{None, {60, 90}, false}, {Clockwise90, {}, false}, {Clockwise180, {}, true},
        {Clockwise270, {-70, -40}, false}, {Clockwise270, {60, 90}, true}};
    const auto open = [&](PageRotation rotation, const Point2D& corner) {
        const bool isOnSide = rotation == Clockwise90 || rotation == Clockwise270;
        const auto engine = rudu::PDFDoc::create();
        const rudu::Page page = engine->createPage({-100, -100, 600, 600});
        rudu::Obj dictionary = page.obj();
        dictionary.put("CropBox", Rectangle2D::from(corner, isOnSide ? 300 : 400, isOnSide ? 400 : 300));
        dictionary.put("Rotate", static_cast<int>(rotation));
        engine->appendPage(page);
        write("cache/page.pdf", engine->saveToBuffer());
        const auto file = makeShared<FileWrapper>(path("cache/page.pdf"), StorageType::External);
        return await(context().documents().createAndSelectContextDoc("Page", 1, file)).result;
    };
    const auto picture = [](DocVM& view) {
        return QImage::fromData(await(view.getPage(1)->renderThumbnail(400, 300, true, false)))
            .convertToFormat(QImage::Format_Grayscale8);
    };
    const auto differences = [](const QImage& a, const QImage& b) {
        int count = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > 100;
        return count;
    };
    const auto enlarge = [](DocVM& view) {
        const auto text = std::make_shared<PdfFreeTextEditArgs>(1, 0);
        const auto area = std::make_shared<PdfRectangleEditArgs>(1, 1);
        const auto line = std::make_shared<PdfLineEditArgs>(1, 2);
        text->fontSize = 20;
        area->thickness = line->thickness = 3;
        await(view.getDataEditor()->editAnnots({text, area, line}));
    };
    for (const Case& c : cases) {
        auto& first = show(open(None, {}));
        const auto page = first.getPage(1);
        const auto inches = DataMeasure::createNew(1, LengthUnit::Inches, 1, LengthUnit::Inches, 2);
        const auto added = await(first.getDataEditor()->addAnnotations({
            DataFreeText::createNew(page, "Hello", {20, 200, 120, 240}, 12, ColorPalette::black),
            DataRectangle::createNewWithArea(page, {20, 100, 140, 160}, 1, ColorPalette::black, 0, inches),
            DataLine::createNew(page, {{180, 120}, {300, 120}}, LineEndStyle::ArrowOpen, LineEndStyle::None, 1,
                ColorPalette::black, 0, inches),
            DataNote::createNew(page, {200, 220}, "Look"),
        }));
        const QImage copied = picture(first);
        enlarge(first);
        const QImage enlarged = picture(first);
        await(first.getDataEditor()->undo());
        first.selectElements({added.begin(), added.end()});
        if (c.isCut)
            first.cutSelectedElements();
        else
            first.addSelectedElementsToCopyBuffer();
        ASSERT_TRUE(waitUntil([&] { return annotations(first).empty() == c.isCut; }));

        auto& second = show(open(c.rotation, c.corner));
        second.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return second.selectedElements.count() == 4; }));
        EXPECT_LT(differences(picture(second), copied), 20) << static_cast<int>(c.rotation);
        enlarge(second);
        EXPECT_LT(differences(picture(second), enlarged), 20) << static_cast<int>(c.rotation);
    }
}

TEST_F(DocVMTest, pastedTextIsCenteredAndCompletelyVisible)
{
    auto& view = show(1);
    clipboard->text = "ink";
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return view.selectedElements.count() == 1; }));
    EXPECT_EQ(annotations(view).at(0), Rectangle2D(206, 296, 406, 496));
    const auto text = std::dynamic_pointer_cast<IPdfFreeText>(view.selectedElements.at(0));
    EXPECT_EQ(text->fontSize(), 12);
    EXPECT_EQ(text->foreground(), ColorComponents(0xFF000000));
    // Waits up to 30 seconds, because converting each character to an outline takes long with sanitizers.
    const auto isPasted = [&] { return waitUntil([&] { return annotations(view).size() == 2; }, 30'000); };
    for (const auto& [lines, top] : {std::pair(30, 496), {50, 600}}) {
        clipboard->text = QString("line\n").repeated(lines);
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(isPasted());
        EXPECT_NEAR(annotations(view).at(1).maxY(), top, 100);
        EXPECT_GE(annotations(view).at(1).minY(), 0);
        EXPECT_GE(annotations(view).at(1).height(), lines * 12);
        await(view.getDataEditor()->undo());
    }
    EXPECT_EQ(annotations(view).size(), 1u);

    // A long text uses the width of the page.
    clipboard->text = QString("some words ").repeated(270);
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(isPasted());
    EXPECT_GT(annotations(view).at(1).width(), 500);
    EXPECT_TRUE(dialogs->shown.empty());
    await(view.getDataEditor()->undo());

    // The text is cut off, because the outlines of a whole book would fill the memory.
    clipboard->text = QString("word ").repeated(20'000);
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(isPasted());
    EXPECT_GE(annotations(view).at(1).minY(), 0);
    EXPECT_LE(annotations(view).at(1).minY(), 20);
    EXPECT_EQ(
        dialogs->shown, std::vector<QString>{"Only the beginning was pasted|The text is too long for the page.|OK"});
}

TEST_F(DocVMTest, pastingWhileTheUserWritesSelectsNothing)
{
    auto& view = show(1);
    clipboard->text = "Copied";
    for (const int sinceStroke : {0, 200}) { // during a stroke, and between two strokes
        userActivity->sinceStroke = std::chrono::milliseconds(sinceStroke);
        const auto before = annotations(view).size();
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return annotations(view).size() == before + 1; }));
        ASSERT_TRUE(waitForWork());
        EXPECT_TRUE(view.selectedElements.isEmpty()) << sinceStroke;
    }
}

TEST_F(DocVMTest, pastingIntoAClosedDocumentShowsNoMessage)
{
    auto& view = show(1);
    clipboard->text = QString("word ").repeated(20'000);
    view.commandPasteCopiedElements.execute();
    context().documents().removeContextDoc(view.contextDoc(), /*forceClose=*/true).forget();
    leave();
    EXPECT_TRUE(waitForWork());
    EXPECT_EQ(dialogs->shown, std::vector<QString>());
}

TEST_F(DocVMTest, textIsPastedInsideTheCropBox)
{
    const auto engine = rudu::PDFDoc::create();
    const rudu::Page page = engine->createPage({0, 0, 1224, 792});
    rudu::Obj dictionary = page.obj();
    dictionary.put("CropBox", Rectangle2D(612, 0, 1224, 792));
    engine->appendPage(page);
    write("cache/cropped.pdf", engine->saveToBuffer());
    const auto file = makeShared<FileWrapper>(path("cache/cropped.pdf"), StorageType::External);
    auto& view = show(await(context().documents().createAndSelectContextDoc("Cropped", 1, file)).result);
    clipboard->text = "ink";
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return view.selectedElements.count() == 1; }));
    EXPECT_EQ(annotations(view).at(0), Rectangle2D(818, 296, 1018, 496));
}

TEST_F(DocVMTest, picturesAreInsertedIntoTheVisiblePartWhenZoomedIn)
{
    struct ZoomedReader : Reader {
        explicit ZoomedReader(const Rectangle2D& visible) : Reader({}), visible(visible) { }
        Rectangle2D visiblePart(quint32) const override { return visible; }
        Rectangle2D visible;
    };
    auto& view = show(1);
    write("cache/picture.png", png(600, 600));
    storage->pick = makeShared<FileWrapper>(path("cache/picture.png"), StorageType::External);
    const std::pair<Rectangle2D, Rectangle2D> cases[] = {
        {{100, 500, 300, 600}, {Point2D(200, 550), 50, 50}},
        {{0, 500, 612, 600}, {Point2D(306, 396), 550.8, 550.8}}, // the whole width is visible
    };
    for (const auto& [visible, inserted] : cases) {
        ZoomedReader reader(visible);
        view.contextDoc()->attachView(reader);
        view.commandInsertImageFromFile.execute();
        ASSERT_TRUE(waitForWork());
        EXPECT_TRUE(annotations(view).back().equals(inserted, 0.01));
        view.contextDoc()->detachView(reader);
    }
}

TEST_F(DocVMTest, unreadableImagesDoNotPreventPastingOthers)
{
    auto& view = show(1);
    const QByteArray half = png(200, 200);
    write("cache/text.png", "no picture");
    write("cache/half.png", half.first(half.size() / 2));
    write("cache/small.png", png(60, 40));
    write("cache/large.png", png(1000, 10));
    write("cache/photo.heic", png(60, 40)); // unsupported format, whatever the content is
    for (const char* name :
        {"cache/text.png", "cache/small.png", "cache/half.png", "cache/large.png", "cache/photo.heic"})
        clipboard->images.push_back(makeShared<FileWrapper>(path(name), StorageType::External));
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return view.selectedElements.count() == 2; }));
    EXPECT_EQ(annotations(view).at(0), Rectangle2D(Point2D(306, 396), 60, 40));
    EXPECT_NEAR(annotations(view).at(1).width(), 550.8, 0.01);
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    EXPECT_EQ(dialogs->shown.front(),
        "Unable to paste|“photo.heic” is not a JPEG, PNG or TIFF picture.\n\n“text.png” cannot be read.\n\n“half.png” "
        "cannot be read.|OK");
}

// The copied annotations are older than the image in the clipboard.
TEST_F(DocVMTest, copiedAnnotationsAreNotPastedInsteadOfAnUnreadableImage)
{
    auto& view = show(1);
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({100, 100, 200, 150});
    view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
    view.addSelectedElementsToCopyBuffer();
    write("cache/photo.heic", png(60, 40));
    clipboard->images = {makeShared<FileWrapper>(path("cache/photo.heic"), StorageType::External)};
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    ASSERT_TRUE(waitForWork());
    EXPECT_EQ(annotations(view).size(), 1u);
}

TEST_F(DocVMTest, insertingAnUnreadableImageNamesTheSupportedFormats)
{
    auto& view = show(1);
    const QByteArray half = png(200, 200);
    write("cache/text.png", "no picture");
    write("cache/half.png", half.first(half.size() / 2));
    // A file that cannot be opened is not reported as damaged.
    for (const auto& [name, isDamaged] : {std::pair{"text.png", true}, {"half.png", true}, {"missing.png", false}}) {
        dialogs->shown.clear();
        storage->pick = makeShared<FileWrapper>(path(QString("cache/") + name), StorageType::External);
        press(view.commandInsertImageFromFile);
        ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); })) << name;
        const QString& message = dialogs->shown.front();
        EXPECT_TRUE(message.contains(name)) << message.toStdString();
        EXPECT_EQ(message.contains("JPEG, PNG or TIFF"), isDamaged) << message.toStdString();
    }
    EXPECT_TRUE(annotations(view).empty());
}

TEST_F(DocVMTest, cutKeepsElementsThatCannotBePasted)
{
    auto& view = show(1);
    const auto line = DataLine::createNew(view.getPage(1), {100, 100, 200, 200}, LineEndStyle::None, LineEndStyle::None,
        2, ColorPalette::red, ColorPalette::transparent);
    const auto mark = std::make_shared<DataTextHighlight>();
    mark->setPage(view.getPage(1));
    mark->setBounds({100, 300, 200, 320});
    mark->setRegions({mark->bounds().toQuadrilateral()});
    const auto added = await(view.getDataEditor()->addAnnotations({line, mark}));
    view.selectElements({added.begin(), added.end()});
    view.cutSelectedElements();
    ASSERT_TRUE(waitUntil([&] { return annotations(view) == std::vector{mark->bounds()}; }));
    view.commandPasteCopiedElements.execute();
    EXPECT_TRUE(waitUntil([&] { return annotations(view).size() == 2; }));
}

TEST_F(DocVMTest, copyingNothingLeavesTheClipboardAlone)
{
    auto& view = show(1);
    clipboard->text = "older";
    view.addSelectedElementsToCopyBuffer();
    EXPECT_EQ(clipboard->text, "older");
}

TEST_F(DocVMTest, exportToAFullDiskShowsAnErrorAndKeepsTheOldFile)
{
    auto& view = show(1);
    write("cache/old.xfdf", "the old one");
    write("cache/new.xfdf", ""); // the save dialog creates an empty file if the user enters a new name
    analytics->calls.clear();
    for (const char* const name : {"cache/old.xfdf", "cache/new.xfdf"}) {
        const FullDisk disk(20);
        storage->pick = makeShared<FileWrapper>(path(name), StorageType::External);
        press(view.commandExportXfdf);
    }
    EXPECT_EQ(read("cache/old.xfdf"), "the old one");
    EXPECT_EQ(read("cache/new.xfdf"), "no such file");
    ASSERT_TRUE(waitUntil([&] { return dialogs->shown.size() == 2; }));
    EXPECT_TRUE(dialogs->shown.back().startsWith("Unable to export annotations|"));
    EXPECT_TRUE(analytics->calls.empty());
    write("cache/new.xfdf", "");
    press(view.commandExportXfdf);
    EXPECT_TRUE(read("cache/new.xfdf").contains("<xfdf"));
    EXPECT_EQ(storage->suggestedName, view.name() + ".xfdf");
}

TEST_F(DocVMTest, clearingAndFlatteningRequireConfirmation)
{
    auto& view = show(1);
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({100, 100, 200, 150});
    for (auto* const command : {&view.commandClearAnnotations, &view.commandFlattenAnnotations}) {
        await(view.getDataEditor()->addAnnotation(record));
        analytics->calls.clear();
        dialogs->answers = {false, true};
        press(*command);
        EXPECT_EQ(annotations(view).size(), 1u);
        EXPECT_TRUE(analytics->calls.empty());
        press(*command);
        EXPECT_EQ(annotations(view).size(), 0u);
        EXPECT_EQ(analytics->calls.size(), 1u);
    }
}

TEST_F(DocVMTest, savingDuringASaveIncludesTheLatestChanges)
{
    write("cache/saved.pdf", "");
    storage->pick = makeShared<FileWrapper>(path("cache/saved.pdf"), StorageType::External);
    auto& view = show(1);
    const auto document = view.contextDoc();
    const auto record = std::make_shared<DataRectangle>();
    record->setPage(view.getPage(1));
    record->setBounds({100, 100, 200, 150});
    int saves = 0;
    const auto writingOn = document->savingState.changed.subscribe([&](ContextDoc*, LoadingState, LoadingState state) {
        if (state != LoadingState::LoadSuccessful || ++saves > 1)
            return;
        document->addAnnotation(record).forget(); // the file has been written, but the save has not finished
        view.commandSave.execute();
    });
    view.commandSave.execute();
    ASSERT_TRUE(waitUntil([&] { return saves == 2; }));
    EXPECT_EQ(annotations(view).size(), 1u);
    EXPECT_FALSE(document->hasUnsavedChanges.value());
}

TEST_F(DocVMTest, saveAndCloseKeepsAnUnsavedDocumentOpen)
{
    auto& view = show(1);
    const auto& tabs = context().documents().tabbedDocs();
    press(view.commandSaveAndClose); // the user picks no file
    EXPECT_EQ(tabs.count(), 1);
    write("cache/saved.pdf", "");
    storage->pick = makeShared<FileWrapper>(path("cache/saved.pdf"), StorageType::External);
    view.commandSaveAndClose.execute();
    view.commandSaveAndClose.execute();
    ASSERT_TRUE(waitUntil([&] { return view.commandSaveAndClose.isEnabled(); }));
    EXPECT_EQ(tabs.count(), 0);
    EXPECT_TRUE(dialogs->shown.empty());
    qpdf::expectValid(read("cache/saved.pdf"));
}

TEST_F(DocVMTest, unlockingRequiresThePasswordAndRestoresThePage)
{
    auto& plain = show(9);
    await(plain.contextDoc()->saveScratch());
    QFile content(plain.contextDoc()->scratch()->scratchFile()->path());
    ASSERT_TRUE(content.open(QIODevice::ReadOnly));
    write("cache/locked.pdf", qpdf::encrypted(content.readAll(), "secret", "owner"));
    const auto file = makeShared<FileWrapper>(path("cache/locked.pdf"), StorageType::External);
    const auto document = await(context().documents().createAndSelectContextDoc("Locked", 1, file)).result;
    replaceFile(document->cacheDirectory()->path() + "/ViewSettings.json", R"({"CurrentPage": 7})");
    auto& view = show(document);
    view.commandPageEnd.execute(); // the document has no pages yet

    view.setPassword("wrong");
    view.commandUnlock.execute();
    ASSERT_TRUE(waitUntil([&] { return !view.isPasswordOk(); }));
    EXPECT_EQ(view.password(), QString());
    EXPECT_FALSE(view.commandUnlock.isEnabled());
    view.setPassword("secret");
    EXPECT_TRUE(view.isPasswordOk());
    view.commandUnlock.execute();
    ASSERT_TRUE(waitUntil([&] { return view.getPageCount() == 9; }));
    EXPECT_EQ(view.currentPage(), 7);
}
