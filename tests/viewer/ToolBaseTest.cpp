#include "ToolFixture.h"

#include <document/PageStructureArgs.h>
#include <QQmlComponent>
#include <QQmlEngine>
#include <viewer/tools/EraserTool.h>
#include <viewer/tools/PanTool.h>
#include <viewer/tools/PenToolPressure.h>
#include <viewer/tools/TextSelectTool.h>
#include <viewer/tools/ToolHandlerConverter.h>
#include <viewer/tools/ToolMultiLineBase.h>
#include <viewer/tools/ToolSingleLineBase.h>
#include <viewer/tools/ToolSinglePointBase.h>

namespace {

QString text(const Point2D& point)
{
    return QStringLiteral("%1,%2").arg(qRound(point.x)).arg(qRound(point.y));
}

// Tools that record their calls. Points are in page coordinates.
class LineProbe : public ToolSingleLineBase {
public:
    LineProbe(IAppContext& context, QStringList& calls) : ToolSingleLineBase(context), _calls(calls) { }
    using ToolSingleLineBase::allowEraser;

private:
    void onDragStarted(const Point2D& point) override { _calls << "start " + text(point); }
    void onDragUpdated(const Line2D& line, bool isConstrained) override
    {
        _calls << (isConstrained ? "snap " : "to ") + text(line.point1) + " " + text(line.point2);
    }
    void onDragCompleted() override { _calls << (isEraser() ? "erased" : "done"); }
    void onDragCanceled() override { _calls << "canceled"; }

    QStringList& _calls;
};

class MultiLineProbe : public ToolMultiLineBase {
public:
    MultiLineProbe(IAppContext& context, QStringList& calls) : ToolMultiLineBase(context), _calls(calls) { }

private:
    void onStarted(const std::shared_ptr<ContextDoc>&, const std::shared_ptr<DocumentViewerPage>& page,
        const Point2D& point) override
    {
        _calls << QStringLiteral("page %1 ").arg(page->pageNumber()) + text(point);
    }
    void onPointAdded(const Point2D& point) override { _calls << text(point); }
    void onHovering(const Point2D& point) override { _calls << "over " + text(point); }
    void onCancel() override { _calls << "canceled"; }

    QStringList& _calls;
};

class PointProbe : public ToolSinglePointBase {
public:
    PointProbe(IAppContext& context, QStringList& calls) : ToolSinglePointBase(context), _calls(calls) { }

private:
    void onTapped(const DocumentInput& tap) override
    {
        _calls << QStringLiteral("page %1 ").arg(tap.page()->pageNumber()) + text(tap.pagePoint());
    }

    QStringList& _calls;
};

class ToolBaseTest : public ToolTest {
protected:
    ~ToolBaseTest() override { viewer.setTool(nullptr); }

    template <class T> T& take()
    {
        const auto tool = std::make_shared<T>(context, calls);
        viewer.setTool(tool);
        return *tool;
    }
    static PointerSample sampleAt(const Point2D& point, PointerType type)
    {
        PointerSample sample;
        sample.point = point;
        sample.type = type;
        return sample;
    }
    std::string takeCalls() { return std::exchange(calls, {}).join("; ").toStdString(); }
    // Returns the calls, except for movements between the clicks.
    std::string takeClicks()
    {
        calls.removeIf([](const QString& line) { return line.startsWith("over"); });
        return takeCalls();
    }

    QStringList calls;
};

constexpr auto barrel = Qt::LeftButton | Qt::RightButton;

} // namespace

TEST_F(ToolBaseTest, dragsAreReportedInPageCoordinates)
{
    take<LineProbe>();
    desk.penDown({100, 100});
    desk.penMove({150, 80});
    desk.frame();
    desk.pen(QEvent::TabletMove, {150, 90}, barrel);
    desk.penUp({160, 90}); // some systems report the last movement only with the release
    EXPECT_EQ(takeCalls(), "start 100,200; to 100,200 150,220; snap 100,200 150,210; to 100,200 160,210; done");

    desk.penDown({100, 100});
    viewer.setTool(nullptr);
    EXPECT_EQ(takeCalls(), "start 100,200; canceled");
}

TEST_F(ToolBaseTest, aSecondFingerCancelsTheDrag)
{
    take<LineProbe>().touchEnabledOverride = true;
    desk.fingerDown(1, {100, 100});
    desk.fingerDown(2, {200, 100});
    desk.fingerUp(1, {100, 100});
    desk.fingerUp(2, {200, 100});
    EXPECT_EQ(calls.size(), 2);
    EXPECT_EQ(calls.last(), "canceled");
}

TEST_F(ToolBaseTest, theEraserEndOfAPenErasesWithEveryTool)
{
    const auto pen = Tool::createNew(ToolType::Pen1, 1, 10, ColorPalette::red);
    const std::shared_ptr<IDocumentHandler> tools[] = {std::make_shared<PenToolPressure>(context, pen),
        std::make_shared<LineProbe>(context, calls), std::make_shared<MultiLineProbe>(context, calls)};
    for (const auto& tool : tools) {
        desk.isPenTurned = false;
        viewer.setTool(tools[0]);
        draw({{50, 50}, {100, 50}});
        settle();
        ASSERT_EQ(annotations().size(), 1);
        desk.isPenTurned = true;
        viewer.setTool(tool);
        draw({{75, 50}});
        EXPECT_TRUE(waitUntil([&] { return annotations().empty(); }));
        EXPECT_TRUE(calls.isEmpty());
    }
    auto& own = take<LineProbe>();
    own.allowEraser = true;
    draw({{75, 50}});
    EXPECT_EQ(calls.last(), "erased");
}

TEST_F(ToolBaseTest, clicksAddPointsOnOnePageOnly)
{
    take<MultiLineProbe>();
    desk.penDown({100, 100});
    desk.penUp({100, 100});
    desk.pen(QEvent::TabletMove, {150, 100}, Qt::NoButton, Qt::NoButton, 0);
    desk.frame();
    draw({{200, 100}});
    viewer.setScrollOffset({0, 50}); // the last point is at 200, 50 now
    desk.pen(QEvent::TabletPress, {210, 150}, barrel);
    desk.penUp({210, 150});
    draw({{200, 290}}); // on the next page
    EXPECT_TRUE(calls.contains("over 150,200"));
    EXPECT_EQ(takeClicks(), "page 1 100,200; 200,200; 200,100");

    desk.isPenTurned = true;
    draw({{100, 100}});
    viewer.setTool(nullptr); // does not cancel the shape again
    EXPECT_EQ(takeCalls(), "canceled");
}

TEST_F(ToolBaseTest, twoFingersAddNoPoint)
{
    take<MultiLineProbe>().touchEnabledOverride = true;
    const auto press = [this](const std::vector<QPoint>& points) {
        for (int i = 0; i < int(points.size()); ++i)
            desk.fingerDown(i, points[i]);
        for (int i = 0; i < int(points.size()); ++i)
            desk.fingerUp(i, points[i]);
    };
    press({{100, 100}, {200, 100}});
    press({{100, 100}});
    press({{150, 100}, {250, 100}});
    press({{200, 100}});
    EXPECT_EQ(calls.size(), 2);
}

TEST_F(ToolBaseTest, aShapeIsCanceledWhenItsPageIsGone)
{
    const auto hover = [this] {
        desk.pen(QEvent::TabletMove, {150, 100}, Qt::NoButton, Qt::NoButton, 0);
        desk.frame();
    };
    take<MultiLineProbe>();
    draw({{100, 100}});
    viewer.setDocument(nullptr);
    hover();
    EXPECT_EQ(takeClicks(), "page 1 100,200; canceled");

    viewer.setDocument(doc);
    show();
    draw({{100, 100}});
    await(doc->deletePages(PagesDeleteArgs({1})));
    ASSERT_TRUE(waitUntil([&] { return viewer.pages().size() == 1; }));
    show();
    draw({{200, 100}});
    EXPECT_EQ(takeClicks(), "page 1 100,200; canceled; page 1 200,200");
}

TEST_F(ToolBaseTest, tapsReachTheSelectorOnlyFromFingersThatDoNotDraw)
{
    const DocumentInput pen = DocumentInput::fromTap(viewer, sampleAt({100, 100}, PointerType::Pen));
    const DocumentInput finger = DocumentInput::fromTap(viewer, sampleAt({100, 100}, PointerType::Touch));
    const std::shared_ptr<IDocumentHandler> tools[] = {std::make_shared<EraserTool>(context),
        std::make_shared<LineProbe>(context, calls), std::make_shared<MultiLineProbe>(context, calls),
        std::make_shared<PointProbe>(context, calls)};
    for (const bool isTouchEnabled : {false, true}) {
        viewer.setUseTouchToAnnotate(isTouchEnabled);
        for (const auto& tool : tools) {
            EXPECT_TRUE(tool->processTap(pen));
            EXPECT_EQ(tool->processDoubleTap(finger), isTouchEnabled);
        }
    }
    // Not handled by this tool, because the selector selects the text.
    EXPECT_FALSE(TextSelectTool(context).processDoubleTap(pen));
    EXPECT_EQ(takeCalls(), "page 1 100,200; page 1 100,200; page 1 100,200");
}

TEST_F(ToolBaseTest, thePanToolScrolls)
{
    viewer.setTool(std::make_shared<PanTool>(context));
    desk.penDown({100, 200});
    desk.penMove({100, 150});
    desk.frame();
    desk.penMove({100, 120});
    desk.penUp({100, 120});
    EXPECT_EQ(viewer.scrollOffset(), Point2D(0, 80));
}

TEST_F(ToolBaseTest, toolTypesAreConvertedToHandlers)
{
    const ToolHandlerConverter converter(context);
    const auto convert = [&](ToolType type) { return converter.convert(Tool::createNew(type, 1, 1, 0)); };
    EXPECT_TRUE(std::dynamic_pointer_cast<PenToolPressure>(convert(ToolType::Pen1)));
    EXPECT_TRUE(std::dynamic_pointer_cast<PenToolPressure>(convert(ToolType::Pen2)));
    EXPECT_TRUE(std::dynamic_pointer_cast<EraserTool>(convert(ToolType::Eraser)));
    EXPECT_TRUE(std::dynamic_pointer_cast<PanTool>(convert(ToolType::Pan)));
    for (const auto type : {ToolType::Undo, ToolType::Redo, ToolType::ImageInsertFromCamera,
             ToolType::ImageInsertFromFile, ToolType::SoundInsert})
        EXPECT_EQ(convert(type), nullptr);
    EXPECT_THROW(convert(ToolType(6)), InvalidOperationError);
}

TEST_F(ToolBaseTest, qmlCanSetTheToolOfTheViewer)
{
    ToolHandlerConverter converter(context);
    Observable<std::shared_ptr<Tool>> current;
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData(R"(
        import Quillmark.Viewer
        DocumentViewer {
            required property var converter
            required property var current
            tool: converter.convert(current.value)
        }
    )",
        {});
    const std::unique_ptr<QObject> item(
        component.createWithInitialProperties({{"converter", QVariant::fromValue<QObject*>(&converter)},
            {"current", QVariant::fromValue<QObject*>(&current)}}));
    ASSERT_TRUE(item) << component.errorString().toStdString();
    const auto& shown = *qobject_cast<DocumentViewer*>(item.get());
    EXPECT_EQ(shown.tool(), nullptr);
    current.set(Tool::createNew(ToolType::Pan, 1, 1, 0));
    EXPECT_TRUE(std::dynamic_pointer_cast<PanTool>(shown.tool()));
}
