#include <drawing/Conversions.h>
#include <gtest/gtest.h>
#include <support/Await.h>
#include <support/Desk.h>
#include <viewer/surface/ViewerFlipView.h>

namespace {

// Counts the frames of animations.
class Frames : public QAbstractAnimation {
public:
    Frames() { start(); }
    int duration() const override { return -1; }
    int count = 0;

private:
    void updateCurrentTime(int) override { ++count; }
};

// Returns the value as soon as it has not changed for several frames. Counts frames, because a busy computer renders
// only few.
template <class F> auto resting(F value)
{
    // Longer than a page-turn animation, because the value may be the same before and after it.
    constexpr int enough = 20;
    Frames frames;
    auto last = value();
    int since = frames.count;
    EXPECT_TRUE(waitUntil([&] {
        if (const auto now = value(); !(now == last)) {
            last = now;
            since = frames.count;
        }
        return frames.count > since + enough;
    }));
    return last;
}

// Scrolls a canvas of 1000 × 10,000 in a window of 400 × 300. The timestamps of the finger do not depend on the speed
// of the computer.
class ScrollerTest : public testing::Test {
protected:
    ScrollerTest()
    {
        scroller.setCanvasSize({1000, 10000});
        scroller.setParentItem(desk.window.contentItem());
        scroller.setSize({400, 300});
        scroller.changeView({300, 5000}, 1, false);
    }

    Point2D offset() const { return scroller.view().bottomLeft(); }

    PointerSample finger(const Point2D& point, quint32 id = 1)
    {
        PointerSample sample;
        sample.pointerId = id;
        sample.type = PointerType::Touch;
        sample.point = point;
        sample.timestampMs = now;
        return sample;
    }
    // Moves the finger, with one sample every 10 ms.
    void drag(const Point2D& from, const Point2D& to, int steps)
    {
        scroller.pointerPressed(finger(from));
        for (int step = 1; step <= steps; ++step) {
            now += 10;
            const PointerSample sample = finger(from.interpolate(to, double(step) / steps));
            scroller.pointerMoved({&sample, 1});
        }
        last = to;
    }
    void lift() { scroller.pointerReleased(finger(last)); }
    Point2D restingPlace()
    {
        return resting([this] { return offset(); });
    }

    Desk desk;
    ViewerScroller scroller;
    quint64 now = 1000;
    Point2D last;
};

} // namespace

TEST_F(ScrollerTest, fingerDragsAndFlingsTheCanvas)
{
    drag({200, 250}, {200, 50}, 20);
    const double dragged = offset().y;
    EXPECT_NEAR(dragged, 5190, 10); // excludes the distance that distinguishes a drag from a tap
    lift();
    // Starts with one unit per millisecond, and slows down.
    EXPECT_NEAR(restingPlace().y, dragged + 400, 15);

    drag({200, 250}, {200, 50}, 20);
    now += 200; // the finger rests before it is lifted
    const double held = offset().y;
    lift();
    EXPECT_EQ(restingPlace().y, held);

    drag({200, 250}, {200, 50}, 20);
    lift();
    scroller.pointerPressed(finger({200, 100})); // stops the movement
    EXPECT_EQ(restingPlace(), offset());
    EXPECT_LT(offset().y, held + 400);
}

TEST_F(ScrollerTest, dragWithinOneFrameScrollsAndTurnsPages)
{
    const auto samplesAlong = [&](const Point2D& from, const Point2D& step) {
        std::vector samples{finger(from + Point2D(step.y, step.x))}; // the finger rolls sideways first
        for (int i = 1; i <= 20; ++i, now += 10)
            samples.push_back(finger(from + step * i));
        return samples;
    };
    scroller.pointerPressed(finger({200, 250}));
    scroller.pointerMoved(samplesAlong({200, 250}, {0, -10}));
    EXPECT_NEAR(offset().y, 5190, 10);
    EXPECT_EQ(offset().x, 300);

    ViewerFlipView flipView;
    std::array<ViewerScroller, 2> screens;
    flipView.setParentItem(desk.window.contentItem());
    flipView.setSize({400, 300});
    flipView.setCount(2);
    for (int i = 0; i < 2; ++i)
        flipView.place(screens[i], i);
    flipView.pointerPressed(finger({300, 100}));
    flipView.pointerMoved(samplesAlong({300, 100}, {-10, 0}));
    flipView.pointerReleased(finger({100, 100}));
    EXPECT_EQ(flipView.selectedIndex(), 1);
}

TEST_F(ScrollerTest, almostVerticalDragDoesNotScrollSideways)
{
    struct Case {
        Point2D movement;
        bool movesX;
        bool movesY;
    } const cases[] = {
        {{30, -150}, false, true},
        {{-150, 30}, true, false},
        {{-100, -100}, true, true},
    };
    for (const auto& [movement, movesX, movesY] : cases) {
        const Point2D before = offset();
        drag({200, 150}, Point2D(200, 150) + movement, 20);
        now += 200;
        lift();
        EXPECT_EQ(offset().x != before.x, movesX) << movement.x;
        EXPECT_EQ(offset().y != before.y, movesY) << movement.y;
    }
}

TEST_F(ScrollerTest, pinchKeepsThePointUnderTheFingers)
{
    const auto pointUnder = [&](const Point2D& point) { return (point + offset()) / scroller.zoom(); };
    const Point2D before = pointUnder({100, 200});
    scroller.pinched({{100, 200}, {150, 180}, 2});
    EXPECT_EQ(scroller.zoom(), 2);
    EXPECT_NEAR(pointUnder({150, 180}).x, before.x, 0.5);
    EXPECT_NEAR(pointUnder({150, 180}).y, before.y, 0.5);

    scroller.pinched({{100, 200}, {100, 200}, 100});
    EXPECT_EQ(scroller.zoom(), 10);
    scroller.pinched({{100, 200}, {100, 200}, 0.001});
    EXPECT_EQ(scroller.zoom(), 0.2);
    EXPECT_EQ(scroller.padding(0.2), Point2D(100, 0)); // a canvas that is narrower than the window is centered
}

// Starts with a canvas that is narrower than the window. Zooms in many steps, because small deviations would add up.
TEST_F(ScrollerTest, wheelZoomKeepsThePointUnderThePointer)
{
    scroller.changeView({0, 0}, 0.2, false);
    const Point2D pointer(150, 100);
    const auto place = [&] { return (pointer + offset() - scroller.padding(scroller.zoom())) / scroller.zoom(); };
    const Point2D before = place();
    for (int notch = 0; notch < 12; ++notch)
        scroller.wheelTurned(
            {toQt(pointer), toQt(pointer), {}, {0, 120}, {}, Qt::ControlModifier, Qt::NoScrollPhase, false});
    EXPECT_TRUE(place().equalTo(before, 1)) << place().toString().toStdString();
}

TEST_F(ScrollerTest, lastFingerOfAPinchDoesNotFlingTheCanvas)
{
    scroller.pointerPressed(finger({100, 200}));
    scroller.pointerPressed(finger({200, 100}, 2));
    scroller.pinched({{150, 150}, {150, 150}, 2});
    scroller.pointerReleased(finger({100, 200}));
    for (const double x : {197, 193}) { // the finger rolls off the screen
        now += 8;
        const PointerSample sample = finger({x, 100}, 2);
        scroller.pointerMoved({&sample, 1});
    }
    const Point2D place = offset();
    scroller.pointerReleased(finger({193, 100}, 2));
    EXPECT_EQ(restingPlace(), place);
}

// A palm is only distinguished from a finger when the pen arrives.
TEST_F(ScrollerTest, penRevertsTheScrollingOfItsPalm)
{
    drag({200, 200}, {180, 140}, 8);
    EXPECT_TRUE(scroller.pinched({{200, 150}, {220, 100}, 1.3}));
    scroller.pointerCanceled(finger({180, 140}));
    EXPECT_EQ(offset(), Point2D(300, 5000));
    EXPECT_EQ(scroller.zoom(), 1);

    drag({200, 200}, {200, 100}, 50); // takes half a second, so this is intentional scrolling
    now += 2'000; // the finger rests on the page
    scroller.pointerCanceled(finger({200, 100}));
    EXPECT_NEAR(offset().y, 5100, 11);

    const Point2D before = offset();
    drag({200, 200}, {200, 180}, 50); // the resting hand moves slightly
    scroller.pointerCanceled(finger({200, 180}));
    EXPECT_EQ(offset(), before);
}

TEST_F(ScrollerTest, theWheelScrollsAndZooms)
{
    const auto turn = [&](int angle, Qt::KeyboardModifiers modifiers) {
        scroller.wheelTurned({{100, 200}, {100, 200}, {}, {0, angle}, {}, modifiers, Qt::NoScrollPhase, false});
    };
    turn(-120, {});
    turn(-120, {}); // the second notch is added immediately
    EXPECT_EQ(restingPlace(), Point2D(300, 5200));
    turn(120, Qt::ShiftModifier);
    EXPECT_EQ(restingPlace(), Point2D(200, 5200));

    const Point2D before = Point2D(100, 200) + offset();
    turn(240, Qt::ControlModifier);
    EXPECT_NEAR(scroller.zoom(), 1.44, 1e-9);
    EXPECT_TRUE((Point2D(100, 200) + offset()).equalTo(before * 1.44, 0.5)); // zooms around the pointer

    scroller.changeView({0, 50}, 1, false);
    for (int i = 0; i < 5; ++i)
        turn(120, {}); // goes beyond the beginning
    EXPECT_EQ(restingPlace(), Point2D(0, 0));
    turn(-120, {});
    EXPECT_EQ(restingPlace(), Point2D(0, 100));
}

TEST_F(ScrollerTest, touchpadFlingsTheCanvas)
{
    const auto swipe = [&](int distance, Qt::ScrollPhase phase) {
        QWheelEvent event({100, 200}, {100, 200}, {0, distance}, {0, distance * 12}, {}, {}, phase, false);
        event.setTimestamp(now += 10);
        scroller.wheelTurned(event);
    };
    swipe(0, Qt::ScrollBegin);
    for (int i = 0; i < 20; ++i)
        swipe(-10, Qt::ScrollUpdate);
    EXPECT_EQ(offset(), Point2D(300, 5200));
    swipe(0, Qt::ScrollEnd);
    EXPECT_NEAR(restingPlace().y, 5600, 15);

    swipe(-10, Qt::ScrollUpdate);
    swipe(-10, Qt::ScrollUpdate);
    const Point2D held = offset();
    now += 200;
    swipe(0, Qt::ScrollEnd);
    EXPECT_EQ(restingPlace(), held);
}

TEST_F(ScrollerTest, suspendedScrollerIgnoresFingers)
{
    const Point2D before = offset();
    drag({200, 250}, {200, 200}, 5);
    const Point2D begun = offset();
    EXPECT_NE(begun, before);
    {
        const ScopedRelease hold = scroller.suspend();
        EXPECT_FALSE(scroller.pointerPressed(finger({200, 100})));
        EXPECT_FALSE(scroller.pinched({{100, 200}, {100, 200}, 2}));
        drag({200, 250}, {200, 50}, 5);
        lift();
        EXPECT_EQ(offset(), begun);
    }
    EXPECT_TRUE(scroller.pointerPressed(finger({200, 100})));
}

TEST_F(ScrollerTest, resizingDuringAJumpKeepsTheViewWithinTheCanvas)
{
    scroller.changeView({600, 9700}, 1, true);
    scroller.setSize({500, 800});
    scroller.stop();
    EXPECT_EQ(offset(), Point2D(500, 9200));

    scroller.changeView({0, 9200}, 1, true);
    scroller.setSize({600, 1000});
    EXPECT_EQ(restingPlace(), Point2D(0, 9000));
}

TEST_F(ScrollerTest, scrollBarsCanBeDraggedToTheEnd)
{
    desk.mouseDown({394, 145});
    desk.mouseMove({394, 600});
    desk.frame();
    desk.mouseUp({394, 600});
    EXPECT_EQ(offset().y, 9700);
    EXPECT_EQ(offset().x, 300);

    desk.penDown({394, 100}); // next to the thumb, where the pen draws on the page
    desk.penUp({394, 100});
    EXPECT_EQ(offset().y, 9700);
    desk.penDown({394, 275});
    desk.penMove({394, 0});
    desk.frame();
    desk.penUp({394, 0});
    EXPECT_EQ(offset().y, 0);

    drag({380, 20}, {380, 300}, 5); // the finger misses the scroll bar slightly
    lift();
    EXPECT_EQ(offset().y, 9700);
}

TEST_F(ScrollerTest, handlerOfViewChangedCanStartTheNextJump)
{
    bool isFirst = true;
    const auto jumpOn = scroller.viewChanged.subscribe([&] {
        if (std::exchange(isFirst, false))
            scroller.changeView({300, 5200}, 1, true);
    });
    scroller.changeView({300, 5100}, 1, true);
    EXPECT_EQ(restingPlace(), Point2D(300, 5200));
    EXPECT_FALSE(scroller.isJumping());
}

TEST_F(ScrollerTest, itemsAreNotMisplacedAtTheEndOfALongCanvas)
{
    scroller.setCanvasSize({1000, 4e6});
    QQuickItem item;
    scroller.canvas().place(item, Matrix2D::createTranslation({100, 3'999'900}));
    scroller.changeView({0, 4e6 * 9.7 - 300}, 9.7, false);
    const Point2D corner = Point2D(100, 3'999'900) * 9.7 - offset();
    EXPECT_NEAR(item.mapToScene({0, 0}).x(), corner.x, 0.01);
    EXPECT_NEAR(item.mapToScene({0, 0}).y(), corner.y, 0.01);
    EXPECT_EQ(ViewerScroller::enclosing(item), &scroller);

    ViewerScroller other; // simulates that another layout has taken over the page
    other.setCanvasSize({1000, 1000});
    other.setParentItem(desk.window.contentItem());
    other.setSize({400, 300});
    other.canvas().place(item, Matrix2D::createTranslation({100, 200}));
    EXPECT_EQ(item.mapToScene({0, 0}), QPointF(100, 200));
}

TEST_F(ScrollerTest, swipesAndWheelTurnPagesAtTheEdge)
{
    ViewerFlipView flipView;
    std::array<ViewerScroller, 3> screens;
    flipView.setParentItem(desk.window.contentItem());
    flipView.setSize({400, 300});
    flipView.setCount(3);
    for (int i = 0; i < 3; ++i) {
        screens[i].setCanvasSize({600, 300}); // wider than the view
        flipView.place(screens[i], i);
    }
    const auto rest = [&] { resting([&] { return Point2D(screens[0].x(), screens[0].view().minX()); }); };
    const auto swipe = [&](double distance, double ms) {
        flipView.pointerPressed(finger({200, 100}));
        for (int step = 1; step <= 10; ++step) {
            now += quint64(ms / 10);
            const PointerSample sample = finger({200 + distance * step / 10, 100});
            flipView.pointerMoved({&sample, 1});
        }
        flipView.pointerReleased(finger({200 + distance, 100}));
        rest();
        return flipView.selectedIndex();
    };
    EXPECT_EQ(swipe(-190, 1000), 0); // scrolls within the first page
    EXPECT_EQ(swipe(-60, 1000), 0); // too short and too slow
    EXPECT_EQ(swipe(-60, 100), 1);
    EXPECT_EQ(screens[1].x(), 0);
    EXPECT_EQ(screens[0].x(), -400);
    EXPECT_EQ(swipe(190, 1000), 0);
    EXPECT_EQ(swipe(60, 100), 0); // there is no page before the first one
    flipView.pointerPressed(finger({200, 100}));
    for (const double x : {230, 350}) {
        const PointerSample sample = finger({x, 100});
        flipView.pointerMoved({&sample, 1});
        EXPECT_EQ(screens[0].x(), 0) << x;
    }
    flipView.pointerReleased(finger({350, 100}));
    rest();

    const auto swipeWithTwo = [&](double distance) { // two fingers turn pages if one finger draws
        flipView.pointerPressed(finger({150, 100}, 1));
        flipView.pointerPressed(finger({250, 100}, 2));
        for (int step = 0; step < 10; ++step)
            flipView.pinched({{200 + distance * step / 10, 100}, {200 + distance * (step + 1) / 10, 100}, 1});
        now += 300;
        flipView.pointerReleased(finger({150 + distance, 100}, 1));
        flipView.pointerReleased(finger({250 + distance, 100}, 2));
        rest();
        return flipView.selectedIndex();
    };
    screens[0].changeView({200, 0}, 1, false);
    EXPECT_EQ(swipeWithTwo(-190), 1);
    screens[1].changeView({0, 0}, 1, false);
    EXPECT_EQ(swipeWithTwo(190), 0);
    screens[0].changeView({0, 0}, 1, false);

    const auto wheel = [&](int angle) {
        QWheelEvent event({200, 100}, {200, 100}, {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
        flipView.wheelTurned(event);
        return flipView.selectedIndex();
    };
    {
        const ScopedRelease drawing = screens[0].suspend();
        EXPECT_EQ(wheel(-120), 0);
    }
    EXPECT_EQ(wheel(-120), 1);
    EXPECT_EQ(wheel(-120), 1); // ignored during the page-turn animation
    rest();
    flipView.setAnimatesTurns(false);
    EXPECT_EQ(wheel(-120), 2);
    EXPECT_EQ(screens[2].x(), 0);
    EXPECT_EQ(wheel(120), 1);
    flipView.setAnimatesTurns(true);

    // A swipe on a touchpad, whose events continue during and after the page-turn animation.
    const auto touchpad = [&](int distance, Qt::ScrollPhase phase) {
        QWheelEvent event({200, 100}, {200, 100}, {distance, 0}, {distance * 12, 0}, {}, {}, phase, false);
        flipView.wheelTurned(event);
    };
    screens[1].changeView({0, 0}, 1, false);
    touchpad(0, Qt::ScrollBegin);
    for (int i = 0; i < 30; ++i) {
        touchpad(10, Qt::ScrollUpdate);
        QTest::qWait(12);
    }
    EXPECT_EQ(flipView.selectedIndex(), 0);
    touchpad(0, Qt::ScrollEnd);
}
