#include "MarkupDesk.h"

#include <toolkit/FlickAndBounce.h>

namespace {

class FlickAndBounceTest : public MarkupDesk {
protected:
    FlickAndBounceTest()
    {
        show(R"(Item {
            width: 400; height: 300
            property int clicks: 0
            FlickAndBounce {
                objectName: "panel"
                width: 100; height: 100
                PushButton { width: 50; height: 50; text: "Tap"; onClicked: clicks += 1 }
                MouseArea { x: 50; width: 50; height: 50; onClicked: clicks += 1 }
                Item { y: 50; width: 50; height: 50; FlickAndBouncePanel.ignored: true }
            }
        })");
        panel = qobject_cast<FlickAndBouncePanel*>(&item("panel"));
    }
    // Drags with one step every 10 ms.
    void drag(const QPointF& from, const QPointF& step, int steps)
    {
        desk.mouse(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton, time);
        QPointF hand = from;
        for (int i = 0; i < steps; ++i)
            desk.mouse(QEvent::MouseMove, hand += step, Qt::LeftButton, Qt::LeftButton, time += 10);
        desk.mouse(QEvent::MouseButtonRelease, hand, Qt::NoButton, Qt::LeftButton, time += 10);
        time += 1000;
    }
    bool waitToRest()
    {
        QPointF before(-1, -1);
        return waitUntil([&] {
            QTest::qWait(50);
            return std::exchange(before, panel->offset()) == panel->offset();
        });
    }

    FlickAndBouncePanel* panel = nullptr;
    quint64 time = 1000;
};

} // namespace

TEST_F(FlickAndBounceTest, panelFollowsADragAndGlidesOn)
{
    const auto& clicks = [&] { return view->property("clicks").toInt(); };
    drag({20, 20}, {4, 4}, 4); // the hand trembles during a click
    EXPECT_EQ(clicks(), 1);
    EXPECT_EQ(panel->offset(), QPointF());

    drag({20, 20}, {8, 4}, 10); // starts on the button, but does not press it
    EXPECT_EQ(clicks(), 1);
    const QPointF left = panel->offset();
    EXPECT_EQ(left, QPointF(80, 40));
    ASSERT_TRUE(waitToRest());
    EXPECT_GT(panel->offset().x(), left.x() + 50);
    EXPECT_GT(panel->offset().y(), left.y() + 25);

    panel->resetTranslations();
    drag({20, 70}, {8, 4}, 10); // starts where drags are ignored
    EXPECT_EQ(panel->offset(), QPointF());
}

TEST_F(FlickAndBounceTest, buttonsWorkAfterADragWithThePen)
{
    PointerHub::of(desk.window);
    for (const int place : {20, 70}) {
        desk.penDown({place + 0.0, 20});
        for (int way = 0; way <= 40; way += 10)
            desk.penMove({place + way + 0.0, 20});
        desk.penUp({place + 40.0, 20});
        EXPECT_NE(panel->offset(), QPointF());
        panel->resetTranslations();
        view->setProperty("clicks", 0);
        drag({place + 0.0, 20}, {}, 1);
        EXPECT_EQ(view->property("clicks"), 1) << place;
    }
}

TEST_F(FlickAndBounceTest, panelBouncesOffTheEdges)
{
    drag({70, 70}, {30, 0}, 8); // ends close to the right edge
    double farthest = 0;
    QObject watch;
    QObject::connect(panel, &FlickAndBouncePanel::offsetChanged, &watch,
        [&] { farthest = std::max(farthest, panel->offset().x()); });
    ASSERT_TRUE(waitToRest());
    EXPECT_LE(farthest, 300);
    EXPECT_LT(panel->offset().x(), 290);

    panel->resetTranslations();
    panel->moveBy(-80, -90);
    EXPECT_EQ(panel->offset(), QPointF(-80, -90));
    drag({15, 5}, {0, 0.5}, 60); // released slowly, beyond the limit
    ASSERT_TRUE(waitToRest());
    EXPECT_EQ(panel->offset(), QPointF(0, 0));
}

TEST_F(FlickAndBounceTest, limitsDoNotDependOnTheCurrentOffset)
{
    panel->setHeight(50);
    panel->moveBy(50, 0);
    panel->setPadding(10);
    EXPECT_EQ(panel->limits().first.x(), 10);
    EXPECT_EQ(panel->limits().second, QPointF(290, 240));
    view->setWidth(500);
    EXPECT_EQ(panel->offset().x(), 50);
    view->setWidth(120); // limited by the available width
    EXPECT_EQ(panel->offset().x(), 10);
    view->setWidth(500);
    EXPECT_EQ(panel->offset().x(), 50);
}
