#include "ToolFixture.h"

#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/PenToolPressure.h>

#include <QBuffer>

namespace {

using Kinds = std::vector<PdfAnnotationType>;
constexpr auto ink = PdfAnnotationType::Path;
constexpr auto rectangle = PdfAnnotationType::Rectangle;

class EraserTest : public ToolTest {
protected:
    void takePen(float thickness)
    {
        const auto pen = Tool::createNew(ToolType::Pen1, 1, thickness, ColorPalette::red);
        viewer.setTool(std::make_shared<PenToolPressure>(context, pen));
    }
    void takeEraser(float thickness)
    {
        viewer.setTool(std::make_shared<EraserTool>(
            context, Tool::createNew(ToolType::Eraser, 1, thickness, ColorPalette::black)));
    }
    void write(const std::vector<Reading>& stroke)
    {
        draw(stroke);
        settle();
    }
    // Converts a rectangle from window to page coordinates.
    static Rectangle2D place(double x, double y, double width, double height)
    {
        return Rectangle2D::from(x, 300 - y - height, width, height);
    }
    void addRectangle(const Rectangle2D& bounds, ColorComponents fill = ColorPalette::transparent)
    {
        await(doc->addAnnotation(DataRectangle::createNew(page().page(), bounds, 2, ColorPalette::blue, fill)));
    }
    Kinds kinds() const
    {
        Kinds kinds;
        for (const auto& annotation : annotations())
            kinds.push_back(annotation->type());
        return kinds;
    }
};

} // namespace

TEST_F(EraserTest, theEraserEndOfAPenDeletesOnlyInkByDefault)
{
    takePen(10);
    write({{50, 50}, {50, 100}});
    addRectangle(place(80, 50, 50, 50));
    write({{150, 50}, {150, 100}});
    desk.isPenTurned = true;
    for (const bool isEverything : {false, true}) {
        context.settings().eraserErasesAllAnnotations.set(isEverything);
        draw({{20, 75}, {90, 75}, {60, 75}, {200, 75}});
        EXPECT_TRUE(waitUntil([&] { return kinds() == (isEverything ? Kinds() : Kinds{rectangle}); }));
        await(doc->undo()); // a single undo step
        EXPECT_EQ(kinds(), (Kinds{ink, rectangle, ink}));
    }
}

TEST_F(EraserTest, keepsTheImageBelowErasedInk)
{
    QBuffer png;
    QImage(20, 10, QImage::Format_RGB32).save(&png, "PNG");
    await(doc->addAnnotation(DataRectangle::createNewImage(
        page().page(), place(40, 40, 100, 50), true, false, png.data(), 20, 10, PhotoOrientation::Normal)));
    takePen(4);
    write({{60, 50}, {60, 80}});
    takeEraser(10);
    draw({{50, 65}, {70, 65}});
    EXPECT_TRUE(waitUntil([&] { return kinds() == Kinds{rectangle}; })) << testing::PrintToString(kinds());

    context.settings().eraserErasesAllAnnotations.set(true);
    draw({{50, 65}, {70, 65}});
    EXPECT_TRUE(waitUntil([&] { return kinds().empty(); })) << testing::PrintToString(kinds());
}

TEST_F(EraserTest, deletesOnlyWhatItTouches)
{
    takePen(2);
    write({{20, 100}, {20, 50}, {70, 50}, {70, 100}, {20, 100}}); // encloses the path of the eraser
    write({{30, 85}, {60, 85}}); // close to the path of the eraser
    addRectangle(place(90, 50, 60, 60));
    addRectangle(place(180, 50, 30, 60), ColorPalette::green);
    await(doc->addAnnotation(
        DataFreeText::createNew(page().page(), "Text", place(220, 60, 40, 40), 12, ColorPalette::black)));
    const auto highlight = std::make_shared<DataTextHighlight>();
    highlight->setPage(page().page());
    highlight->setBounds(place(265, 60, 30, 30));
    highlight->setRegions({highlight->bounds().toQuadrilateral()});
    highlight->setColor(ColorPalette::yellow);
    highlight->setAppearance(DataAppearance::from(*highlight));
    await(doc->addAnnotation(highlight));
    ASSERT_EQ(annotations().size(), 6);

    takeEraser(10);
    draw({{35, 75}, {50, 75}}); // inside of the first two shapes
    draw({{120, 75}});
    draw({{195, 75}, {280, 75}});
    EXPECT_TRUE(waitUntil([&] { return kinds() == (Kinds{ink, ink, rectangle, PdfAnnotationType::TextHighlight}); }))
        << testing::PrintToString(kinds());
}

TEST_F(EraserTest, widthOnTheScreenDoesNotDependOnTheScale)
{
    struct Case {
        double scale;
        // Whether the eraser end of the pen is used, whose width on the page does not depend on the scale.
        bool isPenTurned;
        double reach; // in page units
    } const cases[] = {{1, false, 10}, {2, false, 5}, {2, true, 10}};
    for (const auto& [scale, isPenTurned, reach] : cases) {
        viewer.setDisplayScale(scale);
        viewer.layout()->stop();
        viewer.setScrollOffset({});
        takePen(1);
        const auto line = [&](double y) { write({{20, y * scale}, {100, y * scale}}); };
        line(50 - reach - 1.5);
        line(50 - reach + 0.5);
        line(50 + reach - 0.5);
        line(50 + reach + 1.5);
        desk.isPenTurned = isPenTurned;
        isPenTurned ? takePen(20) : takeEraser(20);
        draw({{60, 50 * scale}});
        EXPECT_TRUE(waitUntil([&] { return annotations().size() == 2; })) << scale << " " << annotations().size();
        desk.isPenTurned = false;
        await(doc->clearAnnotations(1));
    }
}

// From the first touch on, erased ink must stay marked or removed.
TEST_F(EraserTest, erasedInkDoesNotReappearWhileThePageIsRendered)
{
    constexpr QRgb red = 0xFFFF0000;
    constexpr QRgb white = 0xFFFFFFFF;
    takePen(10);
    write({{50, 50}, {100, 50}});
    waitForPicture();
    takeEraser(10);
    desk.penDown({50, 50});
    EXPECT_TRUE(waitUntil([&] { return colorAt(90, 50) != red; }));
    EXPECT_EQ(kinds(), Kinds{ink});
    rasterizer->isHeld = true;
    desk.penUp({50, 50});
    for (int i = 0; i < 20; ++i) {
        EXPECT_NE(colorAt(90, 50), red);
        QTest::qWait(5);
    }
    EXPECT_TRUE(kinds().empty());
    rasterizer->isHeld = false;
    EXPECT_TRUE(waitUntil([&] {
        const QRgb color = colorAt(90, 50);
        EXPECT_NE(color, red);
        return color == white;
    }));
    EXPECT_EQ(colorAt(50, 50), white); // the eraser circle has disappeared as well
}

// When the user rubs, the second stroke of the eraser touches ink that is still being deleted for the first one.
TEST_F(EraserTest, rubbingDeletesEverythingThatWasTouched)
{
    takePen(4);
    for (const double y : {50.0, 100.0, 150.0})
        write({{50, y}, {150, y}});
    takeEraser(10);
    draw({{70, 50}, {80, 100}});
    draw({{90, 100}, {100, 150}});
    EXPECT_TRUE(waitUntil([&] { return kinds().empty(); }));
    EXPECT_TRUE(context.notices.isEmpty()) << context.notices.join(' ').toStdString();
}

// If the user closes the document directly after erasing, this must still count as an unsaved change.
TEST_F(EraserTest, closingSavingAndUndoWaitUntilItHasFinished)
{
    takePen(4);
    write({{50, 50}, {150, 50}});
    takeEraser(10);
    draw({{70, 30}, {70, 70}});
    await(doc->lockEdits()).release(); // closing, saving and undo begin with the same lock
    EXPECT_TRUE(kinds().empty());
}

// Users who correct a word continue to write before the eraser has finished.
TEST_F(EraserTest, keepsInkThatIsWrittenWhileItSearches)
{
    takePen(4);
    write({{50, 50}, {150, 50}});
    auto earlierEdit = await(doc->lockEdits());
    takeEraser(10);
    draw({{70, 30}, {70, 40}, {70, 70}});
    takePen(4);
    draw({{60, 45}, {90, 60}});
    earlierEdit.release();
    settle();
    EXPECT_TRUE(waitUntil([&] { return kinds() == Kinds{ink}; })) << kinds().size();
    await(doc->undo()); // the new ink, not the erasure
    EXPECT_TRUE(kinds().empty());
}

// Marking an enlarged long line completely would take seconds and fill the memory.
TEST_F(EraserTest, marksOnlyTheVisiblePart)
{
    takePen(2);
    write({{10, 10}, {200, 150}, {390, 290}});
    viewer.setScaleRange({0.1, 20});
    viewer.setDisplayScale(20);
    viewer.layout()->stop();
    rasterizer->pieces.clear();
    takeEraser(10);
    draw({{200, 150}});
    EXPECT_TRUE(waitUntil([&] { return annotations().empty(); }));
    waitForPicture();
    const auto isAtFarEnd = [](const Rectangle2D& piece) {
        const bool isWholePage = piece.width() > 300;
        return !isWholePage && piece.contains({12, 288});
    };
    EXPECT_TRUE(std::ranges::none_of(rasterizer->pieces, isAtFarEnd));
}
