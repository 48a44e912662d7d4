#include <document/PageStructureArgs.h>
#include <QQmlComponent>
#include <QQmlEngine>
#include <support/ContextFixture.h>
#include <support/Desk.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

// Allows tests to move the viewer to another screen.
class Viewer : public DocumentViewer {
public:
    using DocumentViewer::DocumentViewer;
    void moveToScreenWith(double pixelRatio)
    {
        if (flags() & ItemHasContents) // Qt only notifies items with this flag
            itemChange(ItemDevicePixelRatioHasChanged, pixelRatio);
    }
};

class DocumentViewerTest : public ContextTest {
protected:
    // Creates a viewer that lives as long as the window.
    Viewer& show(const Doc& doc)
    {
        auto& viewer = desk.add<Viewer>({0, 0, 400, 300});
        viewer.setDocument(doc);
        return viewer;
    }

    Desk desk;
};

// Tool or selector that records its calls.
class Handler : public QObject, public IDocumentHandler {
public:
    explicit Handler(QStringList& calls, bool consumes = false) : consumes(consumes), _calls(calls) { }

    bool processPointerPressed(const DocumentInput& input) override { return record("press", input); }
    bool processPointerMoved(const DocumentInput& input) override { return record("move", input); }
    bool processTap(const DocumentInput& input) override { return record("tap", input); }
    bool processDoubleTap(const DocumentInput& input) override { return record("double tap", input); }
    void setScale(double scale) override { this->scale = scale; }
    void processVisiblePages(DocumentViewer&, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages) override
    {
        visible = pages.size();
    }
    void cancel() override { _calls << objectName() + " cancel"; }

    bool consumes;
    double scale = 0;
    std::size_t visible = 0;
    std::vector<DocumentInput> inputs;

private:
    bool record(const char* event, const DocumentInput& input)
    {
        _calls << objectName() + " " + event;
        inputs.push_back(input);
        if (throws)
            throw InvalidOperationError("The tool is broken.");
        return consumes;
    }

    QStringList& _calls;

public:
    bool throws = false;
};

} // namespace

TEST_F(DocumentViewerTest, documentIsOpenOnlyWhileItIsShown)
{
    const auto doc = openNew(30);
    auto* viewer = &show(doc);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Opened);
    EXPECT_EQ(viewer->pages().size(), 30);
    EXPECT_EQ(viewer->currentPage(), 1);
    EXPECT_NEAR(viewer->displayScale(), 400 / 101.0, 1e-4); // the page is fitted to the width

    viewer->setDocument(nullptr);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Ready);
    EXPECT_EQ(viewer->layout(), nullptr);
    viewer->setDocument(doc);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Opened);
    delete viewer;
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Ready);
}

TEST_F(DocumentViewerTest, disposedDocumentCanBeDetached)
{
    const auto doc = openNew(1);
    await(doc->dispose());
    auto& viewer = show(doc);
    EXPECT_TRUE(viewer.pages().empty());
    EXPECT_NO_THROW(viewer.setDocument(nullptr));
}

TEST_F(DocumentViewerTest, currentPageStaysValidWhenPagesAreAddedOrDeleted)
{
    const auto doc = openNew(10);
    auto& viewer = show(doc);
    viewer.setCurrentPage(5);
    await(doc->createPages(PagesAddArgs(7, 2, PaperSize(110, 200), ColorComponents())));
    ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 12; }));
    EXPECT_EQ(viewer.currentPage(), 5);
    await(doc->deletePages(PagesDeleteArgs({4, 5, 6, 7, 8, 9, 10, 11, 12})));
    ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 3; }));
    EXPECT_EQ(viewer.currentPage(), 3);
}

TEST_F(DocumentViewerTest, positionAndStrokeAreKeptWhenOtherPagesAreAddedOrDeleted)
{
    const auto doc = openNew(10);
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Double}) {
        auto& viewer = show(doc);
        viewer.setDocLayoutMode(mode);
        viewer.navigateTo(6, false);
        viewer.setDisplayScale(7);
        viewer.layout()->stop();
        const auto page = viewer.getPage(6);
        const Point2D place = viewer.transformDocViewPointToPagePoint({50, 50}, 6);
        const auto ink = page->activateSurface();

        await(doc->createPages(PagesAddArgs(2, 2, PaperSize(300, 100), ColorComponents())));
        ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 12; }));
        EXPECT_EQ(viewer.getPage(8), page);
        EXPECT_TRUE(page->isDrawReady());
        EXPECT_TRUE(viewer.isDrawing()) << int(mode);
        EXPECT_TRUE(viewer.visiblePages().contains(8)) << int(mode);
        EXPECT_TRUE(viewer.transformDocViewPointToPagePoint({50, 50}, 8).equalTo(place, 0.3)) << int(mode);

        await(doc->deletePages(PagesDeleteArgs({2, 3})));
        ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 10; }));
        EXPECT_EQ(viewer.getPage(6), page);
        EXPECT_TRUE(viewer.transformDocViewPointToPagePoint({50, 50}, 6).equalTo(place, 0.3)) << int(mode);
        ink->clear();
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerTest, lastPageStaysCurrentWhileThePreviousOneIsVisible)
{
    const auto doc = openNew(10);
    auto& viewer = show(doc);
    viewer.setSize({100, 450}); // high enough for two pages
    viewer.setCurrentPage(10);
    viewer.layout()->stop();
    ASSERT_TRUE(viewer.visiblePages().contains(9));
    EXPECT_EQ(viewer.currentPage(), 10);

    await(doc->deletePages(PagesDeleteArgs({3})));
    ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 9; }));
    EXPECT_EQ(viewer.currentPage(), 9);

    for (int i = 0; i < 30; ++i) // scrolls until only a small part of the page is visible
        viewer.setScrollOffset(viewer.scrollOffset() - Point2D(0, 5));
    EXPECT_LT(viewer.currentPage(), 9);
    viewer.setCurrentPage(9);
    viewer.layout()->stop();

    viewer.setDocument(nullptr); // simulates the next start, in a window that only gets its size later
    viewer.setSize({100, 100});
    viewer.switchTo(doc);
    viewer.setIsFitted(true);
    ASSERT_TRUE(waitUntil([&] { return !viewer.pages().empty(); }));
    viewer.setSize({100, 450});
    EXPECT_EQ(viewer.currentPage(), 9);

    await(turn(*doc, 9));
    ASSERT_TRUE(waitUntil([&] { return viewer.getPage(9)->screenBounds().width() == 200; }));
    EXPECT_EQ(viewer.currentPage(), 9);

    viewer.setDisplayScale(0.7); // small enough for three pages
    viewer.layout()->stop();
    viewer.setCurrentPage(9);
    viewer.layout()->stop();
    viewer.setSize({100, 500});
    EXPECT_EQ(viewer.currentPage(), 9);
    await(doc->deletePages(PagesDeleteArgs({9})));
    ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 8; }));
    EXPECT_EQ(viewer.currentPage(), 8);
}

TEST_F(DocumentViewerTest, zoomingInMakesThePageCurrentThatFillsTheView)
{
    auto& viewer = show(openNew(2));
    viewer.setSize({100, 450}); // high enough for both pages
    viewer.setCurrentPage(2);
    viewer.layout()->stop();
    ASSERT_EQ(viewer.currentPage(), 2);
    viewer.setDisplayScale(1.1 * viewer.displayScale()); // both pages are still completely visible
    viewer.layout()->stop();
    EXPECT_EQ(viewer.currentPage(), 2);
    viewer.setDisplayScale(1.5 * viewer.displayScale());
    viewer.layout()->stop();
    viewer.setScrollOffset({});
    EXPECT_EQ(viewer.currentPage(), 1);
}

// Window managers may set the final size after the window was shown.
TEST_F(DocumentViewerTest, documentIsFittedToTheFinalWindowSize)
{
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        auto& viewer = desk.add<DocumentViewer>({0, 0, 300, 300});
        viewer.setDocLayoutMode(mode);
        viewer.setDocument(openNew(10));
        viewer.setSize({400, 300});
        EXPECT_NEAR(viewer.displayScale(), 400 / 101.0, 1e-4) << int(mode);
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerTest, fittedPageFollowsTheWindowSizeUntilTheUserZooms)
{
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        auto& viewer = show(openNew(10));
        viewer.setDocLayoutMode(mode);
        viewer.setFitMode(PageFitMode::FitWidth);
        viewer.setCurrentPage(2);
        viewer.layout()->stop();
        viewer.setScrollOffset(viewer.scrollOffset() + Point2D(0, 100));
        const int page = viewer.currentPage();
        const Point2D corner = viewer.transformDocViewPointToPagePoint({}, page);
        for (const double width : {300, 350, 200}) {
            viewer.setSize({width, 300});
            EXPECT_NEAR(viewer.displayScale(), width / (100 + page), 1e-4) << int(mode);
            EXPECT_TRUE(viewer.transformDocViewPointToPagePoint({}, page).equalTo(corner, 0.5)) << int(mode);
        }

        // Simulates a switch to another tab and back.
        const auto doc = viewer.document();
        ASSERT_TRUE(viewer.isFitted());
        viewer.setDocument(nullptr);
        viewer.setSize({320, 300});
        viewer.switchTo(doc);
        viewer.setIsFitted(true);
        ASSERT_TRUE(waitUntil([&] { return !viewer.pages().empty(); }));
        EXPECT_NEAR(viewer.displayScale(), 320.0 / (100 + page), 1e-3) << int(mode);
        viewer.setSize({250, 300});
        EXPECT_NEAR(viewer.displayScale(), 250.0 / (100 + page), 1e-3) << int(mode);

        viewer.setDisplayScale(5);
        viewer.layout()->stop();
        viewer.setSize({400, 300});
        EXPECT_NEAR(viewer.displayScale(), 5, 1e-4) << int(mode);
        viewer.setFitMode(PageFitMode::FitWidth); // the user selects the same mode again
        viewer.layout()->stop();
        EXPECT_NEAR(viewer.displayScale(), 400.0 / (100 + page), 1e-4) << int(mode);
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerTest, scaleAndOffsetAreInDevicePixels)
{
    auto& viewer = show(openNew(10));
    viewer.moveToScreenWith(1.5);
    viewer.setDisplayScale(2.4);
    EXPECT_NEAR(viewer.layout()->scale(), 1.6, 1e-9);
    ASSERT_TRUE(waitUntil([&] { return viewer.layout()->viewport().width() == 400; }));

    viewer.setScrollOffset({-5, 10});
    EXPECT_TRUE(viewer.scrollOffset().equalTo({0, 10}, 0.75));
    viewer.setScrollOffset({0, 300});
    EXPECT_NEAR(viewer.layout()->viewport().minY(), 200, 0.5);
    viewer.setScrollOffset({0, 1e9});
    EXPECT_NEAR(viewer.layout()->viewport().maxY(), viewer.layout()->extent().maxY(), 0.5);

    viewer.setScaleRange({0.1, 15});
    EXPECT_EQ(viewer.layout()->scaleRange(), Range<double>(0.1, 10));

    const auto page = viewer.getPage(1);
    viewer.moveToScreenWith(2);
    EXPECT_EQ(viewer.getPage(1), page); // keeps the page item, which may contain a text that the user is typing
    EXPECT_NEAR(viewer.layout()->scale(), 1.2, 1e-9);
}

TEST_F(DocumentViewerTest, onlyPagesNearTheViewHaveItems)
{
    auto& viewer = show(openNew(300));
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        viewer.setDocLayoutMode(mode);
        for (int page = 10; page <= 300; page += 10)
            viewer.navigateTo(page, false);
        EXPECT_NE(viewer.getPage(300)->container(), nullptr);
        EXPECT_LE(std::ranges::count_if(viewer.pages(), [](const auto& page) { return page->container(); }), 10);
    }
}

TEST_F(DocumentViewerTest, currentPageIsKeptWhenTheLayoutModeChanges)
{
    auto& viewer = show(openNew(9));
    viewer.setCurrentPage(99);
    EXPECT_EQ(viewer.currentPage(), 9);
    viewer.setCurrentPage(6);
    for (const auto mode : {DocLayoutMode::Single, DocLayoutMode::DoubleContinuous, DocLayoutMode::Cover,
             DocLayoutMode::CoverContinuous, DocLayoutMode::Double, DocLayoutMode::SingleContinuous}) {
        viewer.setDocLayoutMode(mode);
        EXPECT_TRUE(viewer.visiblePages().contains(6)) << int(mode);
    }
    EXPECT_EQ(viewer.currentPage(), 6); // even if page 6 is not the first one of its pair
    for (const int page : {9, 8}) {
        viewer.setDocLayoutMode(DocLayoutMode::Double);
        viewer.setCurrentPage(page);
        viewer.setDocLayoutMode(DocLayoutMode::Single);
        EXPECT_EQ(viewer.currentPage(), page);
    }
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.setDocLayoutMode(DocLayoutMode::Double);
    viewer.setTriggerPageNavigation({6, PageFitMode::Zoom, {}, Point2D(20, 150)}); // follows a bookmark
    ASSERT_EQ(viewer.currentPage(), 5); // the left page of the pair
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    EXPECT_EQ(viewer.currentPage(), 6);
    viewer.setDocLayoutMode(DocLayoutMode::Double);
    viewer.showRegion(2, {5, 150, 15, 160}); // shows a search result
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    EXPECT_EQ(viewer.currentPage(), 2);
    viewer.setDocLayoutMode(DocLayoutMode::Double);
    viewer.showRegion(1, {5, 150, 15, 160}); // already visible
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    EXPECT_EQ(viewer.currentPage(), 1);
    for (const bool scrollsBack : {false, true}) {
        viewer.setDocLayoutMode(DocLayoutMode::SingleContinuous);
        viewer.setCurrentPage(4);
        viewer.layout()->stop();
        const Point2D place = viewer.scrollOffset();
        viewer.setScrollOffset(place + Point2D(0, 140));
        ASSERT_EQ(viewer.currentPage(), 4);
        viewer.showRegion(5, {5, 150, 15, 160}); // already visible
        if (scrollsBack)
            viewer.setScrollOffset(place + Point2D(0, 20)); // the upper edge of page 5 is still visible
        viewer.setDocLayoutMode(DocLayoutMode::Single);
        EXPECT_EQ(viewer.currentPage(), scrollsBack ? 4 : 5);
    }
}

TEST_F(DocumentViewerTest, goesToADestination)
{
    auto& viewer = show(openNew(30));
    struct Case {
        PageDestination destination;
        double scale; // expected scale; 0 means that it does not change
        std::optional<Point2D> corner; // expected upper left corner of the view in page coordinates
    } const cases[] = {
        {{0, PageFitMode::FitPage, 3, {}}, 0, {}},
        {{7, PageFitMode::FitPage, {}, {}}, 1.5, {}},
        {{9, PageFitMode::FitWidth, 8, {}}, 8, Point2D(0, 200)},
        {{11, PageFitMode::FitWidth, 8, Point2D(20, 150)}, 8, Point2D(20, 150)},
        {{99, PageFitMode::FitPage, {}, {}}, 1.5, {}},
    };
    for (const auto& [destination, scale, corner] : cases) {
        const int before = viewer.currentPage();
        const double scaleBefore = viewer.displayScale();
        viewer.setTriggerPageNavigation(destination);
        viewer.layout()->stop();
        const int page = destination.pageNumber == 0 ? before : std::min(destination.pageNumber, 30);
        EXPECT_TRUE(viewer.visiblePages().contains(page)) << page;
        EXPECT_EQ(viewer.displayScale(), scale == 0 ? scaleBefore : scale) << page;
        if (corner)
            EXPECT_TRUE(viewer.transformDocViewPointToPagePoint({}, page).equalTo(*corner, 0.2)) << page;
    }
}

// The upper left corner of the original page is at the lower edge of the rotated one.
TEST_F(DocumentViewerTest, bookmarkOfARotatedPageLeadsToThisPage)
{
    const auto doc = openNew(9);
    await(doc->rotatePages(PagesRotateArgs({5}, PageRotation::Clockwise180, RotationDirection::Clockwise)));
    auto& viewer = show(doc);
    viewer.setDocLayoutMode(DocLayoutMode::SingleContinuous);
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.setTriggerPageNavigation({5, PageFitMode::Zoom, {}, Point2D(0, 200)});
    viewer.layout()->stop();
    EXPECT_EQ(viewer.currentPage(), 5);
}

TEST_F(DocumentViewerTest, pagesOfOtherSizesAreFittedAfterAJump)
{
    const auto doc = openNew(9);
    await(doc->createPages(PagesAddArgs(1, 1, PaperSize(1000, 100), ColorComponents())));
    auto& viewer = show(doc);
    viewer.setFitMode(PageFitMode::FitPage);
    const std::function<void(int)> jumps[] = {
        [&](int page) { // follows a bookmark
            viewer.setTriggerPageNavigation({page, PageFitMode::Zoom, {}, Point2D(20, 150)});
        },
        [&](int page) { viewer.showRegion(page, {5, 150, 15, 160}); }, // shows a search result
    };
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single})
        for (const int page : {5, 9}) // in the continuous layout, the upper edge of page 5 is visible before the jump
            for (const auto& jump : jumps) {
                viewer.setDocLayoutMode(mode);
                viewer.navigateTo(page, false);
                const double fitted = viewer.displayScale();
                viewer.navigateTo(1, false);
                ASSERT_NE(viewer.displayScale(), fitted);
                jump(page);
                viewer.layout()->stop();
                EXPECT_EQ(viewer.currentPage(), page) << int(mode);
                EXPECT_EQ(viewer.displayScale(), fitted) << int(mode);
            }
}

TEST_F(DocumentViewerTest, destinationIsNotCoveredByTheMenu)
{
    auto& viewer = show(openNew(30));
    viewer.setMargin(60);
    viewer.setTriggerPageNavigation({11, PageFitMode::Zoom, 8, Point2D(20, 150)});
    viewer.layout()->stop();
    EXPECT_NEAR(viewer.transformPagePointToDocViewPoint({20, 150}, 11).x, 60, 1);
    const auto place = viewer.place().zoomPoint;
    EXPECT_TRUE(place && place->equalTo({20, 150}, 0.2)) << "place() must return the same destination";
}

TEST_F(DocumentViewerTest, pageThatFitsTheViewStaysCenteredAtADestination)
{
    auto& viewer = show(openNew(30));
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.setCoveredWidth(100); // width of the open bookmark panel
    viewer.setTriggerPageNavigation({11, PageFitMode::Zoom, {}, Point2D(20, 150)});
    viewer.layout()->stop();
    EXPECT_EQ(viewer.currentPage(), 11);
    EXPECT_NEAR(viewer.scrollOffset().x, 0, 1);
}

TEST_F(DocumentViewerTest, showRegionScrollsTheRegionOutFromUnderAPanel)
{
    auto& viewer = show(openNew(2));
    viewer.setDisplayScale(3); // the page is almost as wide as the window
    viewer.layout()->stop();
    const auto left = [&] { return viewer.transformPagePointToDocViewPoint({5, 150}, 1).x; };
    const double before = left();
    ASSERT_LT(before, 150);
    viewer.setCoveredWidth(200);
    EXPECT_EQ(left(), before) << "opening a panel must not move the page";
    viewer.showRegion(1, {5, 150, 15, 160});
    viewer.layout()->stop();
    EXPECT_GE(left(), 200);
    viewer.setCoveredWidth(0);
    viewer.layout()->stop();
    EXPECT_NEAR(left(), before, 1);
}

TEST_F(DocumentViewerTest, visiblePartExcludesTheAreaBelowAPanel)
{
    const auto doc = openNew(1);
    for (const auto rotation : {PageRotation::None, PageRotation::Clockwise90}) {
        await(doc->rotatePages(PagesRotateArgs({1}, rotation, RotationDirection::Clockwise)));
        auto& viewer = show(doc);
        viewer.setDisplayScale(8); // the page is larger than the window
        viewer.setCoveredWidth(200);
        viewer.layout()->stop();
        const Rectangle2D part = viewer.visiblePart(1);
        const auto inWindow = [&](const Point2D& point) { return viewer.transformPagePointToDocViewPoint(point, 1); };
        EXPECT_TRUE(Rectangle2D(inWindow(part.bottomLeft()), inWindow(part.topRight())).equals({200, 0, 400, 300}, 1))
            << int(rotation);
    }
}

TEST_F(DocumentViewerTest, showRegionDoesNotScrollSidewaysWithoutNeed)
{
    auto& viewer = show(openNew(2));
    viewer.setDisplayScale(2); // the page is half as wide as the window, and higher than the window
    viewer.setCoveredWidth(80);
    viewer.layout()->stop();
    const auto corner = [&] { return viewer.transformPagePointToDocViewPoint({}, 1); };
    const Point2D before = corner();
    ASSERT_GT(before.x, 80);
    viewer.showRegion(1, {5, 5, 15, 15});
    viewer.layout()->stop();
    EXPECT_LT(corner().y, before.y);
    EXPECT_EQ(corner().x, before.x);
}

TEST_F(DocumentViewerTest, showRegionGoesToThePageOfTheRegion)
{
    auto& viewer = show(openNew(9));
    viewer.setFitMode(PageFitMode::FitPage);
    for (const auto mode : {DocLayoutMode::Single, DocLayoutMode::Double, DocLayoutMode::SingleContinuous}) {
        viewer.setDocLayoutMode(mode);
        viewer.navigateTo(1, false);
        viewer.showRegion(7, {5, 150, 15, 160});
        viewer.layout()->stop();
        EXPECT_EQ(viewer.currentPage(), 7) << int(mode);
    }
}

TEST_F(DocumentViewerTest, insertingAWiderPageDoesNotMoveTheCurrentOne)
{
    const auto doc = openNew(3);
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single})
        for (const double margin : {0.0, 40.0}) {
            auto& viewer = show(doc);
            viewer.setDocLayoutMode(mode);
            viewer.setMargin(margin);
            viewer.navigateTo(2, false);
            const Point2D before = viewer.transformPagePointToDocViewPoint({}, 2);
            await(doc->createPages(PagesAddArgs(1, 1, PaperSize(1000, 100), ColorComponents())));
            ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 4; }));
            EXPECT_TRUE(viewer.visiblePages().contains(3)) << int(mode);
            EXPECT_TRUE(viewer.transformPagePointToDocViewPoint({}, 3).equalTo(before, 1)) << int(mode) << margin;
            await(doc->undo());
            viewer.setDocument(nullptr);
        }
}

TEST_F(DocumentViewerTest, positionIsRestoredWhenTheDocumentIsOpened)
{
    const auto doc = openNew(20);
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        auto& viewer = desk.add<DocumentViewer>({});
        viewer.setDocLayoutMode(mode);
        viewer.setCurrentPage(7);
        viewer.setDisplayScale(4);
        viewer.setScrollOffset({20, mode == DocLayoutMode::Single ? 250.0 : 5100.0});
        viewer.setDocument(doc);
        doc->docLayoutModified(); // simulates that all page sizes become known before the window has its size
        viewer.setSize({400, 300});
        EXPECT_EQ(viewer.currentPage(), 7);
        EXPECT_EQ(viewer.displayScale(), 4);
        EXPECT_EQ(viewer.scrollOffset().x, 20);
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerTest, offersInputToTheToolThenToTheSelectorThenScrolls)
{
    auto& viewer = show(openNew(10));
    QStringList calls;
    const auto tool = std::make_shared<Handler>(calls);
    Handler selector(calls);
    tool->setObjectName("tool");
    selector.setObjectName("selector");
    viewer.setTool(tool);
    viewer.setSelector(&selector);
    EXPECT_NEAR(tool->scale, viewer.layout()->scale(), 1e-9);
    EXPECT_EQ(tool->visible, viewer.getVisiblePages().size());

    const auto dragFinger = [&] {
        const double before = viewer.scrollOffset().y;
        desk.fingerDown(1, {200, 200});
        for (int y = 190; y >= 100; y -= 10) {
            desk.fingerMove(1, {200, y});
            desk.frame();
        }
        desk.fingerUp(1, {200, 100});
        return viewer.scrollOffset().y != before;
    };
    EXPECT_TRUE(dragFinger());
    EXPECT_EQ(calls, QStringList({"tool press", "selector press"}));

    calls.clear();
    tool->throws = true; // the selector must still be called
    selector.consumes = true;
    EXPECT_FALSE(dragFinger());
    EXPECT_EQ(calls.mid(0, 4), QStringList({"tool press", "selector press", "tool move", "selector move"}));

    calls.clear();
    tool->throws = false;
    tool->consumes = true;
    EXPECT_FALSE(dragFinger());
    EXPECT_FALSE(calls.contains("selector press"));
    calls.clear();
    desk.mouseMove({50, 50}, Qt::NoButton);
    desk.frame();
    EXPECT_EQ(calls, QStringList("tool move"));

    calls.clear();
    viewer.setTool(nullptr);
    EXPECT_EQ(calls, QStringList("tool cancel"));
    viewer.setSelector(nullptr);
}

TEST_F(DocumentViewerTest, toolsIgnoreMiddleClicksAndTapsThatStopScrolling)
{
    auto& viewer = show(openNew(30));
    QStringList calls;
    viewer.setTool(std::make_shared<Handler>(calls));
    for (const auto button : {Qt::MiddleButton, Qt::BackButton}) {
        desk.mouse(QEvent::MouseButtonPress, {200, 100}, button, button);
        desk.mouse(QEvent::MouseButtonRelease, {200, 100}, Qt::NoButton, button);
    }
    EXPECT_FALSE(calls.contains(" press"));

    const auto tap = [&] {
        calls.clear();
        desk.fingerDown(1, {200, 100});
        desk.fingerUp(1, {200, 100});
        return calls.contains(" tap");
    };
    viewer.setCurrentPage(20);
    EXPECT_FALSE(tap()); // the tap only stops the scrolling
    EXPECT_TRUE(waitUntil(tap)); // works again as soon as it does not count as a double tap
    viewer.setTool(nullptr);
}

TEST_F(DocumentViewerTest, buttonsAndModifiersSelectWhatAPointerDoes)
{
    auto& viewer = show(openNew(1));
    viewer.setDisplayScale(2);
    ASSERT_TRUE(waitUntil([&] { return viewer.layout()->scale() == 2; }));
    struct Case {
        PointerType type;
        Qt::MouseButtons buttons;
        Qt::KeyboardModifiers modifiers;
        bool isPenTurned;
        bool isEraser, isConstrained, isSelecting;
        double reach;
    } const cases[] = {
        {PointerType::Pen, Qt::LeftButton, {}, false, false, false, false, 1},
        {PointerType::Pen, Qt::LeftButton | Qt::RightButton, {}, false, false, true, true, 1},
        {PointerType::Pen, Qt::LeftButton, {}, true, true, false, false, 1},
        {PointerType::Mouse, Qt::LeftButton, {}, false, false, false, false, 0.5},
        {PointerType::Mouse, Qt::RightButton, {}, false, true, false, false, 0.5},
        {PointerType::Mouse, Qt::LeftButton, Qt::ShiftModifier, false, false, true, false, 0.5},
        {PointerType::Mouse, Qt::LeftButton, Qt::ControlModifier, false, false, false, true, 0.5},
        {PointerType::Touch, Qt::LeftButton, Qt::ShiftModifier, false, false, false, false, 12.5},
    };
    for (const auto& c : cases) {
        PointerSample sample;
        sample.type = c.type;
        sample.point = {200, 100};
        sample.buttons = c.buttons;
        sample.modifiers = c.modifiers;
        sample.isEraser = c.isPenTurned;
        const DocumentInput input(viewer, sample);
        const auto index = std::to_string(&c - cases);
        EXPECT_EQ(input.isEraser(), c.isEraser) << index;
        EXPECT_EQ(input.isConstrained(), c.isConstrained) << index;
        EXPECT_EQ(input.isSelecting(), c.isSelecting) << index;
        EXPECT_EQ(input.pageRegion().radius, c.reach) << index;

        const DocumentInput tap = DocumentInput::fromTap(viewer, sample);
        EXPECT_FALSE(tap.isEraser() || tap.isConstrained()) << index;
        EXPECT_EQ(tap.isSelecting(), c.modifiers == Qt::ControlModifier) << index;
        EXPECT_EQ(tap.capturePath(true), nullptr) << index;
    }
}

TEST_F(DocumentViewerTest, fingersDrawOnlyIfThisIsEnabled)
{
    auto& viewer = show(openNew(1));
    PointerSample sample;
    sample.type = PointerType::Touch;
    sample.point = {200, 100};
    EXPECT_FALSE(DocumentInput(viewer, sample).canHandle(true, false));
    EXPECT_TRUE(DocumentInput(viewer, sample).canHandle(true, true));
    viewer.setUseTouchToAnnotate(true);
    EXPECT_TRUE(DocumentInput(viewer, sample).canHandle(true, false));
    sample.point = {1000, 100}; // next to the page
    EXPECT_FALSE(DocumentInput(viewer, sample).canHandle(true, false));
    EXPECT_TRUE(DocumentInput(viewer, sample).canHandle(false, false));
}

TEST_F(DocumentViewerTest, snapInputKeepsTheDistance)
{
    auto& viewer = show(openNew(1));
    PointerSample sample;
    sample.type = PointerType::Mouse;
    sample.point = {100, 100};
    const DocumentInput start(viewer, sample);
    sample.point = Point2D(100, 100) + Point2D(100, 0).rotate(Angle::fromDegrees(30));
    const Angle interval = Angle::fromDegrees(45);
    EXPECT_EQ(start.snapInput({viewer, sample}, interval, true).point(), sample.point);
    sample.modifiers = Qt::ShiftModifier;
    const Point2D snapped = start.snapInput({viewer, sample}, interval, true).point();
    EXPECT_NEAR(snapped.x, 100 + 100 / std::sqrt(2), 1e-6);
    EXPECT_NEAR(snapped.y, snapped.x, 1e-6);
}

TEST_F(DocumentViewerTest, capturedPathsAreInPageCoordinates)
{
    auto& viewer = show(openNew(30));
    // Captures the pointer for a path on the page, as the pen tool does.
    struct Pen : IDocumentHandler {
        std::unique_ptr<PathCapture> path;
        bool processPointerPressed(const DocumentInput& input) override
        {
            path = input.capturePath(true);
            return path != nullptr;
        }
    };
    const auto pen = std::make_shared<Pen>();
    viewer.setTool(pen);
    for (const int page : {1, 30}) {
        viewer.navigateTo(page, false);
        const auto place = [&](const Point2D& point) {
            const Point2D onScreen = viewer.transformPagePointToDocViewPoint(point, page);
            return QPointF(onScreen.x, onScreen.y);
        };
        desk.penDown(place({20, 190}));
        desk.penMove(place({60, 150}));
        desk.frame();
        ASSERT_TRUE(pen->path) << page;
        ASSERT_EQ(pen->path->points().size(), 2);
        EXPECT_TRUE(pen->path->points()[0].point.equalTo({20, 190}, 0.01)) << page;
        EXPECT_TRUE(pen->path->points()[1].point.equalTo({60, 150}, 0.01)) << page;
        desk.penUp(place({60, 150}));
    }
}

TEST_F(DocumentViewerTest, doubleTapZoomsInAndTheNextOneOut)
{
    auto& viewer = show(openNew(3));
    viewer.setFitMode(PageFitMode::FitPage);
    const double before = viewer.displayScale();
    for (const int factor : {5, 1, 5}) {
        for (int i = 0; i < 2; ++i) {
            desk.fingerDown(1, {200, 100});
            desk.fingerUp(1, {200, 100});
        }
        EXPECT_TRUE(waitUntil([&] { return std::abs(viewer.displayScale() - factor * before) < 0.001; })) << factor;
        viewer.layout()->stop();
    }
}

TEST_F(DocumentViewerTest, deletingAFittedPageFitsTheNextOne)
{
    const auto doc =
        openNew(3, [](rudu::PDFDoc& pdf) { pdf.page(1).obj().put("MediaBox", Rectangle2D(0, 0, 800, 600)); });
    auto& viewer = show(doc);
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.layout()->stop();
    const double before = viewer.displayScale();
    await(doc->deletePages(PagesDeleteArgs({1})));
    EXPECT_TRUE(waitUntil([&] { return viewer.displayScale() > before; }));
    EXPECT_TRUE(viewer.isFitted());
    EXPECT_EQ(viewer.currentPage(), 1);
}

// The strip of the main menu covers the left edge.
TEST_F(DocumentViewerTest, pagesThatFitNextToTheMenuAreNotCovered)
{
    auto& viewer = show(openNew(1));
    viewer.setMargin(80);
    const auto left = [&] { return viewer.transformPagePointToDocViewPoint({0, 0}, 1).x; };
    const auto width = [&] { return viewer.transformPagePointToDocViewPoint({101, 0}, 1).x - left(); };
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        viewer.setDocLayoutMode(mode);
        viewer.setFitMode(PageFitMode::FitPage);
        viewer.layout()->stop();
        EXPECT_NEAR(left() + width() / 2, 240, 1) << int(mode);
        viewer.setFitMode(PageFitMode::FitWidth);
        viewer.layout()->stop();
        EXPECT_NEAR(left(), 80, 1) << int(mode);
        EXPECT_NEAR(width(), 320, 1) << int(mode);

        viewer.setDisplayScale(2 * viewer.displayScale());
        viewer.layout()->stop();
        EXPECT_NEAR(left() + width() / 2, 240, 1) << int(mode);
        viewer.setScrollOffset({-1000, 0});
        EXPECT_NEAR(left(), 80, 1) << int(mode); // the page can be scrolled out from under the menu
        viewer.setScrollOffset({1000, 0});
        EXPECT_NEAR(left() + width(), 400, 1) << int(mode);
    }
}

TEST_F(DocumentViewerTest, zoomIsKeptOnOtherPages)
{
    auto& viewer = show(openNew(30));
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    const double scale = 3 * viewer.displayScale();
    viewer.setDisplayScale(scale);
    viewer.layout()->stop();
    for (const int page : {2, 20, 19}) {
        viewer.setCurrentPage(page);
        viewer.layout()->stop();
        EXPECT_EQ(viewer.currentPage(), page);
        EXPECT_NEAR(viewer.displayScale(), scale, 0.001) << page;
    }
}

TEST_F(DocumentViewerTest, keysScrollByALineAScreenOrToTheEnd)
{
    auto& viewer = show(openNew(30));
    viewer.forceActiveFocus();
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&desk.window, key);
        return viewer.scrollOffset().y;
    };
    EXPECT_EQ(press(Qt::Key_PageDown), 252); // the last line stays visible
    EXPECT_EQ(press(Qt::Key_PageDown), 504); // does not wait for the end of the animation
    EXPECT_EQ(press(Qt::Key_PageUp), 252);
    EXPECT_GT(press(Qt::Key_Down), 252);
    EXPECT_EQ(press(Qt::Key_End), viewer.layout()->extent().maxY() - 300);
    EXPECT_EQ(press(Qt::Key_Home), 0);
}

TEST_F(DocumentViewerTest, pageKeysGoToTheNextPageIfPagesFitTheView)
{
    auto& viewer = show(openNew(30));
    viewer.forceActiveFocus();
    viewer.setFitMode(PageFitMode::FitPage);
    const auto placeOf = [&](int page) {
        viewer.setCurrentPage(page);
        viewer.layout()->stop();
        return viewer.scrollOffset().y;
    };
    const double seventh = placeOf(7);
    const double first = placeOf(1);
    for (int i = 0; i < 6; ++i)
        QTest::keyClick(&desk.window, Qt::Key_PageDown);
    EXPECT_NEAR(viewer.scrollOffset().y, seventh, 1);
    for (int i = 0; i < 6; ++i)
        QTest::keyClick(&desk.window, Qt::Key_PageUp);
    EXPECT_NEAR(viewer.scrollOffset().y, first, 1);
}

TEST_F(DocumentViewerTest, scrollingUpFromTheTopShowsTheEndOfThePreviousPage)
{
    auto& viewer = show(openNew(30));
    viewer.forceActiveFocus();
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    const double end = viewer.layout()->extent().height() - 300;
    for (const Qt::Key key : {Qt::Key_PageUp, Qt::Key_Up}) {
        viewer.setCurrentPage(2);
        viewer.layout()->stop();
        QTest::keyClick(&desk.window, key);
        EXPECT_EQ(viewer.currentPage(), 1);
        EXPECT_NEAR(viewer.scrollOffset().y, end, 1);
        viewer.setScrollOffset({0, 0});
        QTest::keyClick(&desk.window, key); // there is no page before the first one
        EXPECT_EQ(viewer.scrollOffset().y, 0);
    }
}

TEST_F(DocumentViewerTest, pageKeysSkipNothingNextToASmallerPage)
{
    auto& viewer = show(openNew(8, [](rudu::PDFDoc& pdf) {
        for (const int small : {1, 3})
            pdf.page(small).obj().put("MediaBox", Rectangle2D(0, 0, 100, 50));
        pdf.page(4).obj().put("MediaBox", Rectangle2D(0, 0, 100, 900));
    }));
    viewer.forceActiveFocus();
    viewer.setDocLayoutMode(DocLayoutMode::DoubleContinuous);
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.layout()->stop();
    const double end = viewer.layout()->extent().height() - 300;
    while (viewer.scrollOffset().y < end - 1) {
        const double before = viewer.scrollOffset().y;
        QTest::keyClick(&desk.window, Qt::Key_PageDown);
        ASSERT_GT(viewer.scrollOffset().y, before);
        ASSERT_LT(viewer.scrollOffset().y, before + 320); // the height of the view and the gap between the pages
    }
    for (int i = 0; i < 20; ++i)
        QTest::keyClick(&desk.window, Qt::Key_PageUp);
    EXPECT_EQ(viewer.scrollOffset().y, 0);
}

TEST_F(DocumentViewerTest, keysScrollInTheEmptySpaceNextToTheCover)
{
    auto& viewer = show(openNew(30));
    viewer.forceActiveFocus();
    for (const auto mode : {DocLayoutMode::Cover, DocLayoutMode::CoverContinuous}) {
        viewer.setDocLayoutMode(mode);
        viewer.setDisplayScale(8);
        viewer.layout()->stop();
        viewer.setScrollOffset({0, 0}); // page 1 starts at x = 848, outside of the view
        EXPECT_EQ(viewer.currentPage(), 1) << int(mode);
        EXPECT_TRUE(viewer.getVisiblePages().empty()) << int(mode);
        QTest::keyClick(&desk.window, Qt::Key_PageDown);
        EXPECT_TRUE(viewer.scrollOffset().equalTo({0, 252}, 0.5)) << int(mode);
        QTest::keyClick(&desk.window, Qt::Key_PageDown);
        EXPECT_TRUE(viewer.scrollOffset().equalTo({0, 504}, 0.5)) << int(mode);
    }
}

TEST_F(DocumentViewerTest, viewerSurvivesANegativeHeight)
{
    auto& viewer = show(openNew(30));
    viewer.forceActiveFocus();
    for (const auto mode : {DocLayoutMode::Single, DocLayoutMode::SingleContinuous}) {
        viewer.setDocLayoutMode(mode);
        viewer.setSize({400, -7}); // the toolbar is higher than the window
        QTest::keyClick(&desk.window, Qt::Key_PageDown);
        QTest::keyClick(&desk.window, Qt::Key_End);
        viewer.setSize({400, 300});
        EXPECT_EQ(viewer.layout()->viewport().height(), 300) << int(mode);
    }
}

TEST_F(DocumentViewerTest, keysTurnPagesThatFitTheView)
{
    auto& viewer = show(openNew(30));
    viewer.setFitMode(PageFitMode::FitPage);
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    viewer.setCoveredWidth(100); // by an open panel
    viewer.forceActiveFocus();
    struct Case {
        Qt::Key key;
        int page;
    } const cases[] = {
        {Qt::Key_Right, 2},
        {Qt::Key_Down, 3},
        {Qt::Key_Left, 2},
        {Qt::Key_PageDown, 3},
        {Qt::Key_PageUp, 2},
        {Qt::Key_End, 30},
        {Qt::Key_Right, 30},
        {Qt::Key_Home, 1},
    };
    for (const auto& [key, page] : cases) {
        QTest::keyClick(&desk.window, key);
        EXPECT_EQ(viewer.currentPage(), page) << int(key);
    }
}

TEST_F(DocumentViewerTest, keysScrollAPageOutFromUnderTheMenu)
{
    auto& viewer = show(openNew(2));
    viewer.setMargin(60);
    viewer.forceActiveFocus();
    desk.window.requestActivate();
    for (const auto mode : {DocLayoutMode::Single, DocLayoutMode::SingleContinuous}) {
        viewer.setDocLayoutMode(mode);
        viewer.setDisplayScale(3.5); // narrower than the view, but wider than its part next to the menu
        viewer.layout()->stop();
        viewer.setScrollOffset({-60, 0});
        QTest::keyClick(&desk.window, Qt::Key_Right);
        viewer.layout()->stop();
        EXPECT_GT(viewer.scrollOffset().x, -50) << int(mode);
        QTest::keyClick(&desk.window, Qt::Key_Left);
        viewer.layout()->stop();
        EXPECT_EQ(viewer.scrollOffset().x, -60) << int(mode);
        EXPECT_EQ(viewer.currentPage(), 1) << int(mode);
    }
}

TEST_F(DocumentViewerTest, rotaryDialRotatesThePages)
{
    class Item : public IRadialServiceItem {
    public:
        QString label() const override { return {}; }
        Angle resolution() const override { return Angle::fromDegrees(5); }
        ObservableReadOnly<IRadialServiceItem, bool>& isSelected() override { return face; }
        Observable<IRadialServiceItem, bool> value{this};
        ObservableReadOnly<IRadialServiceItem, bool> face{value};
    };
    class Service : public IRadialService {
    public:
        ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>>& selectedItem() override
        {
            return face;
        }
        std::shared_ptr<IRadialServiceItem> addItem(int, const QString&) override { return item = makeShared<Item>(); }
        void removeItem(const std::shared_ptr<IRadialServiceItem>&) override { item.reset(); }
        void trySelectItem(const std::shared_ptr<IRadialServiceItem>&) override { }
        std::shared_ptr<Item> item;
        Observable<IRadialService, std::shared_ptr<IRadialServiceItem>> value{this};
        ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>> face{value};
    };
    const auto service = std::make_shared<Service>();
    auto* viewer = &show(openNew(30));
    viewer->setRadialService(service);
    viewer->navigateTo(15, false);
    const Rectangle2D upright = viewer->getPage(15)->screenBounds();
    for (int i = 0; i < 90; ++i)
        service->item->rotated(Angle::fromDegrees(-5)); // each step of 5° rotates the view by one degree
    const Rectangle2D turned = viewer->getPage(15)->screenBounds();
    EXPECT_NEAR(turned.width(), upright.height(), 1e-6);
    EXPECT_TRUE(viewer->visiblePages().contains(15));
    viewer->setDocLayoutMode(DocLayoutMode::Single);
    EXPECT_NEAR(viewer->getPage(15)->screenBounds().width(), upright.height(), 1e-6);
    service->item->actioned({});
    EXPECT_NEAR(viewer->getPage(15)->screenBounds().width(), upright.width(), 1e-6);

    service->item->rotated(Angle::fromDegrees(-5));
    viewer->setDocument(openNew(30));
    EXPECT_NEAR(viewer->getPage(15)->screenBounds().width(), upright.width(), 1e-6);
    delete viewer;
    EXPECT_EQ(service->item, nullptr);
}

// When the user switches tabs, the viewer first gets the document, and its scale shortly afterwards.
TEST_F(DocumentViewerTest, eachTabKeepsItsScaleAndNewOnesAreFitted)
{
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        import Quillmark.Viewer
        DocumentViewer {
            property int tab: 0
            property var documents
            document: documents[tab]
            displayScale: [4, 1, 8][tab]
            width: 400
            height: 300
        })",
        {});
    QVariantList documents;
    for (int i = 0; i < 3; ++i)
        documents.push_back(qml::toVariant(openNew(10)));
    const std::unique_ptr<QObject> item(component.createWithInitialProperties({{"documents", documents}}));
    auto* viewer = qobject_cast<DocumentViewer*>(item.get());
    ASSERT_TRUE(viewer) << component.errorString().toStdString();
    viewer->setParentItem(desk.window.contentItem());
    for (const auto& [tab, scale] : {std::pair(0, 4.0), {1, 400 / 101.0}, {2, 8.0}}) {
        viewer->setProperty("tab", tab);
        ASSERT_TRUE(waitUntil([&] { return !viewer->pages().empty(); }));
        EXPECT_NEAR(viewer->displayScale(), scale, 1e-4) << tab;
    }
}

TEST_F(DocumentViewerTest, propertiesCanBeBoundInQml)
{
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        import Quillmark.Viewer
        Item {
            property DocumentViewer other: DocumentViewer {}
            property int mode: 5
            property DocumentViewer viewer: DocumentViewer {
                docLayoutMode: mode
                fitMode: other.fitMode
                scaleRange: other.scaleRange
                scrollOffset: other.scrollOffset
                triggerPageNavigation: other.triggerPageNavigation
                tool: other.tool
                document: null
            }
        })",
        {});
    const std::unique_ptr<QObject> item(component.create());
    ASSERT_TRUE(item) << component.errorString().toStdString();
    auto* other = item->property("other").value<DocumentViewer*>();
    auto* viewer = item->property("viewer").value<DocumentViewer*>();
    EXPECT_EQ(viewer->docLayoutMode(), DocLayoutMode::Cover);
    const auto doc = openNew(1);
    EXPECT_TRUE(viewer->setProperty("document", qml::toVariant(doc)));
    EXPECT_EQ(viewer->document(), doc);
    QStringList calls;
    other->setFitMode(PageFitMode::FitAll);
    other->setScaleRange({0.25, 25});
    other->setScrollOffset({3, 4});
    other->setTriggerPageNavigation({7, PageFitMode::FitPage, {}, {}});
    other->setTool(std::make_shared<Handler>(calls));
    EXPECT_EQ(viewer->fitMode(), PageFitMode::FitAll);
    EXPECT_EQ(viewer->scaleRange(), Range<double>(0.25, 25));
    EXPECT_EQ(viewer->scrollOffset(), Point2D(3, 4));
    EXPECT_EQ(viewer->triggerPageNavigation().pageNumber, 7);
    EXPECT_EQ(viewer->tool(), other->tool());
}
