#include <document/DataShapes.h>
#include <document/SearchQueries.h>
#include <drawing/Conversions.h>
#include <framework/Delay.h>
#include <pdf/PdfRuduRasterizer.h>
#include <QDeadlineTimer>
#include <QPainter>
#include <QQuickPaintedItem>
#include <QQuickWindow>
#include <support/ContextFixture.h>
#include <support/FakePage.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/surface/ViewerScroller.h>

using namespace std::chrono_literals;

namespace {

// Renders pages with the real engine. A test can delay the images with `heldPages`.
class SlowRasterizer : public IPdfRasterizer {
public:
    Task<ImageContent> rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
        bool includeAnnotations, bool highlightForms, std::stop_token token) override
    {
        pieces.push_back(bounds);
        largest = std::max(largest, bounds.area() * scale * scale);
        ++running;
        pages.insert(page->pageNumber());
        scales.insert(scale);
        const ScopedRelease end([this] { --running; });
        if (failure)
            std::rethrow_exception(failure);
        auto content = co_await _engine.rasterize(page, bounds, scale, includeAnnotations, highlightForms, token);
        while (page->pageNumber() <= heldPages && !token.stop_requested())
            co_await delay(1ms);
        throwIfCancellationRequested(token);
        co_return content;
    }

    quint32 heldPages = 0; // images of pages up to this number are delayed
    std::exception_ptr failure;
    std::vector<Rectangle2D> pieces; // requested regions
    double largest = 0; // number of pixels of the largest image
    int running = 0;
    std::set<quint32> pages; // requested pages
    std::set<double> scales;

private:
    PdfRuduRasterizer _engine{4};
};

class DocumentViewerPageTest : public ContextTest {
protected:
    ~DocumentViewerPageTest() override { viewer.setDocument(nullptr); }

    Doc openPages(const std::vector<QByteArray>& contents, int rotation = 0, const Rectangle2D& box = {0, 0, 600, 800})
    {
        const auto engine = rudu::PDFDoc::create();
        for (const auto& content : contents) {
            rudu::Page page = engine->createPage(box);
            page.obj().put("Contents", engine->createStream(content));
            page.obj().put("Rotate", rotation);
            engine->appendPage(page);
        }
        replaceFile(path("a.pdf"), engine->saveToBuffer());
        return open(fileRecord("a.pdf"), {.isTemporary = false, .isModified = false, .sourceKey = "key"});
    }

    void prepare(const Doc& doc)
    {
        window.resize(900, 1100);
        window.show();
        viewer.setSize(window.size());
        viewer.setRasterizer(rasterizer);
        viewer.setDocument(doc);
    }
    // Shows the first page, and waits until its visible part is drawn.
    DocumentViewerPage& show(const Doc& doc, double scale = 1)
    {
        prepare(doc);
        zoom(scale);
        auto& page = *viewer.pages().front();
        await(page.render(viewer.layout()->viewport(), true));
        waitUntil([&] { return page.container()->parentItem()->opacity() == 1; });
        return page;
    }
    void zoom(double scale)
    {
        viewer.setDisplayScale(scale);
        viewer.layout()->stop();
    }

    // Waits until there are no more drawing requests.
    void settle()
    {
        for (std::size_t before = 0; before != rasterizer->pieces.size() || rasterizer->running > 0;) {
            before = rasterizer->pieces.size();
            await(delay(300ms));
        }
    }

    // Calls the function repeatedly until the page was rendered with the latest changes, or a check in it has failed.
    template <class F> void keepLooking(F look)
    {
        const QDeadlineTimer rest(1500);
        waitUntil([&] {
            look();
            return testing::Test::HasFailure() || (rest.hasExpired() && rasterizer->running == 0);
        });
    }

    QImage screen() { return window.grabWindow().convertToFormat(QImage::Format_RGB32); }
    QRgb colorAt(const Point2D& place, int page = 1)
    {
        const Point2D point = viewer.transformPagePointToDocViewPoint(place, page);
        return screen().pixel(toQt(point * window.effectiveDevicePixelRatio()).toPoint());
    }
    // Calls the function with each pixel of the window that shows the first page, and its position on the page.
    // Excludes the scroll bars at the edges.
    template <class F> void forEachPixel(const QImage& seen, F call)
    {
        const double pixel = 1 / window.effectiveDevicePixelRatio();
        const auto placeOf = [&](double x, double y) {
            return viewer.transformDocViewPointToPagePoint(Point2D(x, y) * pixel, 1);
        };
        const Point2D corner = placeOf(0.5, 0.5);
        const Point2D toRight = placeOf(1.5, 0.5) - corner;
        const Point2D down = placeOf(0.5, 1.5) - corner;
        const Rectangle2D page = viewer.pages().front()->cropBounds().pad(-2);
        for (int y = 0; y < seen.height() - 10 / pixel; ++y)
            for (int x = 0; x < seen.width() - 10 / pixel; ++x)
                if (const Point2D place = corner + toRight * x + down * y; page.contains(place))
                    call(seen.pixel(x, y), place);
    }

    // Draws a red rectangle on the page, as a tool does. `record` creates the matching annotation.
    static std::shared_ptr<DocumentViewerBitmapLayer> paint(
        DocumentViewerPage& page, const Rectangle2D& place, float opacity = 1)
    {
        auto layer = page.activateSurface(opacity);
        layer->paint(place, [&](QPainter& painter) { painter.fillRect(toQt(place), Qt::red); });
        return layer;
    }
    static std::shared_ptr<DataMarkupBase> record(
        DocumentViewerPage& page, const Rectangle2D& place, ColorComponents color = 0xFFFF0000)
    {
        auto record = std::make_shared<DataRectangle>();
        record->setPage(page.page());
        record->setBounds(place);
        record->setFillColor(color);
        record->setAppearance(DataAppearance::from(*record));
        return record;
    }

    QQuickWindow window;
    DocumentViewer viewer{window.contentItem()};
    std::shared_ptr<SlowRasterizer> rasterizer = std::make_shared<SlowRasterizer>();
};

// Translucent item that darkens the pages below it.
class Shade : public QQuickPaintedItem {
public:
    using QQuickPaintedItem::QQuickPaintedItem;
    void paint(QPainter* painter) override { painter->fillRect(boundingRect(), QColor(0, 0, 0, 60)); }
};

int difference(QRgb a, QRgb b)
{
    return std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)), std::abs(qBlue(a) - qBlue(b))});
}

constexpr QRgb white = 0xFFFFFFFF;
constexpr QRgb black = 0xFF000000;
constexpr QRgb red = 0xFFFF0000;

} // namespace

TEST_F(DocumentViewerPageTest, pixelsAreTheSameAsInASingleRenderedImage)
{
    QByteArray lines = "0.3 w ";
    for (int i = 0; i < 600; i += 7)
        lines += QByteArray::number(i) + " 0 m " + QByteArray::number(600 - i) + " 800 l S ";
    for (const auto& [rotation, scale] : {std::pair(0, 1.0), {90, 1.37}, {180, 2.731}, {270, 0.613}}) {
        auto& page = show(openPages({lines, lines}, rotation), scale);
        // Draws the visible region as a single image.
        const Rectangle2D region(viewer.transformDocViewPointToPagePoint({0, 0}, 1),
            viewer.transformDocViewPointToPagePoint({viewer.width(), viewer.height()}, 1));
        const auto whole = await(rasterizer->rasterize(page.page(), region, scale, true, false, {}));
        int different = 0;
        forEachPixel(screen(), [&](QRgb color, const Point2D& place) {
            const Point2D pixel = (place - region.bottomLeft()) * scale;
            const auto* row = whole.data.constData() + qsizetype(pixel.y) * whole.stride;
            // The tolerance is for the edges of tiles, where lines may be rounded differently.
            different += difference(color, reinterpret_cast<const QRgb*>(row)[int(pixel.x)]) > 40;
        });
        EXPECT_EQ(different, 0) << rotation << " " << scale;
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerPageTest, noGapsAppearBetweenTilesWhileZooming)
{
    for (const int rotation : {0, 90}) {
        show(openPages({"0 0 600 800 re f"}, rotation));
        for (const double scale : {0.3, 0.77, 1.013, 1.9, 3.3}) {
            zoom(scale);
            int light = 0;
            forEachPixel(screen(), [&](QRgb color, const Point2D&) { light += color != black; });
            EXPECT_EQ(light, 0) << rotation << " " << scale;
        }
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerPageTest, inkDoesNotChangeThePixelsAroundIt)
{
    QByteArray lines = "0.5 w ";
    for (int i = 0; i < 800; i += 2)
        lines += "0 " + QByteArray::number(i) + " m 600 " + QByteArray::number(i + 1) + " l S ";
    const Rectangle2D place(100, 400, 120, 420);
    Shade shade(window.contentItem());
    shade.setSize({900, 1100});
    for (const double scale : {0.77, 1.0137, 1.274, 1.9}) {
        const auto doc = openPages({lines});
        auto& page = show(doc, scale);
        settle(); // waits until the low-resolution image below the tiles is drawn
        const QImage before = screen();
        const auto expectNoChange = [&](const char* when) {
            const QImage now = screen();
            const double pixel = 1 / window.effectiveDevicePixelRatio();
            int changed = 0;
            for (int y = 0; y < now.height(); ++y)
                for (int x = 0; x < now.width(); ++x)
                    changed += now.pixel(x, y) != before.pixel(x, y)
                        && !place.pad(2).contains(viewer.transformDocViewPointToPagePoint(Point2D(x, y) * pixel, 1));
            EXPECT_EQ(changed, 0) << scale << " " << when;
        };
        const auto ink = paint(page, place);
        expectNoChange("while it is drawn");
        ink->commit();
        expectNoChange("when the pen is lifted");
        ink->clear();
        expectNoChange("when it is removed");
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerPageTest, inkIsNotDarkerWhereItCrossesItself)
{
    auto& page = show(openPages({""}));
    const auto ink = paint(page, {100, 400, 300, 420}, 0.5F);
    ink->paint({190, 300, 210, 500}, [](QPainter& painter) { painter.fillRect(190, 300, 20, 200, Qt::red); });
    EXPECT_LE(difference(colorAt({120, 410}), 0xFFFF7F7F), 1);
    EXPECT_EQ(colorAt({120, 410}), colorAt({200, 410}));
    EXPECT_EQ(colorAt({120, 450}), white);
    ink->clear();
    EXPECT_EQ(colorAt({120, 410}), white);
}

TEST_F(DocumentViewerPageTest, highlighterDoesNotCoverText)
{
    auto& page = show(openPages({"100 400 50 50 re f"}));
    const auto marker = page.activateSurface(1, true);
    marker->paint({100, 400, 200, 450}, [](QPainter& painter) { painter.fillRect(100, 400, 100, 50, Qt::yellow); });
    EXPECT_EQ(colorAt({125, 425}), black);
    EXPECT_EQ(colorAt({175, 425}), 0xFFFFFF00);
    viewer.setIsNightMode(true);
    EXPECT_EQ(colorAt({125, 425}), white);
    EXPECT_EQ(colorAt({175, 425}), 0xFF0000FF);
    EXPECT_EQ(colorAt({300, 425}), black);
    marker->clear();
}

TEST_F(DocumentViewerPageTest, strokeStaysVisibleWhileOutdatedTilesArrive)
{
    const Rectangle2D place(100, 400, 200, 450);
    const auto doc = openPages({""});
    auto& page = show(doc);
    rasterizer->heldPages = 1;
    page.setHighlightForms(true); // makes the viewer draw the page again
    ASSERT_TRUE(waitUntil([&] { return rasterizer->running > 0; }));

    const auto stroke = record(page, place, 0x80FF0000);
    paint(page, place, 0.5F)->commit(stroke->id());
    await(doc->addAnnotation(stroke));
    rasterizer->heldPages = 0;
    const QRgb color = colorAt(place.center());
    EXPECT_LE(difference(color, 0xFFFF7F7F), 1);
    // While new images arrive, the stroke must neither disappear nor be drawn twice.
    keepLooking([&] { EXPECT_LE(difference(colorAt(place.center()), color), 2); });
}

TEST_F(DocumentViewerPageTest, strokeAfterAnUndoStaysVisible)
{
    const Rectangle2D first(100, 400, 200, 450);
    const Rectangle2D second(150, 420, 300, 430);
    const auto doc = openPages({""});
    auto& page = show(doc);
    const auto draw = [&](const Rectangle2D& place) {
        const auto stroke = record(page, place);
        paint(page, place)->commit(stroke->id());
        return doc->addAnnotation(stroke);
    };
    rasterizer->heldPages = 1; // delays the rendering, as on a complex page
    await(draw(first));
    EXPECT_EQ(colorAt({110, 410}), red);
    await(doc->undo());
    EXPECT_TRUE(waitUntil([&] { return colorAt({110, 410}) == white; }));
    await(draw(second));
    EXPECT_EQ(colorAt({160, 425}), red);
    rasterizer->heldPages = 0;
    keepLooking([&] { EXPECT_EQ(colorAt({160, 425}), red); });
    EXPECT_EQ(colorAt({110, 410}), white);
}

TEST_F(DocumentViewerPageTest, strokeOutsideOfTheViewIsNotDrawnTwiceLater)
{
    const Rectangle2D place(100, 10, 200, 40);
    const auto doc = openPages({""});
    prepare(doc);
    viewer.layout()->goTo(1, 3, {0, 800}, false);
    auto& page = *viewer.pages().front(); // not drawn yet
    const auto stroke = record(page, place, 0x80FF0000);
    paint(page, place, 0.5F)->commit(stroke->id());
    await(doc->addAnnotation(stroke));
    zoom(1);
    await(page.render(viewer.layout()->viewport(), true));
    ASSERT_TRUE(waitUntil([&] { return page.container()->parentItem()->opacity() == 1; }));
    EXPECT_LE(difference(colorAt(place.center()), 0xFFFF7F7F), 1);
}

TEST_F(DocumentViewerPageTest, inkLayerIsDestroyedOnceThePageIsDrawnWithTheStroke)
{
    const auto doc = openPages({""});
    auto& page = show(doc);
    settle();
    const auto stroke = record(page, {100, 300, 200, 400});
    // The layer is larger than the annotation, and touches all tiles, as if the pen had moved farther than the smoothed
    // stroke.
    const std::weak_ptr preview = paint(page, {100, 100, 200, 700});
    preview.lock()->commit(stroke->id());
    await(doc->addAnnotation(stroke));
    EXPECT_FALSE(preview.expired());
    EXPECT_TRUE(waitUntil([&] { return preview.expired(); }));
}

TEST_F(DocumentViewerPageTest, inkIsSharpBeforeThePageIsRendered)
{
    auto& page = show(openPages({"0 0 300 800 re f"}));
    zoom(3);
    const auto ink = paint(page, {290, 400, 310, 401});
    EXPECT_EQ(colorAt({305.5, 400.5}), red);
    EXPECT_EQ(colorAt({305.5, 401.17}), white); // adjacent pixel outside of the ink
    EXPECT_EQ(colorAt({280.5, 400.5}), black); // existing page content
    ink->clear();
}

TEST_F(DocumentViewerPageTest, changesRedrawOnlyTheTilesBelowAndAtMostTwice)
{
    const auto doc = openPages({""});
    auto& page = show(doc, 2);
    settle();
    rasterizer->pieces.clear();
    rasterizer->heldPages = 1;
    Rectangle2D changed;
    for (double x = 100; x < 160; x += 10) {
        const Rectangle2D place(x, 700, x + 5, 720);
        await(doc->addAnnotation(record(page, place)));
        changed = changed.unite(place);
    }
    rasterizer->heldPages = 0;
    settle();
    EXPECT_FALSE(rasterizer->pieces.empty());
    for (const Rectangle2D& piece : rasterizer->pieces) {
        EXPECT_TRUE(piece.intersectsWith(changed)) << piece.toString().toStdString();
        EXPECT_LE(std::ranges::count(rasterizer->pieces, piece), 2) << piece.toString().toStdString();
    }
}

TEST_F(DocumentViewerPageTest, scrollingAwayCancelsTheRenderingOfAPage)
{
    rasterizer->heldPages = 1; // drawing the first page never ends
    prepare(openPages(std::vector<QByteArray>(40, "0 0 600 800 re f")));
    ASSERT_TRUE(waitUntil([&] { return rasterizer->running > 0; }));
    viewer.navigateTo(30, false);
    EXPECT_TRUE(waitUntil([&] { return colorAt({300, 700}, 30) == black; }));
    EXPECT_TRUE(waitUntil([&] { return rasterizer->running == 0; }));
}

TEST_F(DocumentViewerPageTest, zoomingCancelsTheRenderingAtTheOldScale)
{
    auto& page = show(openPages({"0 0 600 800 re f"}));
    settle();
    rasterizer->heldPages = 1;
    zoom(2);
    page.render(viewer.layout()->viewport(), true).forget();
    ASSERT_TRUE(waitUntil([&] { return rasterizer->running > 0; }));
    rasterizer->scales.clear();
    viewer.layout()->setScale(3);
    rasterizer->heldPages = 0;
    EXPECT_TRUE(waitUntil([&] { return rasterizer->scales.contains(3); }));
    EXPECT_FALSE(rasterizer->scales.contains(2));
}

TEST_F(DocumentViewerPageTest, slowPageDoesNotDelayAnotherVisiblePage)
{
    rasterizer->heldPages = 1;
    prepare(openPages({"", "0 0 600 800 re f"}));
    zoom(0.5);
    EXPECT_TRUE(waitUntil([&] { return colorAt({300, 400}, 2) == black; }));
}

TEST_F(DocumentViewerPageTest, slowPageDoesNotPreventRenderingAhead)
{
    rasterizer->heldPages = 1;
    prepare(openPages(std::vector<QByteArray>(40, "0 0 600 800 re f")));
    viewer.layout()->goTo(1, 0.5, {0, 800}, false);
    ASSERT_TRUE(waitUntil([&] { return colorAt({300, 400}, 2) == black; }));
    viewer.layout()->goTo(8, 0.5, {0, 800}, false);
    EXPECT_TRUE(waitUntil([&] { return rasterizer->pages.contains(12); }));
}

TEST_F(DocumentViewerPageTest, visibleSlowPageIsRenderedBeforePagesAhead)
{
    rasterizer->heldPages = 1;
    prepare(openPages(std::vector<QByteArray>(40, "0 0 600 800 re f")));
    const auto goTo = [&](int page) { viewer.layout()->goTo(page, 0.5, {0, 800}, false); };
    goTo(1);
    // The slow rendering of page 1 is interrupted, so that page 2 appears.
    ASSERT_TRUE(waitUntil([&] { return colorAt({300, 400}, 2) == black; }));

    rasterizer->heldPages = 7;
    goTo(12);
    // Page 7 is rendered in advance. Its delayed image blocks the rendering of other pages.
    ASSERT_TRUE(waitUntil([&] { return rasterizer->pages.contains(7); }));
    rasterizer->heldPages = 0;
    goTo(1);
    EXPECT_TRUE(waitUntil([&] { return colorAt({300, 400}, 1) == black; }));
}

TEST_F(DocumentViewerPageTest, renderingOfARemovedPageIsNotRetried)
{
    rasterizer->failure = std::make_exception_ptr(CanceledError());
    prepare(openPages({""}));
    EXPECT_THROW(await(viewer.pages().front()->render(viewer.layout()->viewport(), true)), CanceledError);
}

TEST_F(DocumentViewerPageTest, hugePagesAreRenderedInSmallTiles)
{
    for (const double side : {2e4, 1e9}) {
        prepare(openPages({"0 0 m 1e4 1e4 l S"}, 0, {0, 0, side, side}));
        for (const double scale : {0.25, 25.0}) {
            viewer.layout()->goTo(1, scale, {side / 2, side / 2}, false);
            auto& page = *viewer.pages().front();
            await(page.render(viewer.layout()->viewport(), true));
            await(page.renderBackground());
            EXPECT_LE(rasterizer->largest, 1.1 * 1024 * 1024) << side << " " << scale;
        }
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerPageTest, pageThatCannotBeRenderedIsShownWhite)
{
    rasterizer->failure = std::make_exception_ptr(InvalidOperationError("It is broken."));
    auto& page = show(openPages({"0 0 600 800 re f"}));
    EXPECT_NO_THROW(await(page.renderBackground()));
    EXPECT_EQ(colorAt({300, 700}), white);
}

TEST_F(DocumentViewerPageTest, drawingRequiresAPageNearTheViewAndDisablesZooming)
{
    auto& page = show(openPages(std::vector<QByteArray>(40, "")));
    EXPECT_THROW(viewer.pages().back()->activateSurface(), InvalidOperationError);
    auto& navigation = viewer.layout()->navigation();
    PinchStep step;
    step.scale = 1.1;
    const auto line = page.activatePath();
    EXPECT_FALSE(navigation.pinched(step));
    line->commit();
    EXPECT_TRUE(navigation.pinched(step));
}

TEST_F(DocumentViewerPageTest, paperLinesDoNotCoverThePage)
{
    show(openPages({"100 400 200 200 re f", ""}));
    const auto colored = [&](const Rectangle2D& place) {
        int count = 0;
        forEachPixel(screen(), [&](QRgb color, const Point2D& point) {
            count += place.contains(point) && color != white && color != black;
        });
        return count;
    };
    viewer.setOverlayMode(PageOverlayMode::GridLightBlueOneCentimeter);
    EXPECT_GT(colored({310, 400, 500, 600}), 0);
    EXPECT_EQ(colored({105, 405, 295, 595}), 0);
    viewer.setOverlayMode(PageOverlayMode::None);
    EXPECT_EQ(colored({310, 400, 500, 600}), 0);
}

// The layer with the paper lines has no annotation ID. Annotations created by other software may have none either, and
// deleting one must not remove this layer.
TEST_F(DocumentViewerPageTest, paperLinesRemainWhenAnAnnotationWithoutAnIdIsDeleted)
{
    const auto engine = rudu::PDFDoc::create();
    rudu::Page source = engine->createPage({0, 0, 600, 800});
    engine->appendPage(source);
    source.appendAnnot(engine->createAnnot(rudu::AnnotType::Square, {500, 700, 510, 710}));
    replaceFile(path("a.pdf"), engine->saveToBuffer());
    const auto doc = open(fileRecord("a.pdf"), {.isTemporary = false, .isModified = false, .sourceKey = "key"});
    auto& page = show(doc);
    viewer.setOverlayMode(PageOverlayMode::GridLightBlueOneCentimeter);
    const QRect below(0, 300, 600, 400); // the annotation is above this area
    const QImage before = screen().copy(below);
    const auto annotations = page.page()->searchAnnotations({});
    ASSERT_EQ(annotations.size(), 1);
    await(doc->deleteElements({annotations.front()}));
    EXPECT_EQ(screen().copy(below), before);
}

TEST_F(DocumentViewerPageTest, paperLinesAreTheSameOnRotatedPages)
{
    viewer.setOverlayMode(PageOverlayMode::Notebook);
    QImage upright;
    for (const int rotation : {0, 90, 180, 270}) {
        show(
            openPages({""}, rotation, rotation % 180 == 0 ? Rectangle2D(0, 0, 800, 600) : Rectangle2D(0, 0, 600, 800)));
        const QImage seen = screen();
        if (rotation == 0)
            upright = seen;
        int different = 0;
        for (int y = 0; y < seen.height(); ++y)
            for (int x = 0; x < seen.width(); ++x)
                different += difference(seen.pixel(x, y), upright.pixel(x, y)) > 12 ? 1 : 0;
        EXPECT_EQ(different, 0) << rotation;
    }
}

TEST_F(DocumentViewerPageTest, placedItemsCoverTheirRegionUpright)
{
    const Rectangle2D region(100, 500, 300, 600);
    for (const int rotation : {0, 90, 180, 270}) {
        auto& page = show(openPages({""}, rotation), 1.5);
        for (const auto& transform : {Matrix2D(), Matrix2D::createScale(2, 1)}) {
            QQuickItem item;
            const Matrix2D placement = page.place(item, region, transform);
            const QRectF seen = item.mapRectToScene({QPointF(), item.size()});
            const Rectangle2D covered = region.transform(transform).bounds();
            const QRectF expected = toQt(Rectangle2D(viewer.transformPagePointToDocViewPoint(covered.bottomLeft(), 1),
                viewer.transformPagePointToDocViewPoint(covered.topRight(), 1)));
            EXPECT_LT(QLineF(seen.topLeft(), expected.topLeft()).length(), 0.01) << rotation;
            EXPECT_LT(QLineF(seen.bottomRight(), expected.bottomRight()).length(), 0.01) << rotation;
            // Also checks that the item is not rotated.
            EXPECT_LT(QLineF(item.mapToScene({0, 0}), seen.topLeft()).length(), 0.01) << rotation;
            EXPECT_NEAR(item.width() / seen.width(), 2 / 1.5, 1e-3) << rotation;

            const auto byItsWidth = Matrix2D::createTranslation({item.width(), 0});
            const Point2D moved = Point2D().transform(page.computePageMatrix(byItsWidth, placement));
            EXPECT_NEAR(moved.length(), seen.width() / 1.5, 0.01) << rotation;
            page.unplace(item);
        }
        viewer.setDocument(nullptr);
    }
}

TEST_F(DocumentViewerPageTest, placedItemsReappearWithTheirPage)
{
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    viewer.setAnimatePageTransitions(false);
    auto& page = show(openPages(std::vector<QByteArray>(10, "")));
    QQuickItem item;
    auto gone = std::make_unique<QQuickItem>();
    page.place(item, {100, 500, 300, 600});
    page.place(*gone, {100, 500, 300, 600});
    const QPointF place = item.mapToItem(page.container(), {0, 0});
    viewer.navigateTo(10, false);
    EXPECT_FALSE(item.window()); // the page is no longer displayed
    gone.reset();
    viewer.navigateTo(1, false);
    EXPECT_EQ(item.window(), &window);
    EXPECT_LT(QLineF(item.mapToItem(page.container(), {0, 0}), place).length(), 0.01);
    page.unplace(item);
    EXPECT_FALSE(item.parentItem());
}

TEST_F(DocumentViewerPageTest, contentOfAPageSurvivesFailuresAndIsCompletedLater)
{
    class FailingPage : public FakePage {
    public:
        std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery&) override
        {
            ++attempts;
            if (fails)
                throw InvalidOperationError("The page cannot be read.");
            return {annotation};
        }
        std::shared_ptr<const IPdfTextElement> extractText() override
        {
            ++textReads;
            return nullptr;
        }
        std::shared_ptr<IPdfAnnotation> annotation;
        std::atomic<bool> fails = true;
        std::atomic<int> attempts = 0;
        std::atomic<int> textReads = 0;
    };
    const auto doc = openPages({""});
    const Rectangle2D place(100, 400, 200, 450);
    const auto source = std::make_shared<FailingPage>();
    source->annotation = await(doc->addAnnotation(record(show(doc), place)));
    const auto content = PageContent::create(source);
    ASSERT_TRUE(waitUntil([&] { return content->isComplete(); }));
    for (const bool fails : {true, false, true}) {
        source->fails = fails;
        const int before = source->attempts;
        source->annotationsChanged(source, ElementChangeArgs(PageElementAction::Update));
        ASSERT_TRUE(waitUntil([&] { return source->attempts > before && content->isComplete(); }));
        EXPECT_EQ(content->findInside(place.pad(5)).size(), source->textReads);
    }
    EXPECT_EQ(source->textReads, 1);
}

TEST(DocumentViewerPage, rotatedRegionIsConvertedToSizeAndTransform)
{
    const Rectangle2D region(100, 200, 140, 300);
    const auto [size, toPage] = DocumentViewerPage::decomposePageRegion(region, Angle::fromDegrees(90));
    EXPECT_NEAR(size.width(), 100, 1e-9);
    EXPECT_NEAR(size.height(), 40, 1e-9);
    EXPECT_TRUE(Point2D(0, 0).transform(toPage).equalTo({100, 200}, 1e-9)); // the text runs from bottom to top
    EXPECT_TRUE(Point2D(100, 0).transform(toPage).equalTo({100, 300}, 1e-9));
}
