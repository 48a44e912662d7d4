#include <support/Desk.h>
#include <toolkit/DialGesture.h>
#include <toolkit/PathCapture.h>
#include <toolkit/PointerStateManager.h>

namespace {

// Records the signals of a drag gesture, with their kind and the distance of the drag.
struct DragLog {
    explicit DragLog(DragGesture& drag)
        : subscriptions{note(drag.dragStarted, 's'), note(drag.dragDelta, 'd'), note(drag.dragCompleted, 'c'),
              note(drag.dragCanceled, 'x')}
    {
    }

    Subscription note(const Event<const DragGestureArgs&>& event, char kind)
    {
        return event.subscribe([this, kind](const DragGestureArgs& args) {
            kinds += kind;
            last = args;
            if (kind == 'd')
                way = way + args.delta();
        });
    }

    std::string kinds;
    DragGestureArgs last;
    Point2D way;
    std::array<Subscription, 4> subscriptions;
};

// Records the calls, and moves each point down by 10.
class Ruler : public IInputTransformer {
public:
    void start(const PointerInput&) override { calls += 's'; }
    void end() override { calls += 'e'; }
    PointerInput transform(const PointerInput& input) override
    {
        calls += 't';
        PointerInput result = input;
        result.point.y += 10;
        return result;
    }

    std::string calls;
};

} // namespace

TEST(DragGesture, firstDeltaIncludesTheDeadZone)
{
    Desk desk;
    auto& knob = desk.add({100, 100, 50, 50});
    DragGesture drag(knob, knob);
    drag.penSnapThreshold = 25;
    DragLog log(drag);

    desk.penDown({110, 110});
    EXPECT_EQ(log.last.start, Point2D(10, 10));
    for (const double x : {134.0, 110.0}) {
        desk.penMove({x, 110});
        desk.frame();
    }
    EXPECT_EQ(log.kinds, "s");
    desk.penMove({135, 110});
    desk.frame();
    desk.penMove({136, 112});
    desk.frame();
    EXPECT_EQ(log.kinds, "sdd");
    EXPECT_EQ(log.last.displacement(), Point2D(26, 2));
    EXPECT_EQ(log.way, log.last.displacement());
    desk.penUp({300, 200}); // the item keeps the pointer grab outside of its bounds
    EXPECT_EQ(log.kinds, "sddc");
    EXPECT_EQ(log.last.displacement(), Point2D(190, 90));

    for (const bool autoReset : {false, true}) {
        drag.autoResetDeadZone = autoReset;
        desk.penDown({110, 110});
        desk.penMove({111, 110});
        desk.penUp({111, 110});
    }
    desk.penDown({110, 110});
    desk.penMove({111, 110});
    desk.penUp({111, 110});
    EXPECT_EQ(log.kinds,
        "sddc"
        "sdc"
        "sdc"
        "sc");
}

TEST(DragGesture, usePrecisionReportsAllSamples)
{
    Desk desk;
    auto& knob = desk.add({0, 0, 400, 300});
    DragGesture drag(knob, knob);
    DragLog log(drag);
    for (const bool usePrecision : {false, true}) {
        drag.usePrecision = usePrecision;
        log.way = {};
        desk.mouseDown({10, 10});
        for (const double x : {20.0, 50.0, 30.0})
            desk.mouseMove({x, 10});
        desk.frame();
        EXPECT_EQ(log.way, Point2D(20, 0));
        desk.mouseUp({30, 10});
    }
    EXPECT_EQ(log.kinds, "sdcsdddc");
}

TEST(DragGesture, ignoresOtherPointersAndDisabledTypes)
{
    Desk desk;
    auto& knob = desk.add({0, 0, 400, 300});
    DragGesture drag(knob, knob);
    DragLog log(drag);
    desk.mouseDown({10, 10});
    desk.penDown({50, 50});
    desk.penUp({60, 60});
    desk.mouseUp({10, 10});
    EXPECT_EQ(log.kinds, "sc");

    drag.isPenEnabled = false;
    desk.penDown({50, 50});
    desk.penUp({50, 50});
    EXPECT_EQ(log.kinds, "sc");
}

TEST(DragGesture, isCanceledWhenDestroyed)
{
    Desk desk;
    auto& knob = desk.add({0, 0, 400, 300});
    auto drag = std::make_unique<DragGesture>(knob, knob);
    DragLog log(*drag);
    desk.penDown({10, 10});
    drag.reset();
    EXPECT_EQ(log.kinds, "sx");
    EXPECT_TRUE(desk.penUp({10, 10})); // the remaining events must not reach other items
}

TEST(DialGesture, addsUpSeveralFullRotations)
{
    Desk desk;
    auto& dial = desk.add({50, 50, 200, 200});
    DialGesture gesture(dial, dial, {100, 100});
    std::vector<double> deltas;
    Angle cumulative;
    const Subscription rotated = gesture.rotated.subscribe([&](const DialGestureArgs& args) {
        deltas.push_back(args.delta.degrees());
        cumulative = args.cumulative;
    });
    double completed = -1;
    const Subscription ended =
        gesture.completed.subscribe([&](const DialGestureArgs& args) { completed = args.cumulative.degrees(); });

    // Returns the point on the dial at an angle that is counterclockwise on the screen, whose y axis points down.
    const auto at = [](double degrees) {
        const double radians = Angle::toRadians(degrees);
        return QPointF(150 + 80 * std::cos(radians), 150 - 80 * std::sin(radians));
    };
    desk.mouseDown(at(10));
    for (int degrees = 30; degrees <= 730; degrees += 20) {
        desk.mouseMove(at(degrees));
        desk.frame();
    }
    EXPECT_NEAR(cumulative.degrees(), 720, 1e-3);
    EXPECT_THAT(deltas, testing::Each(testing::DoubleNear(20, 1e-3)));
    desk.mouseMove(at(-10));
    desk.mouseUp(at(-10));
    EXPECT_NEAR(completed, 700, 1e-3);

    desk.mouseDown(at(0));
    desk.mouseUp(at(0));
    EXPECT_EQ(completed, 0);

    desk.fingerDown(1, at(0).toPoint()); // touch by the hand that holds the pen
    desk.fingerMove(1, at(20).toPoint());
    desk.frame();
    EXPECT_NEAR(deltas.back(), 20, 1);
    desk.penMove({5, 5});
    EXPECT_NEAR(deltas.back(), -20, 1);
}

TEST(PathCapture, transformsTheWholePath)
{
    Desk desk;
    class Tool : public PointerListener {
    public:
        bool pointerPressed(const PointerSample& press) override
        {
            capture = PathCapture::start(*page, *page, press, ruler);
            capture->usePrecision = true;
            return true;
        }
        QQuickItem* page = nullptr;
        std::shared_ptr<Ruler> ruler = std::make_shared<Ruler>();
        std::unique_ptr<PathCapture> capture;
    } tool;
    tool.page = &desk.add({100, 0, 300, 300});
    PointerHub::listen(*tool.page, tool);

    desk.penDown({110, 10});
    std::vector<Point2D> path;
    std::vector<std::size_t> batches;
    const Subscription added = tool.capture->pointsAdded.subscribe(
        [&](std::span<const PointerInput> inputs) { batches.push_back(inputs.size()); });
    const Subscription ended = tool.capture->ended.subscribe([&](const PointerInput&) {
        for (const PointerInput& input : tool.capture->points())
            path.push_back(input.point);
        tool.capture.reset(); // tools do this as well
    });
    for (const double x : {120.0, 130.0, 140.0})
        desk.penMove({x, 10});
    desk.frame();
    desk.penUp({150, 10});
    EXPECT_THAT(batches, testing::ElementsAre(3));
    EXPECT_THAT(path,
        testing::ElementsAre(Point2D(10, 20), Point2D(20, 20), Point2D(30, 20), Point2D(40, 20), Point2D(50, 20)));
    EXPECT_EQ(tool.ruler->calls, "sttttte");
}

TEST(PathCapture, lostPointerCancelsTheStroke)
{
    Desk desk;
    auto& page = desk.add({0, 0, 400, 300});
    PathCapture capture(page, page);
    std::string events;
    const Subscription ended = capture.ended.subscribe([&](const PointerInput&) { events += 'e'; });
    const Subscription canceled = capture.canceled.subscribe([&] { events += 'x'; });

    desk.penDown({10, 10});
    desk.penMove({50, 10});
    QEvent blocked(QEvent::WindowBlocked);
    QCoreApplication::sendEvent(&desk.window, &blocked);
    EXPECT_EQ(events, "x");
    EXPECT_TRUE(capture.points().empty());

    desk.penDown({10, 10}); // the next press must be handled
    EXPECT_EQ(capture.points().size(), 1U);
    capture.reset();
    desk.penUp({20, 10});
    desk.penDown({10, 10});
    desk.penUp({20, 10});
    EXPECT_EQ(events, "xe");
}

TEST(PointerStateManager, followsHoverAndPress)
{
    Desk desk;
    auto& button = desk.add({100, 100, 50, 50});
    PointerStateManager state(button);
    std::vector<PointerState> states;
    const Subscription changed =
        state.current.changed.subscribe([&](PointerState, PointerState now) { states.push_back(now); });

    desk.mouseMove({120, 120}, Qt::NoButton);
    desk.frame();
    desk.mouseDown({120, 120});
    desk.mouseMove({130, 120});
    desk.frame();
    desk.mouseMove({10, 10});
    desk.frame();
    desk.mouseUp({10, 10});
    desk.mouseMove({120, 120}, Qt::NoButton);
    desk.frame();
    using enum PointerState;
    EXPECT_THAT(states, testing::ElementsAre(Hover, HoverPressed, Pressed, None, Hover));
}
