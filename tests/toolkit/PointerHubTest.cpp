#include <support/Await.h>
#include <support/Desk.h>

namespace {

// Records the received events in one line. Repeated events are recorded once, because their number depends on the time
// at which frames are drawn.
class EventLog : public PointerListener {
public:
    explicit EventLog(QQuickItem& item, bool takes = true) : takes(takes) { PointerHub::listen(item, *this); }

    bool takes;
    std::vector<PointerSample> samples;
    int batches = 0;
    // Combined effect of all pinches.
    Point2D shift;
    double scale = 1;

    // Returns the events since the last call.
    std::string events() { return std::exchange(_events, {}).trimmed().toStdString(); }

    bool pointerPressed(const PointerSample& press) override
    {
        samples = {press};
        record("pressed");
        return takes;
    }
    void pointerMoved(std::span<const PointerSample> moves) override
    {
        samples.insert(samples.end(), moves.begin(), moves.end());
        ++batches;
        record("moved");
    }
    void pointerReleased(const PointerSample& last) override
    {
        samples.push_back(last);
        record("released");
    }
    void pointerCanceled(const PointerSample&) override { record("canceled"); }
    bool pinched(const PinchStep& step) override
    {
        shift = shift + step.center - step.previousCenter;
        scale *= step.scale;
        record("pinched");
        return true;
    }
    bool tapped(const PointerSample&) override
    {
        record("tapped");
        return takes;
    }
    bool doubleTapped(const PointerSample&) override
    {
        record("doubleTapped");
        return takes;
    }
    void tapCanceled() override { record("tapCanceled"); }
    bool wheelTurned(const QWheelEvent&) override
    {
        record("wheelTurned");
        return takes;
    }

private:
    void record(const char* what)
    {
        const QString word = QLatin1String(what) + u' ';
        if (!_events.endsWith(word))
            _events += word;
    }

    QString _events;
};

// Accepts mouse presses like the controls of Qt Quick, and does not use the hub.
class StockControl : public QQuickItem {
public:
    explicit StockControl(QQuickItem* parent) : QQuickItem(parent) { setAcceptedMouseButtons(Qt::LeftButton); }

    int presses = 0;
    int doubleClicks = 0;
    int releases = 0;
    int losses = 0;
    bool isClosing = false; // hides itself when it is clicked

protected:
    void mousePressEvent(QMouseEvent*) override { ++presses; }
    void mouseDoubleClickEvent(QMouseEvent* event) override
    {
        ++doubleClicks;
        event->ignore();
    }
    void mouseReleaseEvent(QMouseEvent*) override
    {
        ++releases;
        setVisible(!isClosing);
    }
    void mouseUngrabEvent() override { ++losses; }
};

} // namespace

TEST(PointerHub, penSamplesAreDeliveredOncePerFrame)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 400, 300}));
    EXPECT_TRUE(desk.penDown({10.25, 20}));
    for (int i = 1; i <= 50; ++i)
        desk.pen(QEvent::TabletMove, {10.25 + i, 20}, Qt::LeftButton, Qt::NoButton, i / 50.0);
    EXPECT_EQ(page.events(), "pressed");
    desk.frame();
    EXPECT_EQ(page.batches, 1);
    ASSERT_EQ(page.samples.size(), 51U);
    EXPECT_EQ(page.samples.back().point, Point2D(60.25, 20));
    EXPECT_FLOAT_EQ(page.samples.back().pressure, 1);
    desk.frame();
    EXPECT_EQ(page.batches, 1);
    desk.penMove({80, 20});
    desk.penUp({90, 20});
    EXPECT_EQ(page.events(), "moved released");
    EXPECT_EQ(page.samples.size(), 53U);
}

TEST(PointerHub, additionalButtonsDoNotPressThePointerAgain)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 400, 300}));
    desk.isPenTurned = true;
    desk.penDown({10, 10});
    EXPECT_TRUE(page.samples.back().isEraser);
    desk.pen(QEvent::TabletPress, {30, 10}, Qt::LeftButton | Qt::RightButton, Qt::RightButton);
    desk.frame();
    EXPECT_TRUE(page.samples.back().isBarrelPressed());
    desk.pen(QEvent::TabletRelease, {50, 10}, Qt::LeftButton, Qt::RightButton);
    desk.frame();
    EXPECT_FALSE(page.samples.back().isBarrelPressed());
    desk.penUp({60, 10});
    EXPECT_EQ(page.events(), "pressed moved released");

    // The barrel button changes at the same time as the tip.
    desk.pen(QEvent::TabletRelease, {10, 10}, Qt::LeftButton, Qt::RightButton);
    desk.pen(QEvent::TabletPress, {10, 10}, Qt::RightButton, Qt::RightButton);
    EXPECT_EQ(page.events(), "pressed released tapped");

    desk.mouse(QEvent::MouseButtonPress, {10, 10}, Qt::RightButton, Qt::RightButton);
    desk.mouse(QEvent::MouseButtonPress, {30, 10}, Qt::RightButton | Qt::LeftButton, Qt::LeftButton);
    desk.mouse(QEvent::MouseButtonRelease, {50, 10}, Qt::LeftButton, Qt::RightButton);
    desk.mouse(QEvent::MouseButtonRelease, {50, 10}, Qt::NoButton, Qt::LeftButton);
    EXPECT_EQ(page.events(), "pressed moved released");
}

TEST(PointerHub, stockControlsReceivePressesThatNoListenerTakes)
{
    Desk desk;
    auto& control = desk.add<StockControl>({0, 0, 400, 300});
    auto& sheet = desk.add({0, 0, 200, 300});
    EventLog page(sheet, false);
    desk.penDown({10, 10});
    desk.penUp({10, 10});
    EXPECT_EQ(page.events(), "pressed tapped"); // the synthesized mouse event must not arrive as well
    EXPECT_EQ(std::exchange(control.presses, 0), 1);
    EXPECT_EQ(std::exchange(control.releases, 0), 1);

    desk.pen(QEvent::TabletLeaveProximity, {});
    ASSERT_TRUE(waitUntil([&] { // touches are ignored for some time after the pen has left
        desk.fingerDown(1, {20, 20});
        desk.fingerUp(1, {20, 20});
        return control.presses == 1;
    }));
    desk.mouseDown({20, 20});
    desk.mouseUp({20, 20});
    EXPECT_EQ(control.presses, 2);
    EXPECT_EQ(control.releases, 2);

    page.takes = true;
    desk.mouseDown({20, 20});
    desk.mouseUp({20, 20});
    EXPECT_EQ(control.presses, 2);

    // A control in front of the sheet receives the press instead of the sheet. With a negative z, it is behind the
    // sheet.
    page.events();
    auto& button = desk.add<StockControl>({50, 50, 20, 20}, &sheet);
    desk.mouseDown({60, 60});
    desk.mouseUp({60, 60});
    EXPECT_EQ(button.presses, 1);
    EXPECT_EQ(page.events(), "");
    button.setZ(-1);
    desk.mouseDown({60, 60});
    desk.mouseUp({60, 60});
    EXPECT_EQ(button.presses, 1);
    EXPECT_TRUE(page.events().starts_with("pressed released"));
}

TEST(PointerHub, fingersOnDifferentItemsAreIndependent)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 200, 300}));
    auto& control = desk.add<StockControl>({200, 0, 200, 300});
    desk.fingerDown(1, {50, 50});
    desk.fingers().stationary(1).press(2, {250, 50}, &desk.window).commit();
    desk.fingers().move(1, {80, 50}, &desk.window).move(2, {260, 50}, &desk.window).commit();
    EXPECT_EQ(control.presses, 1);
    desk.fingers().stationary(1).release(2, {260, 50}, &desk.window).commit();
    EXPECT_EQ(control.releases, 1);
    EXPECT_EQ(page.events(), "pressed moved");
    desk.fingerUp(1, {80, 50});
    EXPECT_EQ(page.events(), "released");
}

TEST(PointerHub, twoFingersPinch)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 400, 300}));
    desk.fingerDown(1, {100, 100});
    desk.fingerMove(1, {110, 100});
    desk.fingers().stationary(1).press(2, {210, 100}, &desk.window).commit();
    desk.fingers().move(1, {60, 100}, &desk.window).move(2, {260, 120}, &desk.window).commit();
    desk.fingers().move(1, {70, 100}, &desk.window).move(2, {270, 100}, &desk.window).commit();
    desk.frame();
    EXPECT_EQ(page.events(), "pressed moved pressed pinched");
    EXPECT_EQ(page.shift, Point2D(10, 0));
    EXPECT_NEAR(page.scale, 2, 1e-6);

    desk.fingers().release(1, {60, 100}, &desk.window).stationary(2).commit();
    desk.fingerMove(2, {250, 100});
    desk.frame();
    desk.fingerUp(2, {250, 100});
    EXPECT_EQ(page.events(), "released moved released");

    const auto touchpad = [&](Qt::NativeGestureType type, double value) {
        QNativeGestureEvent event(
            type, QPointingDevice::primaryPointingDevice(), 2, {90, 90}, {90, 90}, {90, 90}, value, {});
        QCoreApplication::sendEvent(&desk.window, &event);
    };
    for (int gesture = 0; gesture < 2; ++gesture) {
        page.scale = 1;
        touchpad(Qt::BeginNativeGesture, 0);
        for (int step = 0; step < 4; ++step)
            touchpad(Qt::ZoomNativeGesture, 0.25);
        EXPECT_NEAR(page.scale, 2, 1e-6);
    }
}

TEST(PointerHub, palmIsIgnoredWhileThePenIsNear)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 200, 300}));
    auto& control = desk.add<StockControl>({200, 0, 200, 300});
    const auto touch = [&] {
        desk.fingerDown(1, {50, 50});
        desk.fingerUp(1, {50, 50});
        desk.fingerDown(1, {250, 50});
        desk.fingerUp(1, {250, 50});
        return page.events().starts_with("pressed released") && std::exchange(control.presses, 0) == 1;
    };
    ASSERT_TRUE(waitUntil(touch)); // the pen of another test may still count as nearby

    // A touch that started before the pen arrived must not become a gesture.
    desk.fingerDown(1, {50, 50});
    desk.fingers().stationary(1).press(2, {250, 50}, &desk.window).commit();
    desk.pen(QEvent::TabletEnterProximity, {});
    EXPECT_EQ(page.events(), "pressed canceled");
    EXPECT_EQ(control.losses, 1);
    desk.fingers().release(1, {60, 60}, &desk.window).release(2, {250, 50}, &desk.window).commit();
    EXPECT_EQ(page.events(), "");
    EXPECT_EQ(control.releases, 1);

    control.presses = 0;
    QTest::qWait(600);
    EXPECT_FALSE(touch());
    EXPECT_EQ(control.presses, 0);
    desk.penDown({20, 20});
    EXPECT_EQ(page.events(), "pressed");
    desk.penUp({20, 20});
    page.events();

    QElapsedTimer sinceThePenLeft;
    sinceThePenLeft.start();
    desk.pen(QEvent::TabletLeaveProximity, {});
    const bool isHandled = touch();
    EXPECT_TRUE(!isHandled || sinceThePenLeft.elapsed() >= 500);
    EXPECT_TRUE(waitUntil(touch));
    EXPECT_GE(sinceThePenLeft.elapsed(), 500);
}

TEST(PointerHub, touchFarFromAHoveringPenPressesControls)
{
    Desk desk;
    desk.window.resize(1000, 300);
    EventLog page(desk.add({0, 0, 1000, 300}));
    auto& control = desk.add<StockControl>({200, 0, 800, 50});
    const auto pressesAt = [&](const QPoint& place) {
        desk.fingerDown(1, place);
        desk.fingerUp(1, place);
        return std::exchange(control.presses, 0);
    };
    desk.pen(QEvent::TabletEnterProximity, {});
    desk.pen(QEvent::TabletMove, {20, 200}, Qt::NoButton);
    EXPECT_EQ(pressesAt({300, 20}), 0); // touch by the hand that holds the pen
    EXPECT_EQ(pressesAt({800, 20}), 1);
    EXPECT_EQ(pressesAt({800, 200}), 0);
    EXPECT_EQ(page.events(), "");
    EventLog ruler(desk.add({900, 200, 50, 50}));
    pressesAt({920, 220});
    EXPECT_EQ(ruler.events(), "pressed released tapped");
    desk.penDown({20, 200});
    EXPECT_EQ(pressesAt({800, 20}), 0);
    desk.penUp({20, 200});
    desk.pen(QEvent::TabletLeaveProximity, {});
}

TEST(PointerHub, palmTouchIsCanceledWhenThePenReturnsNextToIt)
{
    for (const bool isPenBackThere : {true, false}) {
        Desk desk;
        desk.window.resize(1000, 300);
        PointerHub::of(desk.window);
        auto& control = desk.add<StockControl>({0, 0, 1000, 50});
        desk.pen(QEvent::TabletEnterProximity, {});
        desk.pen(QEvent::TabletMove, {20, 200}, Qt::NoButton);
        desk.fingerDown(1, {800, 20});
        EXPECT_EQ(control.presses, 1); // far from the pen, so it may be the other hand
        desk.pen(QEvent::TabletMove, {isPenBackThere ? 700.0 : 60.0, 200}, Qt::NoButton);
        // Once the pen was detected elsewhere, it can move close to the other hand without canceling that touch.
        desk.pen(QEvent::TabletMove, {750, 200}, Qt::NoButton);
        EXPECT_EQ(control.losses, isPenBackThere ? 1 : 0);
        desk.fingerUp(1, {800, 20});
        EXPECT_EQ(control.releases, isPenBackThere ? 0 : 1);
        desk.pen(QEvent::TabletLeaveProximity, {});
    }
}

TEST(PointerHub, tapIsCanceledIfAPenFollowsSoonAndNearby)
{
    struct Case {
        int penX;
        quint64 delayMs; // from the touch to the first event of the pen
        const char* events;
    };
    for (const auto& [penX, delayMs, events] : {Case{100, 250, "tapCanceled"}, {100, 350, ""}, {950, 250, ""}}) {
        Desk desk;
        desk.window.resize(1000, 300);
        EventLog page(desk.add({0, 0, 1000, 300}));
        desk.fingerDown(1, {50, 50});
        desk.fingerUp(1, {50, 50});
        EXPECT_EQ(page.events(), "pressed released tapped");
        const quint64 penTime = page.samples.front().timestampMs + delayMs;
        desk.pen(QEvent::TabletMove, {double(penX), 50}, Qt::NoButton, Qt::NoButton, 0, penTime);
        EXPECT_EQ(page.events(), events) << penX << ' ' << delayMs;
        desk.pen(QEvent::TabletMove, {50, 50}, Qt::NoButton, Qt::NoButton, 0, penTime);
        EXPECT_EQ(page.events(), "") << "the tap was canceled twice";
    }
}

TEST(PointerHub, penDoubleClicksLikeAMouse)
{
    for (const PointerType type : {PointerType::Pen, PointerType::Mouse}) {
        Desk desk;
        EventLog page(desk.add({0, 0, 400, 300}));
        auto& control = desk.add<StockControl>({0, 0, 100, 100});
        const auto clickAt = [&](quint64 time) {
            if (type == PointerType::Pen) {
                desk.pen(QEvent::TabletPress, {50, 50}, Qt::LeftButton, Qt::LeftButton, 0.5, time);
                desk.pen(QEvent::TabletRelease, {50, 50}, Qt::NoButton, Qt::LeftButton, 0, time + 50);
            } else {
                desk.mouse(QEvent::MouseButtonPress, {50, 50}, Qt::LeftButton, Qt::LeftButton, time);
                desk.mouse(QEvent::MouseButtonRelease, {50, 50}, Qt::NoButton, Qt::LeftButton, time + 50);
            }
        };
        clickAt(1'000);
        clickAt(1'200);
        clickAt(3'000);
        EXPECT_EQ(control.presses, 3);
        // The hub sends the double clicks of a pen. Those of a mouse come from Qt, and are not simulated here.
        EXPECT_EQ(control.doubleClicks, type == PointerType::Pen ? 1 : 0);

        // If the first click hides the control, the second one must not reach the page behind it.
        control.isClosing = true;
        clickAt(5'000);
        clickAt(5'200);
        EXPECT_EQ(page.events(), "");
        clickAt(5'400);
        EXPECT_EQ(page.events(), "pressed released tapped");
    }
}

TEST(PointerHub, secondClickOnAClosedItemPressesOnlyTheNextRow)
{
    for (const bool isNextRow : {true, false}) {
        Desk desk;
        PointerHub::of(desk.window);
        auto& list = desk.add({0, 0, 100, 100});
        list.setFlag(QQuickItem::ItemIsFocusScope);
        auto& below = desk.add<StockControl>({0, 0, 100, 100}, isNextRow ? &list : nullptr);
        below.setZ(-1);
        auto& closing = desk.add<StockControl>({0, 0, 100, 100}, &list);
        closing.isClosing = true;
        for (const quint64 time : {1'000, 1'200}) {
            desk.mouse(QEvent::MouseButtonPress, {50, 50}, Qt::LeftButton, Qt::LeftButton, time);
            desk.mouse(QEvent::MouseButtonRelease, {50, 50}, Qt::NoButton, Qt::LeftButton, time + 50);
        }
        EXPECT_EQ(closing.presses, 1);
        EXPECT_EQ(below.presses, isNextRow ? 1 : 0);
    }
}

TEST(PointerHub, lostPointerIsCanceledAndTheNextPressWorks)
{
    Desk desk;
    EventLog page(desk.add({0, 0, 400, 300}));
    EventLog other(desk.add({0, 0, 0, 0}));
    PointerHub& hub = PointerHub::of(desk.window);

    desk.penDown({10, 10});
    desk.penMove({50, 10});
    EXPECT_TRUE(hub.capture(page.samples.back().pointerId, other));
    EXPECT_EQ(page.events(), "pressed canceled");
    desk.penUp({60, 10});
    EXPECT_EQ(page.events(), "");
    EXPECT_EQ(other.events(), "moved released");
    EXPECT_FALSE(hub.capture(page.samples.back().pointerId, other));

    desk.penDown({10, 10});
    QEvent blocked(QEvent::WindowBlocked);
    QCoreApplication::sendEvent(&desk.window, &blocked);
    EXPECT_EQ(page.events(), "pressed canceled");

    // If another window has received the release, the stroke is kept.
    desk.penDown({10, 10});
    desk.penDown({100, 10});
    desk.penUp({150, 10});
    EXPECT_EQ(page.events(), "pressed released pressed released");
    desk.mouseDown({10, 10});
    desk.mouseMove({200, 10}, Qt::NoButton);
    EXPECT_EQ(page.events(), "pressed released");
    desk.penDown({10, 10});
    desk.pen(QEvent::TabletMove, {200, 10}, Qt::NoButton, Qt::NoButton, 0);
    EXPECT_EQ(page.events(), "pressed released");
    EXPECT_EQ(page.samples.back().point, Point2D(10, 10));
}

TEST(PointerHub, tapsDependOnDistanceAndDuration)
{
    struct Case {
        const char* what;
        int distance;
        quint64 heldMs;
        const char* events;
    };
    for (const Case& c : {Case{"tap", 4, 100, "pressed released tapped"}, Case{"drag", 40, 100, "pressed released"},
             Case{"slow tap", 0, 2'000, "pressed released tapped"},
             Case{"small correction", 4, 2'000, "pressed released"}}) {
        for (const PointerType type : {PointerType::Pen, PointerType::Mouse}) {
            Desk desk;
            EventLog page(desk.add({0, 0, 400, 300}));
            const auto tapAt = [&](quint64 time) {
                const QPointF end(50 + c.distance, 50);
                if (type == PointerType::Pen) {
                    desk.pen(QEvent::TabletPress, {50, 50}, Qt::LeftButton, Qt::LeftButton, 0.5, time);
                    desk.pen(QEvent::TabletRelease, end, Qt::NoButton, Qt::LeftButton, 0, time + c.heldMs);
                } else {
                    desk.mouse(QEvent::MouseButtonPress, {50, 50}, Qt::LeftButton, Qt::LeftButton, time);
                    desk.mouse(QEvent::MouseButtonRelease, end, Qt::NoButton, Qt::LeftButton, time + c.heldMs);
                }
                return page.events();
            };
            EXPECT_EQ(tapAt(1'000), c.events) << c.what;
            if (c.heldMs > 100 || c.distance > 4)
                continue;
            EXPECT_EQ(tapAt(1'250), "pressed released doubleTapped");
            EXPECT_EQ(tapAt(1'400), "pressed released tapped"); // a third tap starts a new sequence
            EXPECT_EQ(tapAt(5'000), "pressed released tapped");
        }
    }
}

TEST(PointerHub, wheelIsLeftToScrollableStockControls)
{
    Desk desk;
    auto& sheet = desk.add({0, 0, 400, 300});
    EventLog page(sheet);
    desk.add<StockControl>({0, 0, 50, 50}, &sheet);
    auto& list = desk.add<StockControl>({50, 0, 50, 50}, &sheet);
    list.setProperty("wheelEnabled", true);
    const auto turnAt = [&](const QPointF& point) {
        QWheelEvent event(point, point, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&desk.window, &event);
        return page.events();
    };
    EXPECT_EQ(turnAt({200, 200}), "wheelTurned");
    EXPECT_EQ(turnAt({20, 20}), "wheelTurned"); // a button does not handle the wheel
    EXPECT_EQ(turnAt({70, 20}), "");
}

TEST(PointerHub, destroyedListenersLeaveNoConnections)
{
    class Item : public QQuickItem {
    public:
        using QQuickItem::QQuickItem;
        int connectionCount() const { return receivers(SIGNAL(windowChanged(QQuickWindow*))); }
    };
    Desk desk;
    auto& page = desk.add<Item>({0, 0, 100, 100});
    for (int stroke = 0; stroke < 3; ++stroke) {
        PointerListener listener;
        PointerHub::listen(page, listener);
    }
    EXPECT_EQ(page.connectionCount(), 1);
}

TEST(PointerHub, listenerMayBeDestroyedDuringAnEvent)
{
    class Mortal : public PointerListener {
    public:
        explicit Mortal(QQuickItem& item, std::unique_ptr<Mortal>& self) : _self(self)
        {
            PointerHub::listen(item, *this);
        }
        bool pointerPressed(const PointerSample&) override
        {
            _self.reset();
            return true;
        }

    private:
        std::unique_ptr<Mortal>& _self;
    };

    Desk desk;
    auto& sheet = desk.add({0, 0, 400, 300});
    std::unique_ptr<Mortal> mortal;
    mortal = std::make_unique<Mortal>(sheet, mortal);
    EventLog other(sheet);
    EXPECT_TRUE(desk.penDown({10, 10}));
    desk.penMove({50, 50});
    desk.frame();
    EXPECT_TRUE(desk.penUp({50, 50}));
    EXPECT_EQ(other.events(), "");
}
