#include "ToolFixture.h"

#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <engine/Outline.h>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <QAccessible>
#include <QClipboard>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QQmlEngine>
#include <QQmlExtensionPlugin>
#include <QtGui/private/qguiapplication_p.h>
#include <support/Widgets.h>
#include <toolkit/FocusKeeper.h>
#include <viewer/selection/DocumentSelectionHandler.h>
#include <viewer/selection/SelectionVisual.h>
#include <viewer/tools/PenToolPressure.h>

namespace {

using Selected = std::vector<std::shared_ptr<IPdfElement>>;

class SelectionTest : public ToolTest {
protected:
    SelectionTest()
    {
        engine.addImportPath("qrc:/qt/qml");
        QQmlEngine::setContextForObject(&viewer, engine.rootContext());
        viewer.setContext(&context);
        viewer.setSelectedAnnotations(&selected);
        viewer.setSelectedText(&selectedText);
        viewer.setSelector(&handler);
    }
    ~SelectionTest() override
    {
        viewer.setSelectedAnnotations(nullptr);
        viewer.setDocument(nullptr);
    }

    // `place` is in window coordinates. The page fills the window, but its y axis points up.
    std::shared_ptr<IPdfMarkup> addRectangle(const QRectF& place, ColorComponents fill)
    {
        const Rectangle2D bounds(place.left(), 300 - place.bottom(), place.right(), 300 - place.top());
        return add(DataRectangle::createNew(page().page(), bounds, 2, ColorPalette::blue, fill));
    }
    std::shared_ptr<IPdfMarkup> add(const std::shared_ptr<DataMarkupBase>& record)
    {
        const auto annotation = await(doc->addAnnotation(record));
        settle();
        EXPECT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
        return annotation;
    }
    void tap(const QPointF& place, Qt::KeyboardModifiers modifiers = {})
    {
        _time += 1000; // otherwise, two taps would be a double tap
        desk.modifiers = modifiers;
        desk.mouse(QEvent::MouseButtonPress, place, Qt::LeftButton, Qt::LeftButton, _time);
        desk.mouse(QEvent::MouseButtonRelease, place, Qt::NoButton, Qt::LeftButton, _time);
        desk.modifiers = {};
    }
    void doubleTap(const QPointF& place)
    {
        tap(place);
        tapAgain(place);
    }
    void tapAgain(const QPointF& place)
    {
        desk.mouse(QEvent::MouseButtonPress, place, Qt::LeftButton, Qt::LeftButton, _time + 50);
        desk.mouse(QEvent::MouseButtonRelease, place, Qt::NoButton, Qt::LeftButton, _time + 50);
    }
    void drag(const QPointF& from, const QPointF& to, Qt::KeyboardModifiers modifiers = {})
    {
        desk.modifiers = modifiers;
        desk.mouseDown(from);
        desk.mouseMove(to);
        desk.frame();
        desk.mouseUp(to);
        desk.modifiers = {};
        settle();
    }
    // Searches all items below this one for the selection frame.
    static SelectionVisual* frameOn(const QQuickItem& item)
    {
        for (QQuickItem* const child : item.childItems()) {
            auto* const frame = qobject_cast<SelectionVisual*>(child);
            if (auto* const found = frame ? frame : frameOn(*child))
                return found;
        }
        return nullptr;
    }

    QQmlEngine engine;
    DocumentViewer::SelectedAnnotations selected;
    DocumentViewer::SelectedText selectedText;
    DocumentSelectionHandler handler{context};

private:
    quint64 _time = 0;
};

TEST(SelectionArithmetic, draggingAHandleKeepsTheOppositeSide)
{
    const Rectangle2D frame(0, 0, 200, 100);
    const struct {
        ScaleHandle handle;
        Point2D offset;
        bool isUniform;
        Rectangle2D expected;
    } cases[] = {
        {{1, 1}, {100, 100}, true, {0, 0, 300, 150}},
        {{1, 1}, {100, 100}, false, {0, 0, 300, 200}},
        {{-1, -1}, {-100, -100}, false, {-100, -100, 200, 100}},
        {{-1, 0}, {50, 70}, true, {50, 0, 200, 100}},
        {{0, 1}, {50, -500}, false, {0, 0, 200, 10}}, // limited by the opposite side
        {{1, 1}, {-500, -500}, true, {0, 0, 20, 10}},
    };
    for (const auto& [handle, offset, isUniform, expected] : cases) {
        const auto matrix = SelectionArithmetic::scale(frame, handle, offset, isUniform, 10);
        EXPECT_TRUE(frame.transform(matrix).bounds().equals(expected, 1e-9)) << offset.toString().toStdString();
    }
    // The first touch of a handle must not enlarge a very small shape.
    const auto touched = SelectionArithmetic::scale({0, 0, 4, 4}, {1, 1}, {0.1, 0.1}, true, 10);
    EXPECT_LT(touched.scaleX(), 1.1);
}

TEST(SelectionArithmetic, snappingIncludesTheCurrentRotation)
{
    const Angle five = Angle::fromDegrees(5);
    const Point2D to = Point2D(100, 0).rotate(five);
    const auto turned = [&](bool isSnapping) {
        return SelectionArithmetic::rotate({}, {100, 0}, to, Angle::fromDegrees(10), isSnapping).degrees() + 10;
    };
    EXPECT_NEAR(turned(true), 11.25, 1e-6);
    EXPECT_NEAR(turned(false), 15, 1e-6);
}

TEST(SelectionArithmetic, crossingSidesOfAPolygonAreDetected)
{
    EXPECT_FALSE(SelectionArithmetic::isCrossing({{0, 0}, {100, 0}, {100, 100}, {0, 100}}, 2));
    EXPECT_TRUE(SelectionArithmetic::isCrossing({{0, 0}, {100, 0}, {50, -50}, {0, 100}}, 2));
    EXPECT_TRUE(SelectionArithmetic::isCrossing({{0, 0}, {100, 0}, {50, -50}, {0, 100}}, 3));
}

TEST_F(SelectionTest, repeatedTapsCycleThroughOverlappingAnnotations)
{
    const auto a = addRectangle({50, 50, 100, 100}, ColorPalette::red);
    const auto b = addRectangle({60, 60, 100, 100}, ColorPalette::green);
    const auto c = addRectangle({70, 70, 100, 100}, ColorPalette::blue);
    for (const auto& expected : {c, b, a, c}) {
        tap({100, 100});
        EXPECT_EQ(selected.items(), Selected{expected});
    }
    tap({100, 100}, Qt::ControlModifier);
    EXPECT_EQ(selected.items(), (Selected{c, b}));
    tap({250, 250});
    EXPECT_TRUE(selected.isEmpty());
}

TEST_F(SelectionTest, escapeCancelsADragAndThenTheSelection)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    const Rectangle2D before = rectangle->bounds();
    tap({200, 110});
    desk.mouseDown({200, 110});
    desk.mouseMove({240, 150});
    desk.frame();
    viewer.forceActiveFocus();
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    desk.mouseUp({240, 150});
    settle();
    EXPECT_EQ(rectangle->bounds(), before);
    EXPECT_EQ(selected.items(), Selected{rectangle});
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    EXPECT_TRUE(selected.isEmpty());
}

// Each animation step of the dashed line redraws the whole window.
TEST_F(SelectionTest, dashedOutlineIsNotAnimatedWhileAnotherWindowIsActive)
{
    const auto mark = std::make_shared<DataTextHighlight>();
    mark->setPage(page().page());
    mark->setBounds({100, 200, 200, 220});
    mark->setRegions({mark->bounds().toQuadrilateral()});
    mark->setColor(ColorPalette::yellow);
    mark->setAppearance(DataAppearance::from(*mark));
    add(mark);
    tap({150, 90});
    int frames = 0;
    const QObject counter; // disconnects the signal at the end of the test
    QObject::connect(&desk.window, &QQuickWindow::frameSwapped, &counter, [&] { ++frames; });
    const auto framesInAWhile = [&] {
        frames = 0;
        QTest::qWait(200);
        return frames;
    };
    const auto areRunning = [&] { return framesInAWhile() > 3; };
    EXPECT_TRUE(waitUntil(areRunning));
    {
        QWindow other;
        other.show();
        other.requestActivate();
        EXPECT_TRUE(waitUntil([&] { return framesInAWhile() == 0; }));
    }
    desk.window.requestActivate();
    EXPECT_TRUE(waitUntil(areRunning));
}

TEST_F(SelectionTest, tapInsideAnUnfilledShapeDoesNotSelectIt)
{
    const auto frame = addRectangle({50, 50, 200, 200}, ColorPalette::transparent);
    tap({150, 150});
    EXPECT_TRUE(selected.isEmpty());
    tap({55, 150});
    EXPECT_EQ(selected.items(), Selected{frame});
}

TEST_F(SelectionTest, eachDragOfTheFrameIsOneUndoStep)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    tap({200, 110});
    ASSERT_TRUE(frameOn(viewer));
    const Rectangle2D before = rectangle->bounds();
    const auto steps = doc->changeCount.value();
    drag({200, 110}, {220, 140});
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(20, -30), 0.01));
    EXPECT_EQ(doc->changeCount.value(), steps + 1);
    EXPECT_EQ(selected.items(), Selected{rectangle});

    const Rectangle2D moved = rectangle->bounds();
    const QPointF corner(moved.maxX(), 300 - moved.minY());
    drag(corner, corner + QPointF(50, 50));
    EXPECT_NEAR(rectangle->bounds().width() / moved.width(), rectangle->bounds().height() / moved.height(), 0.05);
    EXPECT_NEAR(rectangle->bounds().width(), moved.width() + 50, 2);
    await(doc->undo());
    await(doc->undo());
    EXPECT_TRUE(rectangle->bounds().equals(before, 0.01));
}

TEST_F(SelectionTest, rotatingAGroupBackRestoresItsPosition)
{
    const Selected group{addRectangle({180, 110, 20, 80}, 0), addRectangle({180, 170, 100, 20}, 0)};
    selected.addRange(group);
    settle();
    const Rectangle2D before = group[0]->bounds();
    auto* const frame = frameOn(viewer);
    ASSERT_TRUE(frame);
    const QPointF middle = frame->mapToScene(QPointF(frame->width(), frame->height()) / 2);
    const QPointF top = frame->mapToScene(frame->rotationHandle());
    const QPointF side = middle + QPointF(middle.y() - top.y(), 0);
    drag(top, side);
    EXPECT_FALSE(group[0]->bounds().equals(before, 10));
    drag(side, top);
    EXPECT_TRUE(group[0]->bounds().equals(before, 0.5));

    drag(top, 2 * middle - top); // turns the group upside down, which keeps its bounds
    EXPECT_FALSE(group[0]->bounds().equals(before, 10));
    await(doc->undo());
    settle();
    EXPECT_LT(frame->mapToScene(frame->rotationHandle()).y(), middle.y());
}

TEST_F(SelectionTest, twoFingersZoomOnASelection)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    const Rectangle2D before = rectangle->bounds();
    tap({200, 110});
    const double scale = viewer.displayScale();
    desk.fingers().press(1, {150, 110}, &desk.window).press(2, {250, 110}, &desk.window).commit();
    desk.fingers().move(1, {100, 110}, &desk.window).move(2, {300, 110}, &desk.window).commit();
    desk.frame();
    desk.fingers().release(1, {100, 110}, &desk.window).release(2, {300, 110}, &desk.window).commit();
    settle();
    EXPECT_NEAR(viewer.displayScale(), 2 * scale, 0.01);
    EXPECT_EQ(rectangle->bounds(), before);

    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 2, 0xFF000000)));
    selected.replace(0, rectangle); // selects it although a pen is active, as after pasting
    desk.fingers().press(1, {150, 110}, &desk.window).press(2, {250, 110}, &desk.window).commit();
    desk.fingers().release(1, {150, 110}, &desk.window).release(2, {250, 110}, &desk.window).commit();
    draw({{200, 110}, {220, 110}});
    settle();
    EXPECT_EQ(annotations().size(), 1); // the pen still moves the selection
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(10, 0), 0.01));
}

TEST_F(SelectionTest, penMovesANewSelectionOnceAndThenWritesOnIt)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    const Rectangle2D before = rectangle->bounds();
    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 2, 0xFF000000)));
    selected.add(rectangle); // selects it although a pen is active, as after pasting
    draw({{200, 110}}); // a tap does not move anything
    draw({{200, 110}, {220, 110}});
    settle();
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(20, 0), 0.01));
    EXPECT_EQ(annotations().size(), 1);

    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 2, 0xFF000000)));
    draw({{200, 110}, {220, 110}});
    settle();
    EXPECT_EQ(annotations().size(), 2);
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(20, 0), 0.01));
    EXPECT_TRUE(selected.isEmpty());

    for (const bool isByPen : {true, false}) { // after the user has moved the selection, the pen draws on it again
        selected.add(rectangle);
        isByPen ? draw({{200, 110}, {220, 110}}) : drag({200, 110}, {220, 110});
        settle();
        draw({{200, 110}, {220, 110}});
        settle();
    }
    EXPECT_EQ(annotations().size(), 4);
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(60, 0), 0.01));
}

TEST_F(SelectionTest, penWritesOnASelectionThatItsPalmHasTouched)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    const Rectangle2D before = rectangle->bounds();
    selected.add(rectangle);
    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 2, 0xFF000000)));
    desk.fingerDown(1, {250, 130});
    draw({{200, 110}, {220, 110}});
    desk.fingerUp(1, {250, 130});
    settle();
    EXPECT_EQ(annotations().size(), 2);
    EXPECT_EQ(rectangle->bounds(), before);
}

TEST_F(SelectionTest, shortDragMovesTheSelectionWithoutDeselectingIt)
{
    const auto rectangle = addRectangle({100, 60, 200, 100}, ColorPalette::red);
    tap({200, 110});
    const Rectangle2D before = rectangle->bounds();
    drag({200, 110}, {204, 110});
    EXPECT_TRUE(rectangle->bounds().equals(before + Point2D(4, 0), 0.01));
    EXPECT_EQ(selected.items(), Selected{rectangle});
    tap({200, 110});
    EXPECT_EQ(selected.items(), Selected{rectangle});
    tap({350, 280});
    EXPECT_TRUE(selected.isEmpty());
}

TEST_F(SelectionTest, draggedLineIsHitAtItsNewPosition)
{
    const auto line = add(DataLine::createNew(page().page(), Line2D(100, 150, 200, 150), LineEndStyle::None,
        LineEndStyle::None, 2, ColorPalette::red, 0, nullptr));
    tap({150, 150});
    drag({200, 150}, {200, 250});
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    tap({350, 20});
    tap({180, 230});
    EXPECT_EQ(selected.items(), Selected{line});
}

TEST_F(SelectionTest, annotationsAreLoadedBeforeTheFirstTapOnAPage)
{
    const auto second = await(doc->addAnnotation(
        DataRectangle::createNew(doc->getPage(2), {50, 50, 350, 250}, 2, ColorPalette::blue, ColorPalette::red)));
    auto& next = *viewer.pages()[1];
    ASSERT_TRUE(waitUntil([&] { return next.isDrawReady(); })) << "pages near the view must be prepared";
    viewer.layout()->goTo(2, PageFitMode::Zoom, false);
    ASSERT_TRUE(waitUntil([&] { return next.page()->viewportsChanged.hasSubscribers(); }))
        << "the annotations are not being loaded";
    ASSERT_TRUE(waitUntil([&] { return next.content()->isComplete(); }));
    tap({200, 150});
    EXPECT_EQ(selected.items(), Selected{second});
}

TEST_F(SelectionTest, selectionAreaIsUpdatedAtTheEndOfAJump)
{
    selected.add(addRectangle({100, 60, 200, 100}, ColorPalette::red));
    QRectF reported;
    QObject watch;
    QObject::connect(
        &viewer, &DocumentViewer::selectionAreaChanged, &watch, [&] { reported = viewer.selectionArea(); });
    const double before = viewer.selectionArea().top();
    viewer.layout()->goTo({0, 100}, true);
    EXPECT_TRUE(waitUntil([&] { return reported.top() == before - 100; }));
}

TEST_F(SelectionTest, endsOfARotatedLineCanBeDragged)
{
    const auto line = std::dynamic_pointer_cast<IPdfLine>(add(DataLine::createNew(page().page(),
        Line2D(100, 150, 200, 150), LineEndStyle::None, LineEndStyle::None, 2, ColorPalette::red, 0, nullptr)));
    await(doc->transformElements({line}, Matrix2D::createRotation(Angle::fromDegrees(90), {150, 150})));
    settle();
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    tap({150, 150});
    drag({150, 200}, {190, 200});
    const Rectangle2D bounds = line->bounds(); // from 150, 200 to 190, 100
    EXPECT_NEAR(bounds.minX(), 150, 2);
    EXPECT_NEAR(bounds.maxX(), 190, 2);
    EXPECT_NEAR(bounds.height(), 100, 3);
}

TEST_F(SelectionTest, rotationHandleIsAboveTheUprightText)
{
    const auto addText = [&] {
        return add(DataFreeText::createNew(page().page(), "Text", {100, 100, 200, 200}, 12, ColorPalette::black));
    };
    const auto lying = addText();
    await(doc->rotatePages({{1}, PageRotation::Clockwise90, RotationDirection::Clockwise}));
    for (const auto& [text, top] : {std::pair(lying, QPointF(1, 0)), {addText(), QPointF(0, -1)}}) {
        selected.clear();
        selected.add(text);
        const SelectionVisual* const frame = frameOn(viewer);
        ASSERT_TRUE(frame);
        const QPointF direction =
            frame->mapToScene(frame->rotationHandle()) - frame->mapToScene(frame->frame().center());
        EXPECT_LT(QLineF(direction / std::hypot(direction.x(), direction.y()), top).length(), 0.01);
    }
}

TEST_F(SelectionTest, selectionCanBeDraggedToAnotherPage)
{
    viewer.setDisplayScale(0.4);
    viewer.layout()->stop();
    const auto one = addRectangle({50, 50, 100, 100}, ColorPalette::red);
    const auto two = addRectangle({200, 50, 100, 100}, ColorPalette::red);
    const auto record = std::make_shared<DataTextHighlight>();
    record->setPage(page().page());
    record->setBounds({50, 120, 300, 140});
    record->setRegions({record->bounds().toQuadrilateral()});
    const auto mark = add(record); // text markup stays with its text
    selected.addRange({one, mark, two});
    const auto place = [&](const Point2D& point, int number) {
        return toQt(viewer.transformPagePointToDocViewPoint(point, number));
    };
    drag(place({100, 200}, 1), place({100, 200}, 2));
    EXPECT_EQ(one->page()->pageNumber(), 2);
    EXPECT_EQ(two->page()->pageNumber(), 2);
    EXPECT_NEAR(two->bounds().minX() - one->bounds().minX(), 150, 0.1);
    EXPECT_EQ(mark->page()->pageNumber(), 1);
    EXPECT_EQ(selected.items(), (Selected{one, two}));
}

TEST_F(SelectionTest, selectingOnAnotherPageDeselectsTheOthers)
{
    const auto first = addRectangle({50, 50, 100, 100}, ColorPalette::red);
    const auto second = await(doc->addAnnotation(
        DataRectangle::createNew(doc->getPage(2), {50, 50, 100, 100}, 2, ColorPalette::blue, ColorPalette::red)));
    selected.add(first);
    selected.add(second);
    EXPECT_TRUE(waitUntil([&] { return selected.items() == Selected{second}; }));
    await(doc->deleteElements({second}));
    EXPECT_TRUE(waitUntil([&] { return selected.isEmpty(); }));
}

// In a table of contents, the distance between links is smaller than the width of a finger.
TEST_F(SelectionTest, tapFollowsTheNearestLink)
{
    doc = openNew(4, [](rudu::PDFDoc& pdf) {
        pdf.page(1).obj().put("MediaBox", Rectangle2D(0, 0, 400, 300));
        for (int chapter = 2; chapter <= 4; ++chapter) {
            const double y = 224 - 12 * chapter;
            rudu::Annot link = pdf.createAnnot(rudu::AnnotType::Link, {50, y, 350, y + 10});
            link.obj().put("Dest", rudu::Destination::createFit(pdf.page(chapter)).obj());
            pdf.page(1).appendAnnot(link);
        }
    });
    viewer.setDocument(doc);
    show();
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    std::vector<int> followed;
    const auto events = handler.linkFollowed.subscribe(
        [&](const PageDestination& destination) { followed.push_back(destination.pageNumber); });
    const auto touch = [&](const QPoint& place) {
        desk.fingerDown(1, place);
        desk.fingerUp(1, place);
    };
    tap({100, 107});
    tap({100, 107});
    EXPECT_EQ(followed, (std::vector{3, 3}));
    tap({100, 130}); // misses the last link by a few pixels
    EXPECT_EQ(followed.size(), 2U);
    touch({100, 107});
    touch({250, 130}); // a finger may miss the link
    EXPECT_EQ(followed, (std::vector{3, 3, 3, 4}));
}

// Music engraving programs link each note of a score to its line in the source file.
TEST_F(SelectionTest, textEditLinksOfMusicNotationAreIgnored)
{
    doc = openNew(1, [](rudu::PDFDoc& pdf) {
        pdf.page(1).obj().put("MediaBox", Rectangle2D(0, 0, 400, 300));
        const auto addLink = [&](double x, const QByteArray& address) {
            rudu::Annot link = pdf.createAnnot(rudu::AnnotType::Link, {x, 190, x + 20, 210});
            rudu::Obj action = link.obj().put("A", rudu::NewDict());
            action.put("S", rudu::Name{"URI"});
            action.put("URI", address);
            pdf.page(1).appendAnnot(link);
        };
        addLink(100, "textedit:///home/anna/song.ly:127:6:7");
        addLink(200, "https://example.org");
    });
    viewer.setDocument(doc);
    show();
    ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    tap({110, 100});
    EXPECT_EQ(context.notices, QStringList());
    tap({210, 100}); // links cannot be opened in this test, so there is a notice
    EXPECT_EQ(context.notices.size(), 1);
}

constexpr int isCombo = 1 << 17;

// Page with text and a form. One of the fields is rotated.
class FilledPageTest : public SelectionTest {
protected:
    FilledPageTest()
    {
        doc = openNew(1, addContent);
        viewer.setDocument(doc);
        show();
        EXPECT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    }

    static void addContent(rudu::PDFDoc& pdf)
    {
        rudu::Obj page = pdf.page(1).obj();
        page.put("MediaBox", Rectangle2D(0, 0, 400, 300));
        rudu::Obj font = page.put("Resources", rudu::NewDict()).put("Font", rudu::NewDict()).put("F", rudu::NewDict());
        font.put("Type", rudu::Name{"Font"});
        font.put("Subtype", rudu::Name{"Type1"});
        font.put("BaseFont", rudu::Name{"Helvetica"});
        page.put("Contents", pdf.createStream("BT /F 20 Tf 50 250 Td (one two three) Tj ET"));
        addWidget(pdf, 1, {50, 100, 150, 120}, "Tx", "name");
        addWidget(pdf, 1, {200, 50, 220, 150}, "Tx", "side").obj().put("MK", rudu::NewDict()).put("R", 90);
        constexpr int isRadio = 1 << 15;
        const rudu::Obj colour = addParentField(pdf, "Btn", "colour", isRadio);
        for (const char* const state : {"red", "blue"}) {
            const double x = state[0] == 'r' ? 50 : 80;
            rudu::Annot button = addWidget(pdf, 1, {x, 20, x + 20, 40}, "Btn", {}, isRadio, colour);
            rudu::Obj states = button.obj().put("AP", rudu::NewDict()).put("N", rudu::NewDict());
            for (const char* const name : {state, "Off"})
                states.put(name, pdf.createStream("0 0 10 10 re f")).put("BBox", Rectangle2D(0, 0, 10, 10));
        }
        constexpr int isMultiline = 1 << 12;
        rudu::Annot remarks = addWidget(pdf, 1, {250, 100, 390, 150}, "Tx", "remarks", isMultiline);
        remarks.obj().put("MK", rudu::NewDict()).put("BC", rudu::NewArray()).append(0.5); // border color
        addTowns(pdf, {250, 160, 390, 220}, 0);
    }
    // Replaces the document by one with another form.
    void openForm(int pageCount, const std::function<void(rudu::PDFDoc&)>& addFields)
    {
        viewer.setDocument(nullptr);
        await(doc->dispose());
        doc = openNew(pageCount, [&](rudu::PDFDoc& pdf) {
            for (int number = 1; number <= pageCount; ++number)
                pdf.page(number).obj().put("MediaBox", Rectangle2D(0, 0, 400, 300));
            addFields(pdf);
        });
        viewer.setCurrentPage(1);
        viewer.setScrollOffset({});
        viewer.setDocument(doc);
        show();
        ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    }
    static void addTowns(rudu::PDFDoc& pdf, const Rectangle2D& place, int flags)
    {
        rudu::Annot towns = addWidget(pdf, 1, place, "Ch", "town" + QString::number(flags), flags);
        rudu::Obj options = towns.obj().put("Opt", rudu::NewArray());
        for (const char* const town : {"Aix", "Bonn", "Cork"})
            options.append(QString::fromLatin1(town));
        towns.obj().put("V", QStringLiteral("Aix"));
    }
    template <class T> std::shared_ptr<T> field(int index) const
    {
        return std::dynamic_pointer_cast<T>(annotations().at(static_cast<std::size_t>(index)));
    }
    void type(const char* text)
    {
        for (const char* letter = text; *letter; ++letter)
            QTest::keyClick(&desk.window, *letter);
    }
    QRectF focusedPlace() const
    {
        const QQuickItem* const item = desk.window.activeFocusItem();
        return item->mapRectToScene({QPointF(), item->size()});
    }
};

TEST_F(FilledPageTest, doubleTapSelectsAWordAndGripsExtendIt)
{
    doubleTap({100, 45});
    ASSERT_EQ(selectedText.count(), 1);
    EXPECT_EQ(selectedText.at(0)->toString(), "two");
    const auto dragEnd = [&](double distance, const char* expected) {
        const Point2D end = selectedText.at(0)->elements().back()->caretEnd();
        const QPointF grip(end.x, 300 - end.y + 14);
        drag(grip, grip + QPointF(distance, 0));
        EXPECT_TRUE(waitUntil([&] { return selectedText.count() == 1 && selectedText.at(0)->toString() == expected; }))
            << expected;
    };
    dragEnd(200, "two three");
    dragEnd(-200, "one "); // now the selection ends before its start
    dragEnd(200, "one two three");
    tap({350, 280});
    EXPECT_TRUE(selectedText.isEmpty());
    doubleTap({92, 45}); // between "one" and "two"
    EXPECT_EQ(selectedText.count(), 1);
    doubleTap({300, 90}); // on an empty part of the page
    EXPECT_TRUE(selectedText.isEmpty());
}

TEST_F(FilledPageTest, typedTextIsWrittenOnce)
{
    const auto name = field<IPdfWidgetTextBox>(0);
    tap({100, 190});
    type("Jane");
    EXPECT_EQ(name->text(), "");
    await(viewer.finishOpenEditors());
    EXPECT_EQ(name->text(), "Jane");
    EXPECT_EQ(doc->changeCount.value(), 1);
    tap({350, 280}); // leaves the field
    settle();
    EXPECT_EQ(doc->changeCount.value(), 1);
}

TEST_F(FilledPageTest, textIsNotWrittenIfItIsUnchangedInTheEnd)
{
    tap({300, 170});
    type("x");
    QTest::keyClick(&desk.window, Qt::Key_Backspace);
    await(viewer.finishOpenEditors());
    EXPECT_EQ(doc->changeCount.value(), 0);
    type("a");
    QTest::keyClick(&desk.window, Qt::Key_Return);
    type("b");
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetTextBox>(4)->text(), "a\nb");
}

TEST_F(FilledPageTest, undoRestoresTextThatWasReplacedByAccident)
{
    const auto remarks = field<IPdfWidgetTextBox>(4);
    tap({300, 170});
    for (const char* const text : {"Long", "Long remark", "Another", "Another one"}) {
        if (text == QString("Another"))
            QTest::keySequence(&desk.window, QKeySequence::SelectAll);
        type(text + (text == QString("Another") ? 0 : remarks->text().size()));
        QTest::keyClick(&desk.window, Qt::Key_Home);
        type("X");
        QTest::keySequence(&desk.window, QKeySequence::Undo); // does not revert the replacement
        QTest::keyClick(&desk.window, Qt::Key_End);
        await(viewer.finishOpenEditors());
        EXPECT_EQ(remarks->text(), text);
    }
    for (int i = 0; i < 11; ++i) // not by accident
        QTest::keyClick(&desk.window, Qt::Key_Backspace);
    await(viewer.finishOpenEditors());
    EXPECT_EQ(remarks->text(), "");
    for (const char* const text : {"Long remark", ""}) {
        await(doc->undo());
        EXPECT_EQ(remarks->text(), text);
    }
}

// Line breaks become spaces, because other viewers would omit them in a single-line field.
TEST_F(FilledPageTest, pastedLineBreaksBecomeSpacesInASingleLineField)
{
    tap({100, 190});
    type("CH");
    QTest::keyClick(&desk.window, Qt::Key_Home);
    QGuiApplication::clipboard()->setText(QStringLiteral("Weg 5\n4001 Basel"));
    QTest::keySequence(&desk.window, QKeySequence::Paste);
    type(" ");
    EXPECT_EQ(desk.window.activeFocusItem()->property("text"), "Weg 5 4001 Basel CH");
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "Weg 5 4001 Basel CH");
    for (const char* const text : {"Weg 5 4001 BaselCH", "CH"}) {
        QTest::keySequence(&desk.window, QKeySequence::Undo);
        EXPECT_EQ(desk.window.activeFocusItem()->property("text"), text);
    }
}

TEST_F(FilledPageTest, openingAFieldDoesNotChangeItsText)
{
    const auto text = field<IPdfWidgetTextBox>(4);
    const QString foreign = QStringLiteral("a\rb\r\nc\u2028d\u2029e\u00A0f");
    await(doc->updateTextBox(text, foreign));
    tap({300, 170});
    await(viewer.finishOpenEditors());
    EXPECT_EQ(doc->changeCount.value(), 1);
    EXPECT_EQ(text->text(), foreign);
}

TEST_F(FilledPageTest, penWritesOnAFieldThatIsBeingEdited)
{
    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 3, 0)));
    ASSERT_TRUE(viewer.enterForm());
    type("Jane");
    const auto before = annotations().size();
    desk.pen(QEvent::TabletMove, {60, 190}, Qt::NoButton);
    desk.frame();
    settle();
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "Jane");
    draw({{60, 190}, {140, 190}});
    settle();
    EXPECT_EQ(annotations().size(), before + 1);
}

TEST_F(FilledPageTest, fieldCanBeTappedNextToItsText)
{
    const QPointF empty(340, 175); // far from the border and the text
    for (const char* const text : {"a", "b"}) {
        tap(empty);
        type(text);
        tap({20, 280}); // leaves the field
        settle();
        ASSERT_TRUE(waitUntil([&] { return page().content()->isComplete(); }));
    }
    EXPECT_EQ(field<IPdfWidgetTextBox>(4)->text().size(), 2);
}

TEST_F(FilledPageTest, optionsOfAListCanBeTappedAndSelectedByKeys)
{
    const auto towns = field<IPdfWidgetComboBox>(5);
    tap({300, 130});
    desk.frame();
    tap({300, 103}); // selects the second option
    settle();
    EXPECT_EQ(towns->selected(), std::vector<QString>{"Bonn"});
    QTest::keyClick(&desk.window, Qt::Key_Down);
    settle();
    EXPECT_EQ(towns->selected(), std::vector<QString>{"Cork"});
}

TEST_F(FilledPageTest, readOnlyFieldsCannotBeChanged)
{
    constexpr int isReadOnly = 1;
    openForm(1, [](rudu::PDFDoc& pdf) {
        addWidget(pdf, 1, {50, 250, 150, 270}, "Tx", "text", isReadOnly);
        addWidget(pdf, 1, {50, 200, 70, 220}, "Btn", "tick", isReadOnly);
        addTowns(pdf, {50, 100, 150, 160}, isReadOnly);
        addTowns(pdf, {50, 60, 150, 80}, isReadOnly | isCombo);
    });
    for (const double y : {40, 90, 183, 230}) {
        for (int i = 0; i < 2; ++i) { // the first tap enters the form
            tap({60, y});
            desk.frame();
        }
        type("B");
        QTest::keyClick(&desk.window, Qt::Key_Down);
        QTest::keyClick(&desk.window, Qt::Key_Space);
        await(viewer.finishOpenEditors());
        settle();
        EXPECT_EQ(doc->changeCount.value(), 0) << y;
    }
    EXPECT_TRUE(context.notices.isEmpty()); // the program did not try to change the fields
}

TEST_F(FilledPageTest, tabMovesBetweenFields)
{
    tap({100, 190});
    type("Jane");
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    type("left");
    QTest::keyClick(&desk.window, Qt::Key_Backtab);
    type("Joan"); // replaces the existing text
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "Joan");
    EXPECT_EQ(field<IPdfWidgetTextBox>(1)->text(), "left");
}

// The document undoes edits from earlier visits of a field, because other fields may have changed since.
TEST_F(FilledPageTest, textControlOnlyUndoesEditsSinceItGotTheFocus)
{
    const auto isUndoKeyUsed = [this] {
        QKeyEvent undo(QEvent::ShortcutOverride, Qt::Key_Z, Qt::ControlModifier);
        undo.ignore();
        QCoreApplication::sendEvent(&desk.window, &undo);
        return undo.isAccepted();
    };
    for (const QPointF field : {QPointF(100, 190), QPointF(300, 170)}) { // a single line and several lines
        tap(field);
        type("Ana");
        EXPECT_TRUE(isUndoKeyUsed());
        QTest::keyClick(&desk.window, Qt::Key_Tab);
        EXPECT_FALSE(isUndoKeyUsed());
        QTest::keyClick(&desk.window, Qt::Key_Backtab);
        EXPECT_FALSE(isUndoKeyUsed());
        EXPECT_EQ(desk.window.activeFocusItem()->property("selectedText"), "Ana");
    }
}

TEST_F(FilledPageTest, documentRedoesTextThatWasUndoneInAField)
{
    desk.window.requestActivate();
    for (const auto& [index, place] : {std::pair(0, QPointF(100, 190)), std::pair(4, QPointF(300, 170))}) {
        const auto text = field<IPdfWidgetTextBox>(index);
        tap(place);
        type("Ana");
        QTest::keyClick(&desk.window, Qt::Key_Home);
        type("X");
        for (const char* const rest : {"Ana", ""}) {
            QTest::keySequence(&desk.window, QKeySequence::Undo);
            await(viewer.finishOpenEditors());
            EXPECT_EQ(text->text(), rest);
        }
        tap({350, 280}); // leaves the field, which then loses its own history
        settle();
        await(doc->redo());
        EXPECT_EQ(text->text(), "XAna");

        tap(place);
        QTest::keyClick(&desk.window, Qt::Key_End);
        type("bel");
        QTest::keyClick(&desk.window, Qt::Key_Backspace);
        QTest::keySequence(&desk.window, QKeySequence::Undo);
        type("s");
        tap({350, 280});
        settle();
        await(doc->redo()); // has no effect, because the user has continued typing
        EXPECT_EQ(text->text(), "XAnabels");

        tap(place);
        QTest::keyClick(&desk.window, Qt::Key_End);
        QTest::keyClick(&desk.window, Qt::Key_Left);
        await(doc->undo());
        settle();
        type("-");
        EXPECT_EQ(desk.window.activeFocusItem()->property("text"), "XAn-a");
    }
}

// During a long save, edits of several fields may be pending.
TEST_F(FilledPageTest, undoneTextDoesNotReturnIfTheNextFieldIsWrittenMeanwhile)
{
    desk.window.requestActivate();
    tap({100, 190});
    auto edits = await(doc->lockEdits());
    type("Ana");
    QTest::keySequence(&desk.window, QKeySequence::Undo);
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    type("Lee");
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    edits.release();
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "");
    EXPECT_EQ(field<IPdfWidgetTextBox>(1)->text(), "Lee");
}

TEST_F(FilledPageTest, nextFieldIsWrittenEvenIfTheLastOneIsDelayed)
{
    tap({100, 190});
    type("Jane");
    auto edits = await(doc->lockEdits());
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    type("left");
    edits.release();
    EXPECT_TRUE(waitUntil([&] { return field<IPdfWidgetTextBox>(1)->text() == "left"; }));
}

// In a long document, writing the first edit takes seconds. Meanwhile, the user may return to the field.
TEST_F(FilledPageTest, aFieldIsReenteredWhileItsTextIsBeingWritten)
{
    tap({100, 190});
    type("Jane");
    auto edits = await(doc->lockEdits());
    tap({20, 280}); // leaves the field
    desk.frame();
    tap({100, 190});
    type("t");
    edits.release();
    await(viewer.finishOpenEditors());
    EXPECT_TRUE(waitUntil([&] { return field<IPdfWidgetTextBox>(0)->text() == "Janet"; }))
        << field<IPdfWidgetTextBox>(0)->text().toStdString();
}

TEST_F(FilledPageTest, finishingWaitsForTheTextOfAFieldThatWasJustLeft)
{
    tap({100, 190});
    type("Jane");
    auto edits = await(doc->lockEdits());
    viewer.hideAllForms();
    const auto finishing = viewer.finishOpenEditors();
    edits.release();
    await(finishing);
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "Jane");
}

TEST_F(FilledPageTest, tabWorksInAFieldWhoseTextCouldNotBeWritten)
{
    auto failure = field<IPdfWidgetTextBox>(0)->modified.subscribe(
        [](const auto&) { throw InvalidOperationError("The field cannot be written."); });
    tap({100, 190});
    type("Jane");
    const auto* const control = desk.window.activeFocusItem();
    viewer.hideAllForms();
    EXPECT_FALSE(control->isEnabled());
    // The control remains, because its text could not be written.
    ASSERT_TRUE(waitUntil([&] { return control->isEnabled(); }));
    failure.reset();
    tap({100, 190});
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    ASSERT_TRUE(waitUntil([&] { return desk.window.activeFocusItem() != control; }));
    type("left");
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "Jane");
    EXPECT_EQ(field<IPdfWidgetTextBox>(1)->text(), "left");
}

TEST_F(FilledPageTest, documentIsUnsavedWhileAFieldIsBeingWritten)
{
    tap({100, 190});
    type("Jane");
    auto edits = await(doc->lockEdits());
    viewer.hideAllForms();
    QCoreApplication::processEvents();
    EXPECT_TRUE(doc->hasUnsavedChanges.value()) << "the document could be closed without a question";
    edits.release();
}

TEST_F(FilledPageTest, typingContinuesAfterTheFocusReturns)
{
    const FocusKeeper keeper(desk.window);
    for (const QPointF& place : {QPointF(100, 190), QPointF(300, 170)}) { // a single-line and a multiline field
        tap(place);
        type("ab");
        QQuickItem* const field = desk.window.activeFocusItem();
        desk.add({0, 0, 10, 10}).forceActiveFocus(); // simulates a panel or a dialog
        field->forceActiveFocus();
        type("c");
        EXPECT_EQ(field->property("text"), "abc");
    }
}

TEST_F(FilledPageTest, tabMovesToFieldsOnOtherPages)
{
    openForm(3, [](rudu::PDFDoc& pdf) {
        addWidget(pdf, 1, {50, 250, 150, 270}, "Tx", "first");
        addWidget(pdf, 3, {50, 20, 150, 40}, "Tx", "last");
    });
    const auto text = [&](int pageNumber) {
        const auto fields = doc->getPage(pageNumber)->formFields();
        return std::dynamic_pointer_cast<IPdfWidgetTextBox>(fields.at(0))->text();
    };
    ASSERT_TRUE(viewer.enterForm());
    settle(); // waits until the fields of the other pages are loaded
    struct Step {
        Qt::Key key;
        int pageNumber;
        const char* typed;
    };
    for (const auto& [key, pageNumber, typed] :
        {Step{Qt::Key_Tab, 3, "a"}, {Qt::Key_Tab, 1, "b"}, {Qt::Key_Backtab, 3, "c"}}) {
        QTest::keyClick(&desk.window, key);
        type(typed);
        await(viewer.finishOpenEditors());
        EXPECT_EQ(text(pageNumber), typed);
        EXPECT_TRUE(waitUntil([&] { return QRectF(0, 0, 400, 300).contains(focusedPlace()); })) << typed;
    }
}

TEST_F(FilledPageTest, focusedFieldStaysVisibleAboveTheOnScreenKeyboard)
{
    openForm(3, [](rudu::PDFDoc& pdf) { addWidget(pdf, 1, {50, 20, 150, 40}, "Tx", "last"); });
    ASSERT_TRUE(viewer.enterForm());
    for (const double height : {270, 120}) { // the keyboard covers half of the field, or all of it
        viewer.setHeight(height);
        EXPECT_TRUE(waitUntil([&] { return QRectF(0, 0, 400, height).contains(focusedPlace()); })) << height;
    }

    viewer.setCurrentPage(3); // the user continues to read on another page
    viewer.setHeight(300);
    settle();
    EXPECT_EQ(viewer.currentPage(), 3);
}

// An on-screen keyboard must not change the scale of a fitted page, because the page would shrink while the user types
// on it.
TEST_F(FilledPageTest, onScreenKeyboardDoesNotChangeTheScale)
{
    openForm(3, [](rudu::PDFDoc& pdf) {
        for (const int number : {2, 3})
            addWidget(pdf, number, {50, 20, 150, 40}, "Tx", "text");
    });
    for (const auto mode : {DocLayoutMode::SingleContinuous, DocLayoutMode::Single}) {
        viewer.setDocLayoutMode(mode);
        viewer.setFitMode(PageFitMode::FitPage);
        viewer.navigateTo(2, false);
        viewer.layout()->stop();
        const double scale = viewer.displayScale();
        const Point2D place = viewer.scrollOffset();
        ASSERT_TRUE(waitUntil([&] { return viewer.enterForm(); })) << int(mode);
        viewer.setHeight(120);
        EXPECT_TRUE(waitUntil([&] { return QRectF(0, 0, 400, 120).contains(focusedPlace()); })) << int(mode);
        EXPECT_EQ(viewer.displayScale(), scale) << int(mode);
        viewer.setHeight(300);
        EXPECT_EQ(viewer.displayScale(), scale) << int(mode);
        EXPECT_TRUE(viewer.scrollOffset().equalTo(place, 0.5)) << int(mode);

        viewer.setHeight(120);
        viewer.forceActiveFocus(); // the field loses the focus while the view is still small
        EXPECT_TRUE(waitUntil([&] { return viewer.displayScale() < scale / 2; })) << int(mode);
        viewer.setHeight(300);

        ASSERT_TRUE(viewer.enterForm()) << int(mode);
        viewer.setHeight(120);
        settle();
        QTest::keyClick(&desk.window, Qt::Key_Tab); // to the field on page 3
        EXPECT_TRUE(waitUntil([&] { return viewer.currentPage() == 3; })) << int(mode);
        EXPECT_EQ(viewer.displayScale(), scale) << int(mode);
        viewer.setHeight(300);
        settle();
    }
}

TEST_F(FilledPageTest, changesOfPagesDoNotCorruptTheFieldBeingEdited)
{
    using Numbers = std::vector<quint32>;
    struct Case {
        const char* meanwhile;
        std::function<Task<>()> happen;
        const char* texts; // expected texts of the fields on all pages
    };
    const std::array cases{
        Case{"its page is deleted", [this] { return doc->deletePages(PagesDeleteArgs({1})); }, ","},
        Case{"its page is rotated",
            [this] { return doc->rotatePages({{1}, PageRotation::Clockwise90, RotationDirection::Clockwise}); }, "a,,"},
        Case{"its page is flattened", [this] { return doc->flattenAnnotations(1, true); }, ","},
        Case{"another page is deleted", [this] { return doc->deletePages(PagesDeleteArgs({2})); }, "ab,"},
        Case{"a page is inserted before", [this] { return doc->createPages({1, 1, {400, 300}, ColorComponents()}); },
            "ab,,"},
        Case{"the pages are moved", [this] { return doc->reorderPages({Numbers{1, 2, 3}, Numbers{3, 1, 2}}); }, ",ab,"},
        Case{"another tab is shown",
            [this] {
                viewer.setDocument(nullptr);
                viewer.setDocument(doc);
                return completedTask();
            },
            "a,,"},
    };
    for (const auto& [meanwhile, happen, expected] : cases) {
        openForm(3, [](rudu::PDFDoc& pdf) {
            for (int number = 1; number <= 3; ++number)
                addWidget(pdf, number, {50, 250, 150, 270}, "Tx", QString::number(number));
        });
        ASSERT_TRUE(viewer.enterForm());
        type("a");
        await(happen());
        settle();
        type("b");
        EXPECT_NO_THROW(await(doc->openEditors.finish())) << meanwhile; // otherwise, the document could never be saved
        QStringList texts;
        for (const auto& page : doc->getPages())
            for (const auto& widget : page->formFields())
                texts << std::dynamic_pointer_cast<IPdfWidgetTextBox>(widget)->text();
        EXPECT_EQ(texts.join(','), expected) << meanwhile;
        EXPECT_EQ(context.notices, QStringList()) << meanwhile;
    }
}

TEST_F(FilledPageTest, fingerScrollsOnAFieldWithoutFocus)
{
    openForm(2, [](rudu::PDFDoc& pdf) {
        addWidget(pdf, 1, {50, 250, 150, 270}, "Tx", "first");
        addWidget(pdf, 1, {50, 20, 350, 200}, "Tx", "second");
    });
    ASSERT_TRUE(viewer.enterForm());
    settle();
    desk.fingerDown(1, {200, 250});
    for (const int y : {230, 200, 170, 150}) {
        desk.fingerMove(1, {200, y});
        desk.frame();
    }
    desk.fingerUp(1, {200, 150});
    EXPECT_GT(viewer.scrollOffset().y, 50);
}

TEST_F(FilledPageTest, textBeyondTheMaximumLengthIsNotTruncated)
{
    for (const int flags : {0, 1 << 12}) { // single-line and multiline
        openForm(1, [flags](rudu::PDFDoc& pdf) {
            rudu::Obj field = addWidget(pdf, 1, {50, 200, 150, 270}, "Tx", "text", flags).obj();
            field.put("MaxLen", 2);
            field.put("V", QStringLiteral("abcdef"));
        });
        ASSERT_TRUE(viewer.enterForm());
        QTest::keyClick(&desk.window, Qt::Key_End);
        QTest::keyClick(&desk.window, Qt::Key_Left);
        type("x");
        QTest::keyClick(&desk.window, Qt::Key_Backspace);
        await(viewer.finishOpenEditors());
        EXPECT_EQ(field<IPdfWidgetTextBox>(0)->text(), "abcdf") << flags;
        await(doc->undo());
        settle();
        EXPECT_EQ(desk.window.activeFocusItem()->property("text"), "abcdef") << flags;
    }
}

TEST_F(FilledPageTest, textThatIsTooLongCanBeUndone)
{
    openForm(1, [](rudu::PDFDoc& pdf) {
        addWidget(pdf, 1, {50, 200, 150, 270}, "Tx", "text", 1 << 12).obj().put("MaxLen", 5);
    });
    ASSERT_TRUE(viewer.enterForm());
    type("abc");
    QGuiApplication::clipboard()->setText(QStringLiteral("defghi"));
    QTest::keySequence(&desk.window, QKeySequence::Paste);
    type("f");
    QTest::keyClick(&desk.window, Qt::Key_Return);
    for (const auto& [key, text] : {std::pair(QKeySequence::Undo, "abc"), std::pair(QKeySequence::Redo, "abcde")}) {
        QTest::keySequence(&desk.window, key);
        EXPECT_EQ(desk.window.activeFocusItem()->property("text"), text);
    }
}

TEST_F(FilledPageTest, tapsAndKeysSelectSeveralOptionsAndDeselectThem)
{
    constexpr int isMultiSelect = 1 << 21;
    openForm(1, [](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 270}, isMultiSelect); });
    const auto towns = field<IPdfWidgetComboBox>(0);
    using Towns = std::vector<QString>;
    ASSERT_TRUE(viewer.enterForm());
    desk.frame();
    tap({100, 53}); // selects the second option
    settle();
    EXPECT_EQ(towns->selected(), (Towns{"Aix", "Bonn"}));
    QTest::keyClick(&desk.window, Qt::Key_Space);
    QTest::keyClick(&desk.window, Qt::Key_Down);
    QTest::keyClick(&desk.window, Qt::Key_Space);
    settle();
    EXPECT_EQ(towns->selected(), (Towns{"Aix", "Cork"}));
    QTest::keyClick(&desk.window, Qt::Key_Delete);
    settle();
    EXPECT_EQ(towns->selected(), Towns());
}

TEST_F(FilledPageTest, screenReadersAnnounceOptionsSelectedByKeys)
{
    constexpr int isMultiSelect = 1 << 21;
    constexpr int isEditable = 1 << 18;
    static QStringList announced;
    auto& desktop = *QGuiApplicationPrivate::platformIntegration()->accessibility();
    desktop.setActive(true);
    const auto before = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        if (event->type() == QAccessible::ObjectShow) // screen readers read this item
            announced << event->object()->property("text").toString();
    });
    for (const auto& [flags, key, expected] :
        {std::tuple(isMultiSelect, Qt::Key_Space, "not selected Aix"), {isCombo | isEditable, Qt::Key_Down, "Bonn"}}) {
        openForm(1, [flags = flags](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 270}, flags); });
        ASSERT_TRUE(viewer.enterForm());
        desk.frame();
        announced.clear();
        QTest::keyClick(&desk.window, key);
        EXPECT_TRUE(QTest::qWaitFor([&] { return announced == QStringList(expected); }))
            << announced.join('|').toStdString();
    }
    QAccessible::installUpdateHandler(before);
    desktop.setActive(false);
}

TEST_F(FilledPageTest, onlyEditableComboBoxesAcceptFreeText)
{
    constexpr int isEditable = 1 << 18;
    for (const auto& [flags, expected] : {std::pair(isCombo, "Cork"), std::pair(isCombo | isEditable, "Chur")}) {
        openForm(1, [flags = flags](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 220}, flags); });
        ASSERT_TRUE(viewer.enterForm());
        type("Chur");
        await(viewer.finishOpenEditors());
        EXPECT_EQ(field<IPdfWidgetComboBox>(0)->selected(), std::vector<QString>{expected});
    }
}

// Options may contain non-breaking spaces. If the typed text had other spaces, it would not match, and the file would
// lack the option's export value.
TEST_F(FilledPageTest, typedTextSelectsAnOptionWithNonBreakingSpaces)
{
    constexpr int isEditable = 1 << 18;
    const QString amount = QStringLiteral("1\u00A0000");
    openForm(1, [&](rudu::PDFDoc& pdf) {
        addTowns(pdf, {50, 200, 150, 220}, isCombo | isEditable);
        pdf.page(1).annot(0).obj().find("Opt").append(amount);
    });
    ASSERT_TRUE(viewer.enterForm());
    type("1"); // the combo box completes the text
    await(viewer.finishOpenEditors());
    EXPECT_EQ(field<IPdfWidgetComboBox>(0)->selected(), std::vector{amount});
}

TEST_F(FilledPageTest, redoDoesNotTruncateTheOptionOfAComboBox)
{
    constexpr int isEditable = 1 << 18;
    openForm(1, [](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 220}, isCombo | isEditable); });
    ASSERT_TRUE(viewer.enterForm());
    type("Bonn");
    QTest::keySequence(&desk.window, QKeySequence::Undo); // the combo box completes the text again
    await(viewer.finishOpenEditors());
    const auto town = field<IPdfWidgetComboBox>(0)->selected();
    await(doc->redo());
    EXPECT_EQ(field<IPdfWidgetComboBox>(0)->selected(), town);
}

TEST_F(FilledPageTest, typingClosesTheOptionsAndALateInputMethodCommitIsKept)
{
    constexpr int isEditable = 1 << 18;
    openForm(1, [](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 220}, isCombo | isEditable); });
    tap({100, 90});
    auto* const line = desk.window.activeFocusItem();
    ASSERT_TRUE(line && line->parentItem());
    const auto* const options = line->parentItem()->property("popup").value<QObject*>();
    ASSERT_TRUE(options && options->property("visible").toBool());
    type("Chu");
    EXPECT_FALSE(options->property("visible").toBool());
    viewer.forceActiveFocus();
    QInputMethodEvent finished;
    finished.setCommitString("r");
    QCoreApplication::sendEvent(line, &finished);
    await(viewer.finishOpenEditors());
    EXPECT_TRUE(field<IPdfWidgetComboBox>(0)->selected().front().endsWith("Chur"));
}

TEST_F(FilledPageTest, optionsStayOpenUntilAFingerIsLifted)
{
    openForm(1, [](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 220}, isCombo); });
    tap({100, 90});
    const auto* const box = desk.window.activeFocusItem();
    const auto isOpen = [&] { return box->property("popup").value<QObject*>()->property("visible").toBool(); };
    ASSERT_TRUE(isOpen());
    desk.fingerDown(1, {300, 250});
    EXPECT_TRUE(isOpen());
    desk.fingerUp(1, {300, 250});
    EXPECT_FALSE(isOpen());
}

TEST_F(FilledPageTest, caretStaysVisibleInALongText)
{
    tap({300, 170});
    for (int line = 0; line < 9; ++line)
        QTest::keyClick(&desk.window, Qt::Key_Return);
    const QQuickItem* const text = desk.window.activeFocusItem();
    const QRectF caret = text->mapRectToScene(text->property("cursorRectangle").toRectF());
    EXPECT_TRUE(QRectF(250, 150, 140, 50).contains(caret)) << caret.y();
}

// The page itself draws all fields, except for the one that is being edited.
TEST_F(FilledPageTest, onlyTheEditedFieldIsCoveredByItsControl)
{
    viewer.setHighlightForms(true);
    waitForPicture();
    const auto screenBut = [this](const QRect& field) {
        QImage picture = screen();
        QPainter(&picture).fillRect(field.adjusted(-2, -2, 2, 2), Qt::white);
        return picture;
    };
    const QRect name(50, 180, 100, 20);
    const QRect towns(250, 80, 140, 60); // covered by the clickable options
    const auto hide = [&](QImage picture) {
        QPainter(&picture).fillRect(towns, Qt::white);
        return picture;
    };
    const QImage before = hide(screenBut(name));
    const QImage empty = screen().copy(name);
    ASSERT_TRUE(viewer.enterForm());
    settle();
    EXPECT_EQ(hide(screenBut(name)), before);
    type("Jane");
    viewer.endEditing();
    waitForPicture();
    settle();
    EXPECT_EQ(hide(screenBut(name)), before);
    EXPECT_NE(screen().copy(name), empty);
}

TEST_F(FilledPageTest, enterFocusesTheFirstFieldOfThePage)
{
    viewer.forceActiveFocus();
    QTest::keyClick(&desk.window, Qt::Key_Return);
    type("Jane");
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    type("left");
    QTest::keyClick(&desk.window, Qt::Key_Return); // the focus stays in the field
    type("!");
    await(viewer.finishOpenEditors());
    EXPECT_TRUE(field<IPdfWidgetTextBox>(0)->text().contains("Jane"));
    EXPECT_EQ(field<IPdfWidgetTextBox>(1)->text(), "left!");
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    EXPECT_EQ(desk.window.activeFocusItem(), &viewer);
}

TEST_F(FilledPageTest, controlCoversARotatedField)
{
    tap({210, 200});
    const QRectF place = focusedPlace();
    EXPECT_LT(QLineF(place.topLeft(), {200, 150}).length(), 0.5);
    EXPECT_LT(QLineF(place.bottomRight(), {220, 250}).length(), 0.5);
    EXPECT_EQ(desk.window.activeFocusItem()->width(), 100);
}

TEST_F(FilledPageTest, tapNextToFieldsChangesTheNearestOne)
{
    const auto red = field<IPdfWidgetRadioButton>(2);
    tap({105, 270}); // a mouse misses "blue" by 5 page units
    desk.fingerDown(1, {72, 270}); // a finger reaches both, but "red" is nearer
    desk.fingerUp(1, {72, 270});
    EXPECT_TRUE(waitUntil([&] { return red->isSelected(); }));
    settle();
    EXPECT_EQ(doc->changeCount.value(), 1);
}

TEST_F(FilledPageTest, doubleTapNextToAFieldDoesNotChangeIt)
{
    const auto red = field<IPdfWidgetRadioButton>(2);
    tap({72, 270});
    ASSERT_TRUE(waitUntil([&] { return red->isSelected(); }));
    tapAgain({72, 270});
    EXPECT_TRUE(waitUntil([&] { return !red->isSelected(); }));
}

TEST_F(FilledPageTest, quickTapsOnNeighboringFieldsAreNotADoubleTap)
{
    const auto blue = field<IPdfWidgetRadioButton>(3);
    for (const int x : {66, 77}) { // the second tap misses its field by 3 pixels
        desk.fingerDown(1, {x, 270});
        desk.fingerUp(1, {x, 270});
    }
    EXPECT_TRUE(waitUntil([&] { return blue->isSelected(); }));
}

TEST_F(FilledPageTest, aNoteOnASignatureFieldIsNoSignature)
{
    const auto modal = std::make_shared<ModalService>();
    viewer.setModal(modal.get());
    openForm(1, [](rudu::PDFDoc& pdf) { addWidget(pdf, 1, {50, 100, 250, 150}, "Sig", "name"); });
    const QPointF empty(60, 160);
    add(DataNote::createNew(page().page(), {150, 125}, "Sign here"));
    tap(empty);
    const auto dialog = std::dynamic_pointer_cast<SignatureSelectionViewModel>(modal->current().value());
    ASSERT_TRUE(dialog);
    dialog->commandCancel.execute();

    const auto signature = addRectangle({100, 160, 60, 20}, ColorPalette::red);
    tap(empty);
    EXPECT_EQ(selected.items(), Selected{signature});
    viewer.setModal(nullptr);
}

// A palm often touches the screen for a moment before its pen is detected.
TEST_F(FilledPageTest, palmDoesNotUseAForm)
{
    struct Clock : PointerListener { // takes the time from the events, because the pen must use the same clock
        quint64 lastMs = 0;
        void pointerEntered(const PointerSample& sample) override { lastMs = sample.timestampMs; }
    } clock;
    openForm(1, [](rudu::PDFDoc& pdf) {
        rudu::Annot box = addWidget(pdf, 1, {50, 200, 70, 220}, "Btn", "box");
        rudu::Obj states = box.obj().put("AP", rudu::NewDict()).put("N", rudu::NewDict());
        for (const char* const name : {"Yes", "Off"})
            states.put(name, pdf.createStream("0 0 10 10 re f")).put("BBox", Rectangle2D(0, 0, 10, 10));
        addWidget(pdf, 1, {50, 100, 150, 150}, "Sig", "signature");
    });
    PointerHub::listen(viewer, clock);
    const auto box = field<IPdfWidgetCheckBox>(0);
    const QPoint onBox(60, 90);
    const QPoint onSignature(60, 160);
    const auto touch = [&](QPoint place) {
        desk.fingerDown(1, place);
        desk.fingerUp(1, place);
        settle();
    };
    const auto touchWithPalm = [&](QPoint place) {
        touch(place);
        desk.pen(QEvent::TabletMove, {90, 60}, Qt::NoButton, Qt::NoButton, 0, clock.lastMs + 100);
        settle();
        settle(); // also waits until the change was undone
        desk.pen(QEvent::TabletLeaveProximity, {});
        QTest::qWait(600); // touches are ignored for some time after the pen has left
    };
    touchWithPalm(onBox);
    EXPECT_FALSE(box->isChecked());
    touch(onBox);
    EXPECT_TRUE(box->isChecked());
    QTest::qWait(600); // otherwise, the next touch would be a double tap
    touchWithPalm(onBox);
    EXPECT_TRUE(box->isChecked()) << "the check box has the focus";
    for (const bool isChecked : {false, true}) { // quick taps
        touch(onBox);
        EXPECT_EQ(box->isChecked(), isChecked);
    }

    const auto modal = std::make_shared<ModalService>();
    viewer.setModal(modal.get());
    for (int i = 0; i < 2; ++i) { // the second time, the signature field has the focus
        touchWithPalm(onSignature);
        EXPECT_FALSE(modal->current().value());
    }
    touch(onSignature);
    const auto dialog = std::dynamic_pointer_cast<SignatureSelectionViewModel>(modal->current().value());
    ASSERT_TRUE(dialog);
    dialog->commandCancel.execute();
    viewer.setModal(nullptr);
}

// Open options would receive the first stroke of the pen.
TEST_F(FilledPageTest, palmDoesNotOpenTheOptionsOfTheEditedField)
{
    constexpr int isEditable = 1 << 18;
    openForm(1, [](rudu::PDFDoc& pdf) { addTowns(pdf, {50, 200, 150, 220}, isCombo | isEditable); });
    viewer.setTool(std::make_shared<PenToolPressure>(context, Tool::createNew(ToolType::Pen1, 1, 3, 0)));
    ASSERT_TRUE(viewer.enterForm());
    const QPointer options = desk.window.activeFocusItem()->parentItem()->property("popup").value<QObject*>();
    const auto isOpen = [&] { return options && options->property("visible").toBool(); };
    const auto touch = [&](int x) {
        desk.fingerDown(1, {x, 90});
        desk.fingerUp(1, {x, 90});
    };
    touch(60);
    EXPECT_TRUE(waitUntil(isOpen));
    QTest::keyClick(&desk.window, Qt::Key_Escape);
    touch(140); // too far away for a double tap
    desk.pen(QEvent::TabletMove, {90, 60}, Qt::NoButton);
    desk.frame();
    EXPECT_FALSE(waitUntil(isOpen, 500));
}

TEST_F(FilledPageTest, choosingOneRadioButtonClearsTheOther)
{
    const auto red = field<IPdfWidgetRadioButton>(2);
    const auto blue = field<IPdfWidgetRadioButton>(3);
    const auto press = [&](const QPointF& place) {
        desk.mouseDown(place);
        desk.mouseUp(place);
        settle();
    };
    tap({60, 270}); // also enters the form
    EXPECT_TRUE(waitUntil([&] { return red->isSelected(); }));
    press({90, 270});
    EXPECT_TRUE(blue->isSelected());
    EXPECT_FALSE(red->isSelected());
    EXPECT_EQ(doc->changeCount.value(), 2);
}

} // namespace
