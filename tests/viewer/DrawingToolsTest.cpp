#include "ToolFixture.h"
#include <support/Poppler.h>

#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataViewport.h>
#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <QClipboard>
#include <QQmlEngine>
#include <viewer/tools/ToolHandlerConverter.h>

namespace {

using enum PdfAnnotationType;

constexpr QRgb red = 0xFFFF0000;
constexpr QRgb white = 0xFFFFFFFF;

// Counts the outlines of all glyphs. The number of paths is smaller, because equal glyphs share one.
std::size_t countOutlines(const IPdfFreeText& text)
{
    std::size_t count = 0;
    for (const Path2D& letters : text.page()->document()->getPaths(text.appearance()))
        count += letters.data.figures.size();
    return count;
}

// Selects each drawing tool, and uses it with simulated input.
class DrawingToolsTest : public ToolTest {
protected:
    DrawingToolsTest()
    {
        engine.addImportPath("qrc:/qt/qml");
        QQmlEngine::setContextForObject(&viewer, engine.rootContext());
        viewer.setSelectedAnnotations(&selected);
        viewer.setSelectedText(&selectedText);
        viewer.setContext(&context);
        viewer.setModal(modal.get());
    }
    ~DrawingToolsTest() override
    {
        viewer.setTool(nullptr);
        viewer.setSelectedAnnotations(nullptr);
        viewer.setDocument(nullptr);
    }

    std::shared_ptr<Tool> take(ToolType type, float thickness = 4, ColorComponents color = ColorPalette::red)
    {
        auto tool = Tool::createNew(type, 1, thickness, color);
        viewer.setTool(ToolHandlerConverter(context).convert(tool));
        return tool;
    }
    void drag(const QPointF& from, const QPointF& to, Qt::KeyboardModifiers modifiers = {})
    {
        desk.modifiers = modifiers;
        desk.mouseDown(from);
        desk.mouseMove((from + to) / 2);
        desk.frame();
        desk.mouseMove(to);
        desk.frame();
        desk.mouseUp(to);
        desk.modifiers = {};
        settle();
    }
    void click(const QPointF& place, Qt::KeyboardModifiers modifiers = {})
    {
        desk.modifiers = modifiers;
        desk.mouseDown(place);
        desk.mouseUp(place);
        desk.modifiers = {};
        settle();
    }
    QImage drawnElsewhere()
    {
        await(doc->saveToSourceAndRefresh());
        return poppler::draw(contentOf("a.pdf"));
    }
    QStringList kinds() const
    {
        QStringList kinds;
        for (const auto& annotation : annotations())
            kinds << QString::number(static_cast<int>(annotation->type()));
        return kinds;
    }
    std::shared_ptr<IPdfAnnotation> last() const { return annotations().back(); }

    QQmlEngine engine;
    DocumentViewer::SelectedAnnotations selected;
    DocumentViewer::SelectedText selectedText;
    std::shared_ptr<ModalService> modal = std::make_shared<ModalService>();
};

QPointF operator+(const QPoint& a, const QPointF& b)
{
    return QPointF(a) + b;
}

bool isNear(QRgb a, QRgb b)
{
    return std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b)) < 9;
}

} // namespace

TEST_F(DrawingToolsTest, shapesLookTheSameWhileDrawingAndInOtherPrograms)
{
    struct Case {
        ToolType tool;
        PdfAnnotationType kind;
        QPoint corner;
    };
    const Case cases[] = {
        {ToolType::ShapeLine, Line, {20, 30}},
        {ToolType::ShapeArrow, Line, {110, 30}},
        {ToolType::ShapeRectangle, Rectangle, {200, 30}},
        {ToolType::ShapeEllipse, Ellipse, {20, 150}},
        {ToolType::ShapeRectangleCloud, Rectangle, {150, 150}},
    };
    const auto inkBelow = [](const QImage& picture, const QPoint& corner) {
        int y = corner.y() - 25;
        while (y < corner.y() + 40 && !isNear(picture.pixel(corner.x() + 30, y), red))
            ++y;
        return y - corner.y();
    };
    std::vector<int> seen;
    for (const auto& [tool, kind, corner] : cases) {
        take(tool);
        drag(corner, corner + QPointF(2, 1)); // the hand trembles during a tap
        desk.mouseDown(corner);
        desk.mouseMove(corner + QPointF(60, 40));
        seen.push_back(inkBelow(screen(), corner));
        EXPECT_LT(seen.back(), 40) << int(tool);
        desk.mouseUp(corner + QPointF(60, 40));
        settle();
        EXPECT_EQ(last()->type(), kind) << int(tool);
        EXPECT_EQ(doc->changeCount.value(), seen.size());
    }
    const QImage elsewhere = drawnElsewhere();
    for (std::size_t i = 0; i < seen.size(); ++i)
        EXPECT_NEAR(inkBelow(elsewhere, cases[i].corner), seen[i], 1) << int(cases[i].tool);
}

TEST_F(DrawingToolsTest, shiftDrawsSquaresCirclesAndStraightLines)
{
    struct Case {
        ToolType tool;
        QPointF to; // end of a drag from 100, 100
        QPointF corner; // expected corner of the shape; an ellipse runs through both points
    };
    for (const auto& [tool, to, corner] : {Case{ToolType::ShapeRectangle, {160, 140}, {140, 140}},
             Case{ToolType::ShapeEllipse, {60, 180}, {51, 149}}, Case{ToolType::ShapeLine, {200, 92}, {200.3, 100}}}) {
        take(tool, 2);
        drag({100, 100}, to, Qt::ShiftModifier);
        const Rectangle2D bounds = last()->bounds();
        EXPECT_NEAR(corner.x() < 100 ? bounds.minX() : bounds.maxX(), corner.x(), 1.1) << int(tool);
        EXPECT_NEAR(bounds.minY(), 300 - corner.y(), 1.1) << int(tool);
    }
}

TEST_F(DrawingToolsTest, autoSelectNewShapeSelectsOnlyTheNewShape)
{
    take(ToolType::ShapeRectangle);
    click({100, 100});
    drag({100, 100}, {160, 100}); // ignored, because it has no height
    EXPECT_TRUE(annotations().empty());
    drag({100, 100}, {160, 140});
    EXPECT_TRUE(selected.isEmpty());
    context.settings().autoSelectNewShape.set(true);
    for (const double x : {20, 200}) {
        drag({x, 20}, {x + 50, 60});
        ASSERT_TRUE(waitUntil([&] { return selected.count() == 1 && selected.at(0) == last(); }));
    }

    take(ToolType::ShapePolygon);
    const std::array<QPointF, 5> corners{{{20, 150}, {80, 150}, {80, 210}, {20, 150}, {140, 150}}};
    for (const QPointF& corner : corners) { // the last point starts another polygon
        desk.mouseDown(corner);
        desk.mouseUp(corner);
    }
    settle();
    EXPECT_EQ(annotations().size(), 4);
    EXPECT_TRUE(selected.isEmpty()) << "a frame takes the corners of the next polygon";
}

TEST_F(DrawingToolsTest, theEraserEndOfAPenDeletesOnlyTheShapesOfTheTool)
{
    const auto drawAll = [this] {
        for (const auto tool : {ToolType::ShapeRectangleCloud, ToolType::ShapeRectangle, ToolType::ShapeEllipse}) {
            take(tool);
            drag({100, 100}, {160, 160});
        }
    };
    drawAll();
    desk.isPenTurned = true;
    take(ToolType::ShapeRectangle);
    draw({{130, 80}, {130, 120}});
    ASSERT_TRUE(waitUntil([&] { return annotations().size() == 2; }));
    EXPECT_TRUE(std::dynamic_pointer_cast<IPdfRectangle>(annotations().front())->isCloudy());
}

TEST_F(DrawingToolsTest, aPolygonIsClosedAtItsFirstCorner)
{
    take(ToolType::ShapePolygon);
    click({100, 100});
    click({200, 100});
    click({103, 103}); // does not close the polygon, which needs more than two corners
    click({200, 200});
    EXPECT_TRUE(annotations().empty());
    click({95, 100});
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(std::dynamic_pointer_cast<IPdfPolygon>(last())->shape().points().size(), 4);
    EXPECT_EQ(colorAt(150, 100), red);

    click({20, 20});
    click({20, 60});
    EXPECT_EQ(colorAt(20, 40), red);
    EXPECT_FALSE(viewer.isDrawing()); // the user can scroll to the next corner
    viewer.setTool(nullptr);
    EXPECT_EQ(colorAt(20, 40), white);
    EXPECT_EQ(doc->changeCount.value(), 1);
}

TEST_F(DrawingToolsTest, sizesAreMeasuredByTheScaleOfThePage)
{
    context.settings().isMetric.set(true);
    await(doc->createPages(PagesAddArgs(3, 1, PaperSize(800, 600), ColorPalette::white)));
    const auto isRead = [this] { return page().content()->isComplete(); };
    ASSERT_TRUE(waitUntil(isRead));
    take(ToolType::MeasureLinear, 1);
    drag({20, 20}, {164, 20});
    EXPECT_EQ(last()->contents(), "51mm");
    take(ToolType::MeasureAreaRectangle, 1);
    drag({20, 60}, {92, 96});
    EXPECT_EQ(last()->contents(), "323sq mm");
    context.settings().isMetric.set(false);
    drag({20, 60}, {92, 96});
    EXPECT_EQ(last()->contents(), "0.50sq in") << "nobody has chosen the scale of the paper";
    context.settings().isMetric.set(true);
    await(doc->undo());
    EXPECT_EQ(page().page()->searchViewports().size(), 1);

    take(ToolType::MeasureCalibration);
    EXPECT_TRUE(waitUntil([&] { return colorAt(200, 250) != white; })) << "nobody sees that the page has a scale";
    drag({20, 150}, {92, 150});
    const auto form = std::dynamic_pointer_cast<ViewportFormViewModel>(modal->current().value());
    ASSERT_TRUE(form);
    EXPECT_EQ(form->fromValue(), 25.4);
    form->setToValue(10); // meters
    form->setApplyToDocument(true);
    form->commandSubmit.execute();
    ASSERT_TRUE(waitUntil([&] { return doc->changeCount.value() == 4; }));
    EXPECT_EQ(annotations()[0]->contents(), "20.00m");
    const auto largerPage = viewer.pages()[2]->page();
    ASSERT_EQ(largerPage->searchViewports().size(), 1);
    EXPECT_EQ(largerPage->searchViewports()[0]->bounds(), largerPage->cropBounds());
    await(doc->undo());
    EXPECT_EQ(annotations()[0]->contents(), "51mm");
    EXPECT_EQ(annotations()[1]->contents(), "323sq mm");
    ASSERT_EQ(page().page()->searchViewports().size(), 1);
    EXPECT_EQ(page().page()->searchViewports()[0]->name(), "Page 1");
    EXPECT_TRUE(viewer.pages()[1]->page()->searchViewports().empty());
    await(doc->redo());
    EXPECT_EQ(annotations()[0]->contents(), "20.00m");
    viewer.setTool(nullptr);
    EXPECT_EQ(colorAt(200, 250), white);
}

TEST_F(DrawingToolsTest, aDetailIsCalibratedSeparately)
{
    context.settings().isMetric.set(true);
    const auto detail = DataViewport::createFrom(page().page(), true);
    detail->setBounds({100, 100, 200, 200});
    detail->setMeasurement(DataMeasure::createNew(1, LengthUnit::Millimeters, 1, LengthUnit::Meters, 2));
    const auto frame = DataViewport::createCopy(detail); // covers a whole sheet, except for the margins
    frame->setPage(viewer.pages()[1]->page());
    frame->setBounds({20, 20, 380, 280});
    await(doc->calibratePages({detail, frame}));
    const auto isKnown = [this] {
        const auto* const regions = page().content()->viewports();
        return regions && !regions->empty();
    };
    ASSERT_TRUE(waitUntil(isKnown));
    take(ToolType::MeasureCalibration);
    for (const double x : {120, 20}) { // inside and outside of the detail
        const quint32 before = doc->changeCount.value();
        drag({x, 150}, {x + 70, 150});
        const auto form = std::dynamic_pointer_cast<ViewportFormViewModel>(modal->current().value());
        ASSERT_TRUE(form);
        form->setToValue(x);
        form->setApplyToDocument(x == 20);
        form->commandSubmit.execute();
        ASSERT_TRUE(waitUntil([&] { return doc->changeCount.value() > before; }));
    }
    const auto regions = page().page()->searchViewports();
    ASSERT_EQ(regions.size(), 2);
    EXPECT_EQ(regions[0]->bounds(), page().page()->cropBounds());
    EXPECT_TRUE(regions[0]->measurement()->ratioLabel().endsWith("= 20m"));
    EXPECT_EQ(regions[1]->bounds(), detail->bounds());
    EXPECT_TRUE(regions[1]->measurement()->ratioLabel().endsWith("= 120m"));
    EXPECT_EQ(frame->page()->searchViewports().size(), 1);
}

TEST_F(DrawingToolsTest, theSidesOfAMeasuredPolygonDoNotCross)
{
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    take(ToolType::MeasureAreaPolygon, 1);
    for (const QPointF& corner : {QPointF(100, 100), QPointF(200, 100), QPointF(200, 200)})
        click(corner);
    click({150, 50}); // ignored, because it would cross the first side
    click({250, 150});
    click({100, 100}); // ignored, because it would cross the second side
    EXPECT_TRUE(annotations().empty());
    click({250, 250});
    click({100, 250});
    click({100, 100});
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(std::dynamic_pointer_cast<IPdfPolygon>(last())->shape().points().size(), 6);
}

TEST_F(DrawingToolsTest, aLineSelectsWhatItCrosses)
{
    take(ToolType::ShapeRectangle);
    drag({20, 20}, {60, 60});
    drag({100, 20}, {140, 60});
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    take(ToolType::LineSelect);
    drag({30, 40}, {50, 40}); // inside of the shape, where nothing is drawn
    EXPECT_TRUE(selected.isEmpty());
    drag({50, 40}, {80, 40});
    EXPECT_EQ(selected.items(), (std::vector<std::shared_ptr<IPdfElement>>{annotations()[0]}));
    drag({200, 40}, {130, 40}, Qt::ControlModifier); // starts outside of the frame around the first selection
    EXPECT_EQ(selected.count(), 2);
}

TEST_F(DrawingToolsTest, delayedCallsRunAfterTheDeletionOfThePageThatIsDrawnOn)
{
    await(doc->createPages({2, 1, {400, 300}, ColorComponents()}));
    viewer.setDocLayoutMode(DocLayoutMode::Single);
    take(ToolType::ShapeRectangle);
    desk.mouseDown({50, 50});
    desk.mouseMove({100, 80});
    bool isCalled = false;
    viewer.runAfterStroke([&] { isCalled = true; });
    EXPECT_FALSE(isCalled);
    await(doc->deletePages(PagesDeleteArgs({1})));
    EXPECT_TRUE(waitUntil([&] { return isCalled; }));
    desk.mouseUp({100, 80});
}

TEST_F(DrawingToolsTest, laserInkDisappearsAfterTheStroke)
{
    take(ToolType::LaserPen, 10);
    desk.mouseDown({50, 50});
    desk.mouseMove({100, 50});
    EXPECT_EQ(colorAt(75, 50), red);
    EXPECT_TRUE(viewer.isDrawing());
    desk.mouseUp({100, 50});
    EXPECT_FALSE(viewer.isDrawing());
    EXPECT_TRUE(waitUntil([&] { return colorAt(75, 50) == white; }));
    EXPECT_EQ(doc->changeCount.value(), 0);
}

TEST_F(DrawingToolsTest, gesturesEndWhenTheirPageIsHiddenRotatedOrDeleted)
{
    const auto leaveTab = [this] {
        viewer.setDocument(nullptr);
        return completedTask();
    };
    const auto turnPage = [this] {
        return doc->rotatePages({{1}, PageRotation::Clockwise90, RotationDirection::Clockwise});
    };
    const auto deletePage = [this] { return doc->deletePages(PagesDeleteArgs({1})); };
    const std::array<std::function<Task<>()>, 3> events{leaveTab, turnPage, deletePage};
    for (const auto type : {ToolType::Pen1, ToolType::LaserPen, ToolType::Eraser, ToolType::ShapeRectangle,
             ToolType::MeasureLinear, ToolType::GroupSelect, ToolType::LineSelect, ToolType::TextSelect,
             ToolType::TextHighlight, ToolType::TextInsert, ToolType::Signature})
        for (const bool isBesidePage : {false, true})
            for (std::size_t i = 0; i < events.size(); ++i) {
                await(doc->createPages({2, 1, {400, 300}, ColorComponents()}));
                viewer.setDisplayScale(0.5);
                viewer.layout()->stop();
                waitForPicture();
                const auto before = annotations().size();
                take(type);
                const QPointF start(isBesidePage ? 50 : 150, 50);
                desk.mouseDown(start);
                desk.mouseMove(start + QPointF(20, 10));
                desk.frame();
                await(events[i]());
                settle();
                desk.mouseMove(start + QPointF(120, 60));
                desk.frame();
                desk.mouseUp(start + QPointF(120, 60));
                settle();
                viewer.setDocument(doc);
                const std::string what = std::to_string(int(type)) + ' ' + std::to_string(i);
                EXPECT_EQ(context.notices, QStringList()) << what;
                EXPECT_TRUE(selected.isEmpty() && selectedText.isEmpty()) << what;
                EXPECT_TRUE(doc->openEditors.isEmpty() && !viewer.tool()->isBusy()) << what;
                const bool isKept = type == ToolType::Pen1 && !isBesidePage && i < 2;
                EXPECT_EQ(doc->getPage(1)->searchAnnotations({}).size(),
                    isKept      ? before + 1
                        : i < 2 ? before
                                : 0)
                    << what;
            }
}

TEST_F(DrawingToolsTest, aRectangleSelectsWhatLiesInside)
{
    take(ToolType::ShapeRectangle);
    drag({20, 20}, {60, 60});
    drag({100, 20}, {140, 60});
    drag({20, 100}, {60, 140});
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    take(ToolType::GroupSelect);
    desk.mouseDown({10, 10});
    desk.mouseMove({200, 200});
    EXPECT_GT(qGray(colorAt(170, 170)), 200); // the selection rectangle is transparent
    desk.mouseMove({120, 80});
    desk.mouseUp({120, 80}); // the selection rectangle contains half of the second shape
    settle();
    const std::vector<std::shared_ptr<IPdfElement>> first{annotations()[0]};
    EXPECT_EQ(selected.items(), first);
    viewer.selectNone();
    drag({64, 40}, {65, 41}); // a tap next to the edge of the first shape, with a trembling hand
    EXPECT_EQ(selected.items(), first);
    drag({120, 200}, {10, 90}, Qt::ControlModifier); // starts outside of the selection frame
    EXPECT_EQ(selected.count(), 2);
    take(ToolType::Pen1);
    drag({250, 10}, {90, 80}, Qt::ControlModifier); // with Ctrl, the pen selects instead of drawing
    EXPECT_EQ(selected.count(), 3);
    EXPECT_EQ(annotations().size(), 3);
}

TEST_F(DrawingToolsTest, aNoteIsAddedWhereThePageWasTapped)
{
    take(ToolType::NoteInsert);
    const auto answer = [this] { return std::dynamic_pointer_cast<TextEntryViewModel>(modal->current().value()); };
    click({100, 100});
    ASSERT_TRUE(answer());
    answer()->setText("Look");
    await(doc->openEditors.store()); // happens when the user pauses
    EXPECT_EQ(annotations().size(), 1);
    answer()->commandCancel.execute();
    EXPECT_TRUE(waitUntil([&] { return !answer() && annotations().empty(); }));
    settle();
    EXPECT_FALSE(doc->hasUnsavedChanges.value());

    click({100, 100});
    ASSERT_TRUE(answer());
    for (const char* const text : {"Look", "Look here"}) {
        answer()->setText(text);
        await(doc->openEditors.store());
    }
    await(doc->openEditors.finish());
    EXPECT_TRUE(waitUntil([&] { return !answer(); }));
    EXPECT_EQ(doc->changeCount.value(), 1);
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(annotations().front()->contents(), "Look here");
    EXPECT_EQ(annotations().front()->bounds(), Rectangle2D(84.5, 184.5, 115.5, 215.5));
    waitForPicture();
    EXPECT_TRUE(isNear(colorAt(90, 100), 0xFF0DBEB2));
    EXPECT_TRUE(isNear(drawnElsewhere().pixel(90, 100), 0xFF0DBEB2));
}

namespace {

// Opens a page with two lines of text. The page may be rotated.
class WritingToolsTest : public DrawingToolsTest {
protected:
    void openText(int rotation = 0)
    {
        viewer.setDocument(nullptr);
        await(doc->dispose());
        doc = openNew(1, [rotation](rudu::PDFDoc& pdf) {
            rudu::Obj page = pdf.page(1).obj();
            page.put("MediaBox", Rectangle2D(0, 0, 400, 300));
            page.put("Rotate", rotation);
            rudu::Obj font =
                page.put("Resources", rudu::NewDict()).put("Font", rudu::NewDict()).put("F", rudu::NewDict());
            font.put("Type", rudu::Name{"Font"});
            font.put("Subtype", rudu::Name{"Type1"});
            font.put("BaseFont", rudu::Name{"Courier"}); // each character is 12 wide
            page.put("Contents",
                pdf.createStream("BT /F 20 Tf 40 240 Td (one two three) Tj 0 -30 Td (four five six) Tj ET"));
        });
        viewer.setDocument(doc);
        show();
        EXPECT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    }
    void type(const char* text)
    {
        for (const char* letter = text; *letter; ++letter)
            QTest::keyClick(&desk.window, *letter);
    }
    template <class T> std::shared_ptr<T> only() const
    {
        return annotations().size() == 1 ? std::dynamic_pointer_cast<T>(last()) : nullptr;
    }
};

} // namespace

TEST_F(WritingToolsTest, textIsMarkedWhereItWasDraggedOver)
{
    openText();
    context.settings().autoCommentTextReview.set(true);
    const std::pair<ToolType, PdfAnnotationType> marks[] = {{ToolType::TextHighlight, TextHighlight},
        {ToolType::TextUnderline, TextUnderline}, {ToolType::TextStrikeout, TextStrikeout},
        {ToolType::TextSquiggly, TextSquiggly}};
    for (const auto& [tool, kind] : marks) {
        take(tool, 0.5F);
        drag({89, 54}, {123, 54});
        ASSERT_EQ(last()->type(), kind);
        EXPECT_EQ(last()->contents(), "two") << int(tool);
    }
    EXPECT_EQ(doc->changeCount.value(), 4);
    const QImage screenshot = screen();
    const QImage elsewhere = drawnElsewhere();
    EXPECT_TRUE(isNear(screenshot.pixel(90, 48), red));
    EXPECT_TRUE(isNear(elsewhere.pixel(90, 48), red));
    EXPECT_EQ(elsewhere.pixel(60, 48), white);
}

TEST_F(WritingToolsTest, clicksAndDragsFarFromTheTextMarkNothing)
{
    openText();
    take(ToolType::TextHighlight);
    drag({90, 54}, {92, 55}); // the hand trembles during a click
    drag({60, 200}, {160, 210}); // does not touch the text
    drag({230, 54}, {330, 60}); // beside a line
    EXPECT_TRUE(annotations().empty());
    drag({60, 200}, {90, 54}); // ends in the text
    EXPECT_EQ(annotations().size(), 1);

    viewer.setDisplayScale(4);
    viewer.showRegion(1, {40, 240, 60, 250});
    viewer.layout()->stop();
    await(page().render(viewer.layout()->viewport(), true));
    const Point2D letter = viewer.transformPagePointToDocViewPoint({44, 245}, 1);
    drag({letter.x, letter.y}, {letter.x + 14, letter.y}); // across the center of the character
    EXPECT_EQ(annotations().size(), 2);
}

TEST_F(WritingToolsTest, marksAreErasedFromTextAsOneUndoStep)
{
    openText();
    take(ToolType::TextHighlight);
    drag({41, 54}, {195, 54}); // selects "one two three"
    take(ToolType::TextUnderline);
    drag({89, 54}, {123, 54}); // selects "two"
    ASSERT_EQ(kinds(), QStringList({"4", "5"}));

    take(ToolType::TextReviewEraser);
    drag({41, 84}, {195, 84}); // selects the second line
    EXPECT_EQ(doc->changeCount.value(), 2);
    drag({89, 54}, {123, 54});
    const auto highlight = only<IPdfTextHighlight>();
    ASSERT_TRUE(highlight); // the underline was removed completely
    EXPECT_EQ(highlight->regions().size(), 2);
    EXPECT_EQ(doc->changeCount.value(), 3);
    await(doc->undo());
    EXPECT_EQ(kinds(), QStringList({"4", "5"}));
    EXPECT_EQ(highlight->regions().size(), 1);

    desk.isPenTurned = true;
    take(ToolType::TextHighlight);
    draw({{89, 54}, {123, 54}});
    EXPECT_TRUE(waitUntil([&] { return highlight->regions().size() == 2; }));
    EXPECT_EQ(annotations().size(), 2);
}

TEST_F(WritingToolsTest, textIsSelectedByLettersOrWords)
{
    openText();
    take(ToolType::TextSelect);
    drag({90, 54}, {111, 54});
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "tw");
    drag({84, 54}, {123, 54}); // starts at the end of the space
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two");
    drag({41, 54}, {75, 54});
    drag({41, 84}, {87, 84}); // starts at a selection handle of the line above
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "four");
    drag({122, 54}, {90, 54}); // backwards
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two");
    drag({36, 84}, {90, 54}); // starts in the margin
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two three");
    drag({230, 54}, {240, 84}); // goes down beside the text
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "four five six");
    drag({90, 54}, {125, 84}, Qt::ShiftModifier);
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two three four five");
    drag({90, 54}, {50, 310}); // ends below the page
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two three four five six");
}

// A selection has handles for fingers. They must not cover the start of the next line.
TEST_F(WritingToolsTest, aFingerSelectsOneLineAfterTheOther)
{
    openText();
    take(ToolType::TextSelect);
    viewer.setUseTouchToAnnotate(true);
    for (const int y : {54, 84}) {
        desk.fingerDown(1, {43, y});
        for (int x = 60; x <= 200; x += 20) {
            desk.fingerMove(1, {x, y});
            desk.frame();
        }
        desk.fingerUp(1, {200, y});
        settle();
    }
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "four five six");
}

TEST_F(WritingToolsTest, bookmarksPointToTheirLineEvenOnRotatedPages)
{
    const std::pair<int, Point2D> corners[] = {{0, {0, 255}}, {90, {40, 0}}, {180, {400, 235}}};
    for (const auto& [rotation, corner] : corners) {
        openText(rotation);
        take(ToolType::Bookmark);
        const Point2D letter = viewer.transformPagePointToDocViewPoint({46, 245}, 1);
        click({letter.x, letter.y});
        const auto form = std::dynamic_pointer_cast<BookmarkFormViewModel>(modal->current().value());
        ASSERT_TRUE(form) << rotation;
        EXPECT_EQ(form->bookmarkTitle(), "one two three");
        form->commandSubmit.execute();
        EXPECT_TRUE(waitUntil([&] { return !doc->searchBookmarks(nullptr).empty(); }));
        EXPECT_LT(doc->searchBookmarks(nullptr).front()->offset().distanceTo(corner), 6) << rotation;
    }
}

TEST_F(WritingToolsTest, typedTextKeepsThePositionAndColorOfItsBox)
{
    for (const int rotation : {0, 90, 180, 270}) {
        openText(rotation);
        const auto tool = take(ToolType::TextInsert, 20);
        drag({100, 150}, {220, 180});
        type("Hi");
        tool->color.set(ColorPalette::blue); // for the next text
        tool->thickness.set(8);
        EXPECT_TRUE(annotations().empty());
        await(doc->openEditors.finish());
        const auto text = only<IPdfFreeText>();
        ASSERT_TRUE(text) << rotation;
        EXPECT_EQ(text->contents(), "Hi");
        const auto onScreen = [this](
                                  const Point2D& corner) { return viewer.transformPagePointToDocViewPoint(corner, 1); };
        const Rectangle2D place(onScreen(text->bounds().bottomLeft()), onScreen(text->bounds().topRight()));
        EXPECT_TRUE(place.equals({100, 150, 220, 180}, 0.6)) << rotation << place.toString().toStdString();
        EXPECT_EQ(colorAt(103, 160), red) << rotation; // left stem of the H
    }
}

TEST_F(WritingToolsTest, aRectangleAroundShortTextSelectsItsWiderBox)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {300, 130});
    type("Hi");
    await(doc->openEditors.finish());
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    take(ToolType::GroupSelect);
    drag({90, 90}, {140, 140});
    EXPECT_EQ(selected.count(), 1);
}

TEST_F(WritingToolsTest, preeditTextIsVisibleAfterTheTextWasStored)
{
    openText(0);
    take(ToolType::TextInsert, 20);
    drag({100, 150}, {220, 180});
    type("i");
    ASSERT_TRUE(waitUntil([&] { return annotations().size() == 1; }));
    settle();
    const auto countRed = [this] {
        const QImage picture = screen();
        int count = 0;
        for (int y = 150; y < 180; ++y)
            for (int x = 100; x < 220; ++x)
                count += isNear(picture.pixel(x, y), red);
        return count;
    };
    const int before = countRed();
    QInputMethodEvent composing("HHH", {});
    QCoreApplication::sendEvent(desk.window.activeFocusItem(), &composing);
    EXPECT_GT(countRed(), before + 50);
}

TEST_F(WritingToolsTest, aSignatureIsAddedAtTheTapOrInTheRectangle)
{
    const auto signature = std::make_shared<Signature>();
    signature->path = Path2D(PathGeometry2D(u"M0,0 L20,10"));
    signature->path.stroke = ColorPalette::red;
    for (const int rotation : {0, 90, 180, 270})
        for (const QPointF end : {QPointF(100, 150), QPointF(220, 180)}) {
            openText(rotation);
            take(ToolType::Signature);
            drag({100, 150}, end);
            const auto dialog = std::dynamic_pointer_cast<SignatureSelectionViewModel>(modal->current().value());
            ASSERT_TRUE(dialog);
            dialog->selection.add(makeShared<SignatureViewModel>(signature));
            dialog->commandInsert.execute();
            ASSERT_TRUE(waitUntil([&] { return annotations().size() == 1; }));
            const Rectangle2D bounds = last()->bounds();
            const Rectangle2D place(viewer.transformPagePointToDocViewPoint(bounds.bottomLeft(), 1),
                viewer.transformPagePointToDocViewPoint(bounds.topRight(), 1));
            EXPECT_TRUE(place.topLeft().equalTo({100, end.y()}, 0.6)) << rotation << place.toString().toStdString();
            EXPECT_NEAR(place.width(), 2 * place.height(), 0.1) << rotation;
            // The tool must select its document, because another program may have opened one while the dialog was
            // shown.
            EXPECT_EQ(context.documents().selectedIds.back(), doc->docId);
        }
}

// In the text field, both words fit into one line by a hundredth of a point. On the page, they do not.
TEST_F(WritingToolsTest, textThatWrapsEarlierOnThePageIsComplete)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 115});
    type("dogs contract");
    await(doc->openEditors.finish());
    const auto text = only<IPdfFreeText>();
    ASSERT_TRUE(text);
    EXPECT_NEAR(text->bounds().height(), 44, 0.1); // two lines
    EXPECT_EQ(countOutlines(*text), 17);
}

TEST_F(WritingToolsTest, equalCharactersAreEquallyBoldInOtherViewers)
{
    openText();
    take(ToolType::TextInsert, 13);
    drag({100, 100}, {300, 115});
    type("l l l l l l l l l l");
    await(doc->openEditors.finish());
    const QImage elsewhere = drawnElsewhere();
    std::vector<int> widths; // width of each stroke; a completely black pixel counts as 255
    bool isInk = false;
    for (int x = 100; x < 200; ++x) {
        const int ink = 255 - qGreen(elsewhere.pixel(x, 107));
        if (ink > 0 && !isInk)
            widths.push_back(0);
        isInk = ink > 0;
        if (isInk)
            widths.back() += ink;
    }
    ASSERT_EQ(widths.size(), 10);
    const auto [thinnest, boldest] = std::ranges::minmax(widths);
    EXPECT_LT(boldest, 1.5 * thinnest);
}

// Each character becomes an outline. The outlines of a whole book would fill the memory.
TEST_F(WritingToolsTest, aLongTextIsCutOffAtTheHeightOfThePage)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 130});
    const QString book = QStringLiteral("Call me Ishmael. ").repeated(500);
    QGuiApplication::focusObject()->setProperty("text", book);
    await(doc->openEditors.finish());
    const auto text = only<IPdfFreeText>();
    ASSERT_TRUE(text);
    EXPECT_EQ(text->contents(), book);
    EXPECT_NEAR(text->bounds().height(), 400, 1); // length of the longer side of the page
    EXPECT_EQ(context.notices.size(), 1);
    EXPECT_LT(countOutlines(*text), 500);

    const auto smaller = createEditArgs(*text);
    smaller->fontSize = 10;
    await(doc->editAnnots({smaller}));
    EXPECT_NEAR(text->bounds().height(), 400, 11); // limited to whole lines
    EXPECT_LT(countOutlines(*text), 2000);
}

TEST_F(WritingToolsTest, theCaretStaysVisible)
{
    openText();
    take(ToolType::TextInsert, 20);
    viewer.setHeight(150);
    drag({100, 100}, {220, 130});
    type("a\rb\rc\rd");
    const auto* const text = desk.window.activeFocusItem();
    EXPECT_TRUE(waitUntil([&] {
        return QRectF(0, 0, 400, 150).contains(text->mapRectToScene(text->property("cursorRectangle").toRectF()));
    }));
    await(doc->openEditors.finish());
}

TEST_F(WritingToolsTest, aTextBoxMovesUpAtTheBottomOfThePage)
{
    for (const int rotation : {0, 180}) {
        openText(rotation);
        take(ToolType::TextInsert, 20);
        drag({100, 240}, {220, 270});
        type("a\rb\rc\rd");
        await(doc->openEditors.finish());
        const auto text = only<IPdfFreeText>();
        ASSERT_TRUE(text);
        EXPECT_NEAR(text->bounds().height(), 88, 0.1); // four lines
        EXPECT_TRUE(text->page()->cropBounds().contains(text->bounds(), 0.01))
            << text->bounds().toString().toStdString();
        EXPECT_TRUE(context.notices.isEmpty());
    }
}

TEST_F(WritingToolsTest, theUserIsNotifiedIfTheTextDoesNotFitOnThePage)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 240}, {220, 270});
    type("a\rb\rc\rd\re\rf\rg\rh\ri\rj\rk\rl\rm\rn\ro"); // 330 high, but the page only has 400 × 300
    await(doc->openEditors.finish());
    EXPECT_EQ(context.notices.size(), 1);
}

TEST_F(WritingToolsTest, selectingAnotherToolClosesTheTextBox)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 130});
    type("Hi");
    take(ToolType::Pen1);
    ASSERT_TRUE(waitUntil([&] { return doc->openEditors.isEmpty(); }));
    EXPECT_TRUE(only<IPdfFreeText>());
}

TEST_F(WritingToolsTest, aPressClosesTheTextBoxButAPalmDoesNot)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 130});
    type("Hi");
    desk.fingerDown(1, {250, 250}); // the hand touches the screen just before the pen
    desk.pen(QEvent::TabletEnterProximity, {200, 200});
    desk.penMove({200, 200});
    desk.pen(QEvent::TabletLeaveProximity, {200, 200});
    desk.fingerUp(1, {250, 250});
    settle();
    type(" there");
    await(doc->openEditors.store());
    ASSERT_TRUE(only<IPdfFreeText>());
    EXPECT_EQ(last()->contents(), "Hi there");

    // The press that activates the window may arrive before the focus event.
    QQuickWindow other;
    other.show();
    other.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    click({250, 250});
    EXPECT_FALSE(doc->openEditors.isEmpty());
    desk.window.requestActivate();
    EXPECT_TRUE(waitUntil([&] { return doc->openEditors.isEmpty(); }));
}

TEST_F(WritingToolsTest, aLiftedFingerDoesNotTakeTheFocusFromANewDialog)
{
    openText();
    QQuickItem dialog(desk.window.contentItem());
    desk.fingerDown(1, {250, 250});
    dialog.forceActiveFocus();
    desk.fingerUp(1, {250, 250});
    EXPECT_TRUE(dialog.hasActiveFocus());
    desk.fingerDown(1, {250, 250});
    desk.fingerUp(1, {250, 250});
    EXPECT_FALSE(dialog.hasActiveFocus());
}

TEST_F(WritingToolsTest, theNextTextIsStoredEvenIfTheLastOneIsStillBeingWritten)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 130});
    type("Hi");
    auto edits = await(doc->lockEdits());
    desk.mouseDown({100, 200});
    desk.mouseMove({220, 230});
    desk.mouseUp({220, 230});
    type("Ho");
    edits.release();
    EXPECT_TRUE(waitUntil([&] { return annotations().size() == 2; }));
}

TEST_F(WritingToolsTest, typedLinesDoNotMoveWhenTheTextBoxCloses)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 100}, {220, 130});
    for (const char* const word : {"Hill", "Lift", "Hull"}) {
        type(word);
        QTest::keyClick(&desk.window, Qt::Key_Return);
    }
    // Returns the upper and lower edge of each line of text, from top to bottom.
    const auto edges = [this] {
        const QImage picture = screen();
        std::vector<int> edges;
        for (int y = 100; y < 200; ++y) {
            bool isInked = false;
            for (int x = 103; x < 112; ++x) // excludes the caret
                isInked |= qGreen(picture.pixel(x, y)) < 128;
            if (isInked != (edges.size() % 2 != 0))
                edges.push_back(y);
        }
        return edges;
    };
    const auto typed = edges();
    ASSERT_EQ(typed.size(), 6);
    QGuiApplication::clipboard()->setText("Hill\nLift\nHull\n");
    QTest::keySequence(&desk.window, QKeySequence::SelectAll);
    QTest::keySequence(&desk.window, QKeySequence::Paste);
    EXPECT_EQ(edges(), typed);
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    ASSERT_TRUE(waitUntil([&] { return only<IPdfFreeText>(); }));
    settle();
    waitForPicture();
    const auto written = edges();
    ASSERT_EQ(written.size(), 6);
    for (std::size_t i = 0; i < 6; ++i)
        EXPECT_NEAR(typed[i], written[i], 1) << i;
}

TEST_F(WritingToolsTest, textThatIsStoredRepeatedlyIsOneUndoStep)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 150}, {220, 180});
    type("Half");
    EXPECT_TRUE(doc->hasUnsavedChanges.value());
    for (const char* const text : {"Half", "Halfway", "Halfway up"}) {
        await(doc->openEditors.store());
        ASSERT_EQ(annotations().size(), 1);
        EXPECT_EQ(last()->contents(), text);
        if (text != QString("Halfway up"))
            type(text == QString("Half") ? "way" : " up");
    }
    await(doc->openEditors.finish());
    EXPECT_EQ(annotations().size(), 1);
    await(doc->undo());
    EXPECT_TRUE(annotations().empty());
    EXPECT_FALSE(doc->hasUnsavedChanges.value());
}

TEST_F(WritingToolsTest, undoRestoresTextThatWasReplacedByAccident)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 150}, {220, 180});
    type("Half");
    await(doc->openEditors.store());
    QTest::keySequence(&desk.window, QKeySequence::SelectAll);
    type("x");
    await(doc->openEditors.finish());
    EXPECT_EQ(last()->contents(), "x");
    await(doc->undo()); // removes the new text
    await(doc->undo());
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(last()->contents(), "Half");
}

TEST_F(WritingToolsTest, textWithAnUndoneReplacementIsOneUndoStep)
{
    openText();
    desk.window.requestActivate();
    take(ToolType::TextInsert, 10.3F, ColorComponents(1, 100, 254))->opacity.set(0.3);
    drag({100, 150}, {220, 180});
    type("Half");
    QTest::keyClick(&desk.window, Qt::Key_Return);
    type("way");
    await(doc->openEditors.store());
    QTest::keySequence(&desk.window, QKeySequence::SelectAll);
    type("x");
    await(doc->openEditors.store());
    QTest::keySequence(&desk.window, QKeySequence::Undo);
    await(doc->openEditors.store());
    type("s");
    await(doc->openEditors.finish());
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(last()->contents(), "Half\nways");
    await(doc->undo());
    EXPECT_TRUE(annotations().empty());
    EXPECT_FALSE(doc->hasUnsavedChanges.value());
}

TEST_F(WritingToolsTest, retypedTextHasTheNewColor)
{
    openText();
    const auto tool = take(ToolType::TextInsert, 20);
    for (const auto& color : {ColorPalette::red, ColorPalette::blue}) {
        if (annotations().empty())
            drag({100, 150}, {220, 180});
        else
            QTest::keySequence(&desk.window, QKeySequence::SelectAll);
        QTest::keyClick(&desk.window, Qt::Key_Delete);
        tool->color.set(color);
        type("Half");
        await(doc->openEditors.store());
        ASSERT_EQ(annotations().size(), 1);
        EXPECT_EQ(only<IPdfFreeText>()->foreground(), color);
    }
}

// The text must be rotated together with its page, and the rotation must be the latest undo step.
TEST_F(WritingToolsTest, openTextIsStoredBeforeItsPageIsRotated)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({300, 20}, {390, 50});
    type("Half");
    await(doc->rotatePages({doc->getPage(1)}, RotationDirection::Clockwise));
    EXPECT_TRUE(doc->openEditors.isEmpty());
    const auto text = only<IPdfFreeText>();
    ASSERT_TRUE(text);
    EXPECT_TRUE(text->page()->cropBounds().contains(text->bounds())) << text->bounds().toString().toStdString();
    await(doc->undo());
    EXPECT_EQ(text->page()->rotation(), PageRotation::None);
    EXPECT_EQ(annotations().size(), 1);
}

TEST_F(WritingToolsTest, undoRestoresStoredTextThatEscapeDiscarded)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 150}, {220, 180});
    type("Half");
    await(doc->openEditors.store());
    type("way");
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    ASSERT_TRUE(waitUntil([&] { return doc->openEditors.isEmpty(); }));
    EXPECT_TRUE(annotations().empty());
    await(doc->undo());
    ASSERT_EQ(annotations().size(), 1);
    EXPECT_EQ(last()->contents(), "Halfway");
}

TEST_F(WritingToolsTest, textIsStoredWhenTheFocusMoves)
{
    openText();
    take(ToolType::TextInsert, 20);
    drag({100, 150}, {220, 180});
    type("no");
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    click({300, 280});
    EXPECT_TRUE(annotations().empty());

    drag({100, 150}, {220, 180});
    type("yes");
    click({300, 280});
    ASSERT_TRUE(waitUntil([&] { return only<IPdfFreeText>(); }));
    settle();
    EXPECT_EQ(doc->changeCount.value(), 1);
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    click({105, 165});
    EXPECT_EQ(selected.items(), (std::vector<std::shared_ptr<IPdfElement>>{last()}));

    selected.clear(); // removes the selection frame
    authorFailure = "Nobody is there.";
    drag({100, 200}, {220, 230});
    type("kept");
    click({300, 280});
    ASSERT_TRUE(waitUntil([&] { return !context.notices.isEmpty(); }));
    authorFailure.clear();
    await(doc->openEditors.finish());
    EXPECT_EQ(last()->contents(), "kept");
}
