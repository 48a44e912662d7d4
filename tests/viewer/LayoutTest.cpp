#include "Sheets.h"

#include <gtest/gtest.h>
#include <QTest>
#include <support/Await.h>
#include <viewer/layouts/DocumentViewerGridLayout.h>
#include <viewer/layouts/DocumentViewerPageDummy.h>
#include <viewer/layouts/DocumentViewerSingleLayout.h>

namespace {

// Page that records the drawing requests of its layout.
class RecordingPage : public IDocumentViewerPage {
public:
    RecordingPage(int number, const PaperSize& size)
        : _page(std::make_shared<Sheet>(number, size)), _placement(*_page, {}, {})
    {
    }

    int pageNumber() const override { return static_cast<int>(_page->pageNumber()); }
    const std::shared_ptr<IPdfPage>& page() const override { return _page; }
    Rectangle2D cropBounds() const override { return _page->cropBounds(); }
    const Matrix2D& screenMatrix() const override { return _placement.screenMatrix; }
    const Matrix2D& layoutMatrix() const override { return _placement.layoutMatrix; }
    const Rectangle2D& screenBounds() const override { return _placement.screenBounds; }
    Polygon2D pagePolygon() const override { return cropBounds().transform(layoutMatrix()); }
    PageRenderMode state() const override { return _state; }
    Rectangle2D visiblePage() const override { return _visible; }
    QQuickItem* container() const override { return nullptr; }

    void updatePosition(double x, double y, Angle rotation) override { _placement = {*_page, {x, y}, rotation}; }
    void moveTo(const Point2D& corner) override { _placement.moveTo(corner); }
    void updateContainer(ViewerCanvas&) override { }
    void updateView(
        const Rectangle2D& viewport, const Rectangle2D& field, const Rectangle2D& virtualRange, double scale) override
    {
        const Rectangle2D scaled = screenBounds().scale(scale);
        _visible = viewport.intersect(scaled).scale(1 / scale);
        _state = _visible.hasDimensions()                    ? PageRenderMode::Visible
            : field.intersect(scaled).hasDimensions()        ? PageRenderMode::InRange
            : virtualRange.intersect(scaled).hasDimensions() ? PageRenderMode::Virtualized
                                                             : PageRenderMode::OutOfRange;
    }
    Task<> render(Rectangle2D region, bool isVisible) override
    {
        (isVisible ? sharp : ahead).push_back(region);
        return drawing;
    }
    Task<> renderBackground() override
    {
        ++backgrounds;
        return completedTask();
    }
    void disposeObsoleteSegments(double) override { }
    void disposeBitmaps(bool) override { }

    Task<> drawing = completedTask();
    std::vector<Rectangle2D> sharp;
    std::vector<Rectangle2D> ahead;
    int backgrounds = 0;

private:
    std::shared_ptr<IPdfPage> _page;
    PagePlacement _placement;
    PageRenderMode _state = PageRenderMode::OutOfRange;
    Rectangle2D _visible;
};

using Recorded = std::vector<std::shared_ptr<RecordingPage>>;

Recorded createPages(const std::vector<PaperSize>& sizes)
{
    Recorded pages;
    for (const auto& size : sizes)
        pages.push_back(std::make_shared<RecordingPage>(static_cast<int>(pages.size()) + 1, size));
    return pages;
}

void arrange(IDocumentViewerLayout& layout, const Recorded& pages, PageFitMode mode = PageFitMode::FitWidth)
{
    layout.apply({pages.begin(), pages.end()}, mode);
}

} // namespace

TEST(Layout, layoutsPositionThePages)
{
    const auto stack = [](bool isHorizontal) {
        return std::make_unique<DocumentViewerStackLayout>(5, false, isHorizontal, false);
    };
    const auto grid = [](bool isHorizontal, int skipCount) {
        return std::make_unique<DocumentViewerGridLayout>(2, 5, isHorizontal, skipCount, false);
    };
    struct Case {
        const char* name;
        std::unique_ptr<DocumentViewerScrollBase> layout;
        std::vector<PaperSize> sizes;
        std::vector<Point2D> corners;
        Dimensions canvas;
    } cases[] = {
        {"narrow pages of a stack are centred", stack(false), {{600, 800}, {800, 500}}, {{100, 0}, {0, 805}},
            {800, 1305}},
        {"a row", stack(true), {{600, 800}, {400, 600}}, {{0, 0}, {605, 100}}, {1005, 800}},
        {"a pair stands side by side, the rest below", grid(false, 0), {{600, 800}, {400, 800}, {300, 300}},
            {{0, 0}, {605, 0}, {300, 805}}, {1005, 1105}},
        {"a cover stands alone on the right", grid(false, 1), {{600, 800}, {600, 800}, {600, 800}},
            {{605, 0}, {0, 805}, {605, 805}}, {1205, 1605}},
        {"columns fill first in a horizontal grid", grid(true, 0), {{600, 800}, {600, 800}, {600, 800}},
            {{0, 0}, {0, 805}, {605, 0}}, {1205, 1605}},
        {"an empty grid has its gap", grid(false, 0), {}, {}, {5, 0}},
    };
    for (const auto& [name, layout, sizes, corners, canvas] : cases) {
        const auto pages = createPages(sizes);
        arrange(*layout, pages);
        EXPECT_EQ(layout->scroller().canvasSize(), canvas) << name;
        for (std::size_t i = 0; i < corners.size(); ++i)
            EXPECT_EQ(pages[i]->screenBounds().bottomLeft(), corners[i]) << name << ", page " << i + 1;
    }
}

TEST(Layout, aPageIsFittedTogetherWithItsRow)
{
    const auto stack = [] { return std::make_unique<DocumentViewerStackLayout>(5, false, false, false); };
    const auto grid = [](int skipCount) {
        return std::make_unique<DocumentViewerGridLayout>(2, 5, false, skipCount, false);
    };
    struct Case {
        std::unique_ptr<DocumentViewerScrollBase> layout;
        QSize view;
        int page;
        PageFitMode mode;
        double scale;
        double offsetY;
    } cases[] = {
        {stack(), {600, 600}, 2, PageFitMode::FitHeight, 0.75, 603.75},
        {stack(), {300, 800}, 1, PageFitMode::FitWidth, 0.5, 0},
        {stack(), {300, 200}, 1, PageFitMode::FitPage, 0.25, 0},
        {stack(), {300, 80}, 1, PageFitMode::FitPage, 0.1, 0}, // limited to the minimum scale
        {stack(), {137, 500}, 1, PageFitMode::FitWidth, 0.22833, 0}, // the scale is rounded down
        {stack(), {300, 1000}, 2, PageFitMode::FitPage, 0.5, 402.5}, // the first half pixel of the page is cut off
        {stack(), {300, 1000}, 6, PageFitMode::FitPage, 0.5, 1412.5}, // the previous page is visible as well
        {grid(0), {602, 500}, 3, PageFitMode::FitWidth, 0.49958, 402.1619},
        {grid(1), {600, 400}, 1, PageFitMode::FitPage, 0.49792, 0}, // same scale as the next row of pages
        {grid(1), {602, 500}, 6, PageFitMode::FitWidth, 0.49958, 1106.15}, // same scale as the previous row of pages
    };
    for (const auto& [layout, view, page, mode, scale, offsetY] : cases) {
        const auto pages = createPages(std::vector<PaperSize>(6, {600, 800}));
        arrange(*layout, pages);
        layout->goTo(page, mode, false);
        const LayoutWindow window(*layout, view);
        EXPECT_NEAR(layout->scale(), scale, 1e-9);
        EXPECT_NEAR(layout->viewport().minY(), offsetY, 0.5); // rounded to whole pixels
        EXPECT_EQ(layout->currentPage(), page);
    }

    DocumentViewerStackLayout layout(5, false, false, false);
    const auto pages = createPages(std::vector<PaperSize>(6, {600, 800}));
    layout.setScaleRange({0.1, 0.5}); // the maximum scale is too small to fill the width
    arrange(layout, pages);
    const LayoutWindow window(layout);
    layout.goTo(3, PageFitMode::FitWidth, false);
    EXPECT_EQ(layout.viewport().minY(), 805);
}

TEST(Layout, aCoverIsFittedTogetherWithTheOnlyPageThatFollows)
{
    DocumentViewerGridLayout layout(2, 5, false, 1, false);
    const auto pages = createPages({{600, 800}, {300, 800}});
    arrange(layout, pages);
    const LayoutWindow window(layout, {905, 400});
    for (const int page : {1, 2}) {
        layout.goTo(page, PageFitMode::FitWidth, false);
        EXPECT_EQ(layout.scale(), 1) << page;
        EXPECT_EQ(layout.viewport().minX(), 0) << page;
    }
}

TEST(Layout, rowOfNarrowPagesIsCompletelyVisible)
{
    DocumentViewerGridLayout layout(2, 5, false, 0, false);
    const auto pages = createPages({{600, 800}, {600, 800}, {300, 800}, {300, 800}});
    arrange(layout, pages);
    const LayoutWindow window(layout, {600, 500});
    for (const auto mode : {PageFitMode::FitWidth, PageFitMode::FitPage}) {
        layout.goTo(3, mode, false);
        const double left = pages[2]->visiblePage().width();
        const double right = pages[3]->visiblePage().width();
        EXPECT_NEAR(left, 300, 2) << int(mode);
        EXPECT_NEAR(right, 300, 2) << int(mode);
    }
}

TEST(Layout, pagesAreGroupedIntoScreens)
{
    struct Case {
        int pagesPerScreen;
        int skipCount;
        int pageCount;
        std::vector<std::vector<int>> screens;
    } const cases[] = {
        {2, 1, 4, {{1}, {2, 3}, {4}}},
        {2, 0, 5, {{1, 2}, {3, 4}, {5}}},
        {1, 0, 3, {{1}, {2}, {3}}},
    };
    for (const auto& [pagesPerScreen, skipCount, pageCount, screens] : cases) {
        DocumentViewerSingleLayout layout(pagesPerScreen, 5, true, skipCount);
        const auto pages = createPages(std::vector<PaperSize>(pageCount, {600, 800}));
        arrange(layout, pages, PageFitMode::FitPage);
        const LayoutWindow window(layout, {1205, 800});
        for (const auto& screen : screens)
            for (const int page : screen) {
                layout.goTo(page, PageFitMode::FitPage, false);
                EXPECT_TRUE(layout.visiblePages().setEquals(screen)) << "page " << page;
                // The space next to a single page stays empty.
                const double place = (page - 1 + skipCount) % pagesPerScreen == 0 ? 0 : 605;
                EXPECT_NEAR(pages[page - 1]->screenBounds().minX(), place, 0.01) << "page " << page;
                EXPECT_NEAR(layout.scale(), 1, 0.01);
            }
    }
}

TEST(Layout, visiblePagesAreRenderedFirstAndAfterZoomingWithADelay)
{
    DocumentViewerStackLayout layout(5, false, false, false);
    const auto pages = createPages(std::vector<PaperSize>(5000, {600, 800}));
    arrange(layout, pages);
    layout.goTo(2500, PageFitMode::FitWidth, false);
    const LayoutWindow window(layout);
    auto& shown = *pages[2499];
    auto& neighbour = *pages[2500];
    const auto& distant = *pages[2515];
    const TaskSource<> drawnShown;
    const TaskSource<> drawnNeighbour;
    shown.drawing = drawnShown.task();
    neighbour.drawing = drawnNeighbour.task();
    // Visible regions are drawn first, then their surroundings, and finally the low-resolution images of distant pages.
    ASSERT_TRUE(waitUntil([&] { return !shown.sharp.empty(); }));
    QTest::qWait(20);
    EXPECT_TRUE(neighbour.ahead.empty());
    drawnShown.complete();
    ASSERT_TRUE(waitUntil([&] { return !neighbour.ahead.empty(); }));
    QTest::qWait(20);
    EXPECT_EQ(distant.backgrounds, 0);
    drawnNeighbour.complete();
    ASSERT_TRUE(waitUntil([&] { return distant.backgrounds > 0; }));
    EXPECT_TRUE(distant.ahead.empty());
    EXPECT_EQ(pages[100]->backgrounds, 0);

    const auto drawingAfter = [&](auto change) {
        const auto before = shown.sharp.size();
        QElapsedTimer timer;
        timer.start();
        change();
        EXPECT_TRUE(waitUntil([&] { return shown.sharp.size() > before; }));
        return timer.elapsed();
    };
    const Point2D place = layout.viewport().bottomLeft();
    qint64 soonest = 500;
    // Repeats the attempt, because a busy computer may delay it.
    for (int i = 1; i <= 5 && soonest >= 500; ++i)
        soonest = drawingAfter([&] { layout.goTo(place + Point2D(0, 10 * i), false); });
    EXPECT_LT(soonest, 500);
    const auto pinch = [&] {
        layout.navigation().pinched({{300, 400}, {300, 400}, 3});
        EXPECT_NEAR(layout.scale(), 3, 1e-9); // the displayed scale must change immediately
    };
    EXPECT_GE(drawingAfter(pinch), 500);
    EXPECT_EQ(shown.sharp.back().width(), 600); // the visible part at the new scale
}

TEST(Layout, updateDuringAJumpKeepsTheDestination)
{
    DocumentViewerStackLayout layout(5, false, false, false);
    arrange(layout, createPages(std::vector<PaperSize>(40, {600, 800})));
    const LayoutWindow window(layout);
    layout.goTo({0, 8050}, true);
    layout.update(); // simulates a switch to dark mode
    layout.stop();
    EXPECT_EQ(layout.viewport().minY(), 8050);
    EXPECT_EQ(layout.currentPage(), 11);
}

TEST(Layout, pointsAreConvertedBetweenViewAndPageAtAnyScale)
{
    DocumentViewerStackLayout layout(5, false, false, false);
    const auto pages = createPages(std::vector<PaperSize>(5000, {600, 800}));
    arrange(layout, pages);
    const LayoutWindow window(layout);
    for (const double scale : {0.5, 1.0, 9.5}) { // at the first scale, the page is narrower than the window
        layout.goTo(4999, scale, {0, 800}, false);
        const Point2D corner = layout.transformPagePointToDocViewPoint({0, 800}, 4999);
        EXPECT_NEAR(corner.x, scale < 1 ? 150 : 0, 0.01);
        EXPECT_NEAR(corner.y, 0, 1);
        const Point2D point(12, 34);
        const Point2D onPage = layout.transformDocViewPointToPagePoint(corner + point, 4999);
        EXPECT_NEAR(onPage.x, 12 / scale, 1e-6);
        EXPECT_NEAR(onPage.y, 800 - 34 / scale, 1e-6);
        EXPECT_EQ(layout.getPageFromDocViewPoint(corner + point), pages[4998]);
    }
}

TEST(Layout, zoomingToTheSameRegionAgainReturnsToThePage)
{
    DocumentViewerStackLayout layout(5, false, false, false);
    const auto pages = createPages(std::vector<PaperSize>(3, {600, 800}));
    arrange(layout, pages);
    const Rectangle2D region(100, 100, 298, 198);
    EXPECT_THROW(layout.goTo(2, region, 100, true), InvalidOperationError); // the view is not loaded yet
    const LayoutWindow window(layout);
    layout.goTo(2, region, 100, true);
    // The region with a margin of 1 point on each side fills the 400 units that the padding leaves.
    EXPECT_NEAR(layout.scale(), 2, 0.001);
    EXPECT_TRUE(waitUntil([&] { return !layout.scroller().isJumping(); }));
    const Point2D center = layout.transformPagePointToDocViewPoint(region.center(), 2);
    EXPECT_NEAR(center.x, 300, 1);
    EXPECT_NEAR(center.y, 400, 1);
    layout.goTo(2, region, 100, true);
    EXPECT_EQ(layout.scale(), 1);
}

TEST(Layout, invalidNumbersOfColumnsAreRejected)
{
    EXPECT_THROW(DocumentViewerGridLayout(1, 5, false, 0, false), ArgumentError);
    EXPECT_THROW(DocumentViewerGridLayout(2, 5, false, 2, false), ArgumentError);
    EXPECT_THROW(DocumentViewerSingleLayout(0, 5, true, 0), ArgumentError);
    EXPECT_THROW(DocumentViewerSingleLayout(1, 5, true, 1), ArgumentError);
}
