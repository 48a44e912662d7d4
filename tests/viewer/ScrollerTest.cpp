#include "../toolkit/Desk.h"

#include <gtest/gtest.h>
#include <support/Await.h>
#include <viewer/layouts/ViewerScroller.h>

namespace {

// A window of 400 × 300 onto a canvas of 1000 × 10,000, and one finger whose speed does not depend on the machine.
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

    PointerSample finger(const Point2D& point)
    {
        PointerSample sample;
        sample.pointerId = 1;
        sample.type = PointerType::Touch;
        sample.point = point;
        sample.timestampMs = now;
        return sample;
    }
    // A stretch of one finger's path, a sample each 10 ms.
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
    // Where it comes to rest.
    Point2D restingPlace()
    {
        Point2D before;
        do {
            before = offset();
            QTest::qWait(100);
        } while (!(offset() == before));
        return before;
    }

    Desk desk;
    ViewerScroller scroller;
    quint64 now = 1000;
    Point2D last;
};

} // namespace

TEST_F(ScrollerTest, theCanvasFollowsAFingerAndGoesOnByItself)
{
    drag({200, 250}, {200, 50}, 20);
    const double dragged = offset().y;
    EXPECT_NEAR(dragged, 5190, 10); // without the stretch that tells a drag from a tap
    lift();
    // One unit a millisecond, and ever slower.
    EXPECT_NEAR(restingPlace().y, dragged + 400, 15);

    drag({200, 250}, {200, 50}, 20);
    now += 200; // the finger rests before it is lifted
    const double held = offset().y;
    lift();
    EXPECT_EQ(restingPlace().y, held);

    drag({200, 250}, {200, 50}, 20);
    lift();
    scroller.pointerPressed(finger({200, 100})); // catches it
    EXPECT_EQ(restingPlace(), offset());
    EXPECT_LT(offset().y, held + 400);
}

TEST_F(ScrollerTest, anUprightDragStaysUpright)
{
    struct Case {
        Point2D way;
        bool movesX;
        bool movesY;
    } const cases[] = {
        {{30, -150}, false, true},
        {{-150, 30}, true, false},
        {{-100, -100}, true, true},
    };
    for (const auto& [way, movesX, movesY] : cases) {
        const Point2D before = offset();
        drag({200, 150}, Point2D(200, 150) + way, 20);
        now += 200;
        lift();
        EXPECT_EQ(offset().x != before.x, movesX) << way.x;
        EXPECT_EQ(offset().y != before.y, movesY) << way.y;
    }
}

TEST_F(ScrollerTest, aPinchKeepsThePointUnderTheFingers)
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
    EXPECT_EQ(scroller.padding(0.2), Point2D(100, 0)); // a canvas that is narrower lies in the middle
}

TEST_F(ScrollerTest, whoeverDrawsKeepsTheCanvasStill)
{
    const Point2D before = offset();
    drag({200, 250}, {200, 200}, 5);
    const Point2D begun = offset();
    EXPECT_NE(begun, before);
    {
        const Hold hold = scroller.suspend();
        EXPECT_FALSE(scroller.pointerPressed(finger({200, 100})));
        EXPECT_FALSE(scroller.pinched({{100, 200}, {100, 200}, 2}));
        drag({200, 250}, {200, 50}, 5);
        lift();
        EXPECT_EQ(offset(), begun);
    }
    EXPECT_TRUE(scroller.pointerPressed(finger({200, 100})));
}

TEST_F(ScrollerTest, aScrollBarLeadsToTheEnd)
{
    desk.mouseDown({394, 145});
    desk.mouseMove({394, 600});
    desk.frame();
    desk.mouseUp({394, 600});
    EXPECT_EQ(offset().y, 9700);
    EXPECT_EQ(offset().x, 300);
}
