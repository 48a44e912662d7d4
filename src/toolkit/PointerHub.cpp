#include <toolkit/PointerHub.h>

#include <drawing/Conversions.h>
#include <toolkit/PointerGesture.h>
#include <toolkit/PointerRoute.h>
#include <toolkit/ViewHelpers.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScreen>
#include <QStyleHints>
#include <ranges>

using namespace std::chrono_literals;

namespace {

constexpr auto palmTimeout = 500ms;
// Timeout for a pen that lies on the screen, or whose leave event was lost. Without it, touches would be ignored
// forever.
constexpr auto penTimeout = 10s;
// Maximum distance between the two taps of a double tap, in pixels. A finger does not hit the same point twice.
constexpr double doubleTapDistance = 30;

// Returns the maximum distance between a pen and the palm of the hand that holds it, in pixels.
double palmDistance(const QQuickWindow& window)
{
    constexpr double inches = 4.2; // from the tip of the pen to the heel of the hand
    // Limits for the dots per inch, because some screens report a wrong physical size.
    constexpr double coarsest = 96;
    constexpr double finest = 200;
    return inches * std::clamp(window.screen()->physicalDotsPerInch(), coarsest, finest);
}

// Returns the listener, or null if it was destroyed. Does not return a shared_ptr, because `lifetime` would then not
// expire if the listener is destroyed while it handles an event.
PointerListener* alive(const std::weak_ptr<PointerListener>& listener)
{
    return listener.lock().get();
}

// Whether a mouse event was synthesized from a pen or touch event, which the hub has already handled.
bool isSynthesized(const QMouseEvent& event)
{
    using enum QInputDevice::DeviceType;
    const auto type = event.deviceType();
    return event.source() != Qt::MouseEventNotSynthesized || type == TouchScreen || type == Stylus || type == Airbrush
        || type == Puck;
}

// Whether this is a tablet event. `sendToQtQuick` converts such events to mouse events, because with tablet events, a
// slider on a draggable panel would not move, and a `MouseArea` would not notice when it loses the pen.
bool isTabletEvent(const QEvent& event)
{
    return event.type() == QEvent::TabletPress || event.type() == QEvent::TabletMove
        || event.type() == QEvent::TabletRelease;
}

bool isWithin(const PointerSample& first, const PointerSample& second, int milliseconds)
{
    return second.timestampMs - first.timestampMs <= static_cast<quint64>(milliseconds);
}

bool isDouble(const PointerSample& first, const PointerSample& second)
{
    return first.type == second.type
        && isWithin(first, second, QGuiApplication::styleHints()->mouseDoubleClickInterval())
        && first.point.distanceTo(second.point) <= doubleTapDistance;
}

bool isShown(const QQuickItem* item)
{
    return item && item->window() && item->isVisible() && item->isEnabled();
}

// Returns the panel, list or screen that contains an item. This is the closest focus scope, so rows of lists must not
// be focus scopes.
QQuickItem* focusScopeOf(const QQuickItem& item)
{
    QQuickItem* focusScope = item.parentItem();
    while (focusScope && !focusScope->isFocusScope())
        focusScope = focusScope->parentItem();
    return focusScope;
}

} // namespace

struct PointerHub::Pointer {
    PointerType type = PointerType::Mouse;
    int deviceId = 0;
    quint32 id = 0;

    PointerSample latest;
    // Samples since the last frame.
    std::vector<PointerSample> pendingSamples;
    // Listeners that have received `pointerEntered`, but not `pointerExited`.
    PointerRoute::ListenerEntries hoveredListeners;

    bool isPressed = false;
    // Whether no listener has taken the press, so that Qt Quick receives the events. Otherwise the events go to
    // `owner`, or are ignored if that is null.
    bool isForStockControls = false;
    std::weak_ptr<PointerListener> owner;
    PointerRoute route;
    PointerSample pressed;
    QElapsedTimer sincePress;
    bool mayTap = false;
    bool isSecondPress = false; // second press of a double click on a stock control
    bool isCheckedForPalm = false; // `cancelPalmTouchesAt` has already checked this touch
    // Last position that was reported to the owner.
    Point2D reportedPoint;

    void update(const PointerSample& sample);
    void setHoveredListeners(PointerRoute::ListenerEntries now);
    void updateHoveredListeners(const QQuickWindow& window);
};

void PointerHub::Pointer::update(const PointerSample& sample)
{
    latest = sample;
    latest.pointerId = id;
    mayTap = mayTap && sample.point.distanceTo(pressed.point) <= QGuiApplication::styleHints()->startDragDistance();
    // While the pointer is pressed, the gesture is assumed to last for two more seconds, because a pointer that does
    // not move sends no events.
    if (dynamic_cast<PointerGesture*>(alive(owner)))
        _lastGestureEnd = std::chrono::steady_clock::now() + (isPressed ? 2s : 0s);
}

// Replaces the list of listeners. Calls `pointerExited` of the removed ones and `pointerEntered` of the new ones.
void PointerHub::Pointer::setHoveredListeners(PointerRoute::ListenerEntries now)
{
    const auto isMissingIn = [](const PointerRoute::ListenerEntries& listenerEntries) {
        return [&listenerEntries](const PointerRoute::ListenerEntry& wanted) {
            return std::ranges::none_of(listenerEntries, [&](const PointerRoute::ListenerEntry& entry) {
                return alive(entry.listener) == alive(wanted.listener);
            });
        };
    };
    const PointerRoute::ListenerEntries before = std::exchange(hoveredListeners, now);
    const PointerSample sample = latest;
    for (const PointerRoute::ListenerEntry& entry : before | std::views::filter(isMissingIn(now)))
        if (PointerListener* listener = alive(entry.listener))
            runGuarded([&] { listener->pointerExited(sample); });
    for (const PointerRoute::ListenerEntry& entry : now | std::views::filter(isMissingIn(before)))
        if (PointerListener* listener = alive(entry.listener))
            runGuarded([&] { listener->pointerEntered(sample); });
}

void PointerHub::Pointer::updateHoveredListeners(const QQuickWindow& window)
{
    if (!isPressed) {
        setHoveredListeners(type == PointerType::Touch ? PointerRoute::ListenerEntries()
                                                       : PointerRoute::find(window, latest.point).listenerEntries());
        return;
    }
    PointerRoute::ListenerEntries inside = route.listenerEntries();
    std::erase_if(inside, [&](const PointerRoute::ListenerEntry& entry) {
        return !entry.item || !entry.item->contains(toQt(latest.relativeTo(*entry.item).point));
    });
    setHoveredListeners(std::move(inside));
}

// Reports the moves while Qt polishes the window's items, so that changes made by listeners are part of the frame that
// is being prepared. If the moves were reported earlier, Qt would schedule an additional frame without changes. With a
// GPU, the next moves would then wait until that frame is on the screen.
class PointerHub::FrameStart : public QQuickItem {
public:
    explicit FrameStart(PointerHub& hub) : _hub(hub) { setParentItem(hub._window.contentItem()); }

protected:
    void updatePolish() override { _hub.deliverPendingMoves(); }

private:
    PointerHub& _hub;
};

PointerHub::PointerHub(QQuickWindow& window)
    : QObject(&window), _window(window), _frameStart(std::make_unique<FrameStart>(*this))
{
    // Makes Qt report all moves, not only the latest one of each frame. On X11, this attribute has no effect before the
    // application object exists.
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    // Proximity events of a pen are sent to the application, not to the window.
    QCoreApplication::instance()->installEventFilter(this);
}

PointerHub& PointerHub::of(QQuickWindow& window)
{
    if (auto* hub = window.findChild<PointerHub*>(QString(), Qt::FindDirectChildrenOnly))
        return *hub;
    return *new PointerHub(window);
}

void PointerHub::listen(QQuickItem& item, PointerListener& listener)
{
    if (!PointerRoute::add(item, listener))
        return; // the hub was created for an earlier listener
    const auto findHub = [](QQuickWindow* window) {
        if (window)
            of(*window);
    };
    findHub(item.window());
    connect(&item, &QQuickItem::windowChanged, findHub);
}

bool PointerHub::capture(quint32 pointerId, PointerListener& owner)
{
    const auto pointer = std::ranges::find(_pointers, pointerId, &Pointer::id);
    if (pointer == _pointers.end() || !(*pointer)->isPressed || (*pointer)->isForStockControls)
        return false;
    const PointerSample latest = (*pointer)->latest;
    PointerListener* const before = alive(std::exchange((*pointer)->owner, owner.lifetime()));
    (*pointer)->update(latest); // updates `_lastGestureEnd` for the new owner
    if (before && before != &owner)
        runGuarded([&] { before->pointerCanceled(latest); });
    return true;
}

void PointerHub::release(quint32 pointerId, const PointerListener& owner)
{
    for (const auto& pointer : _pointers)
        if (pointer->id == pointerId && alive(pointer->owner) == &owner)
            pointer->owner.reset();
}

bool PointerHub::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::TabletEnterProximity) {
        _isPenInRange = true;
        onPenNear();
    } else if (event->type() == QEvent::TabletLeaveProximity) {
        onPenLeft();
    }
    if (watched != &_window || _isSendingToQtQuick)
        return false;
    const bool isTaken = filter(*event);
    if (!isTaken && !isTabletEvent(*event))
        return false;
    if (!isTaken)
        sendToQtQuick(static_cast<const QTabletEvent&>(*event));
    event->accept();
    return true;
}

bool PointerHub::filter(QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        return filterMouse(static_cast<QMouseEvent&>(event));
    case QEvent::TabletPress:
    case QEvent::TabletMove:
    case QEvent::TabletRelease:
        return filterPen(static_cast<QTabletEvent&>(event));
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
        return filterTouch(static_cast<QTouchEvent&>(event));
    case QEvent::Wheel:
        return filterWheel(static_cast<QWheelEvent&>(event));
    case QEvent::NativeGesture:
        return filterTouchpad(static_cast<QNativeGestureEvent&>(event));
    case QEvent::Leave:
        if (const auto mouse = pointerOf(PointerType::Mouse); !mouse->isPressed)
            mouse->setHoveredListeners({});
        return false;
    case QEvent::TouchCancel:
        for (const auto& finger : pressedFingers()) {
            std::erase(_pointers, finger);
            cancel(*finger);
        }
        return false;
    case QEvent::Hide:
    case QEvent::WindowBlocked: // a dialog has opened, which may receive the release
        for (const auto& pointer : std::exchange(_pointers, {})) {
            pointer->latest.isInterrupted = true;
            cancel(*pointer);
        }
        return false;
    default:
        return false;
    }
}

bool PointerHub::filterMouse(const QMouseEvent& event)
{
    if (isSynthesized(event))
        return false;

    const auto mouse = pointerOf(PointerType::Mouse);
    const PointerSample sample = PointerSample::from(event);
    const bool isLastRelease = event.type() == QEvent::MouseButtonRelease && event.buttons() == Qt::NoButton;
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (isLastRelease)
        return end(*mouse, sample);
    if (isPress && !mouse->isPressed)
        return press(*mouse, sample);
    if (mouse->isPressed && event.buttons() == Qt::NoButton)
        endLostPress(*mouse);
    return move(*mouse, sample);
}

bool PointerHub::filterPen(const QTabletEvent& event)
{
    onPenNear();
    const auto pen = pointerOf(PointerType::Pen);
    const PointerSample sample = PointerSample::from(event);
    cancelPalmTouchesAt(sample);
    // Barrel buttons also send press and release events, sometimes together with the tip. Only the tip presses the
    // pointer.
    const bool isTipDown = event.buttons() & Qt::LeftButton;
    if (event.type() == QEvent::TabletMove) {
        if (pen->isPressed && !isTipDown)
            endLostPress(*pen);
        return move(*pen, sample);
    }
    if (isTipDown && (!pen->isPressed || event.button() == Qt::LeftButton))
        return press(*pen, sample);
    if (!isTipDown && pen->isPressed)
        return end(*pen, sample);
    return move(*pen, sample);
}

bool PointerHub::filterTouch(const QTouchEvent& event)
{
    QList<QEventPoint> unhandled;
    for (const QEventPoint& point : event.points()) {
        const auto finger = pointerOf(PointerType::Touch, point.id());
        const PointerSample sample = PointerSample::from(event, point);
        bool isHandled = finger->isPressed && !finger->isForStockControls;
        if (point.state() == QEventPoint::Pressed)
            isHandled = press(*finger, sample);
        else if (point.state() == QEventPoint::Updated && finger->isPressed)
            isHandled = move(*finger, sample);
        else if (point.state() == QEventPoint::Released)
            isHandled = end(*finger, sample);
        if (!finger->isPressed)
            std::erase(_pointers, finger);
        if (!isHandled)
            unhandled.push_back(point);
    }
    if (pressedFingers().empty())
        clearHover();
    // Pop-ups must be reset before a new touch reaches them. Checking for a TouchBegin event is not enough, because Qt
    // sends none if another finger, or the palm of the writing hand, is already on the screen.
    const auto isNew = [](const QEventPoint& finger) { return finger.state() == QEventPoint::Pressed; };
    if (!unhandled.empty() && std::ranges::all_of(unhandled, isNew))
        resetPopupTouches(event.pointingDevice());
    if (unhandled.size() == event.points().size())
        return false;
    if (!unhandled.empty()) {
        QTouchEvent unhandledEvent(event.type(), event.pointingDevice(), event.modifiers(), unhandled);
        unhandledEvent.setTimestamp(event.timestamp());
        sendToQtQuick(unhandledEvent);
    }
    return true;
}

bool PointerHub::filterWheel(const QWheelEvent& event)
{
    const PointerRoute route = PointerRoute::find(_window, toPortable(event.position()), "letsWheelThrough");
    return !route.isStockScroller()
        && route.offer([&](PointerListener& listener) { return listener.wheelTurned(event); }).has_value();
}

// The value of each event is added to the total scale, which is 1 when the gesture begins.
bool PointerHub::filterTouchpad(const QNativeGestureEvent& event)
{
    constexpr double smallest = 0.01;
    if (event.gestureType() == Qt::BeginNativeGesture)
        _touchpadScale = 1;
    if (event.gestureType() != Qt::ZoomNativeGesture)
        return false;
    const double before = std::exchange(_touchpadScale, std::max(_touchpadScale + event.value(), smallest));
    const Point2D center = toPortable(event.position());
    const PinchStep step{center, center, _touchpadScale / before};
    const auto offer = [&](PointerListener& listener) { return listener.pinched(step); };
    return PointerRoute::find(_window, center, "letsWheelThrough").offer(offer).has_value();
}

// Sends an event to Qt Quick, bypassing the hub.
void PointerHub::sendToQtQuick(QEvent& event)
{
    const QScopedValueRollback sending(_isSendingToQtQuick, true);
    QCoreApplication::sendEvent(&_window, &event);
}

void PointerHub::sendToQtQuick(const QTabletEvent& pen)
{
    const auto sendAs = [&](QEvent::Type type) {
        QMouseEvent mouse(type, pen.position(), pen.position(), pen.globalPosition(), pen.button(), pen.buttons(),
            pen.modifiers(), Qt::MouseEventSynthesizedByApplication);
        mouse.setTimestamp(pen.timestamp());
        sendToQtQuick(mouse);
    };
    if (pen.type() == QEvent::TabletMove)
        return sendAs(QEvent::MouseMove);
    if (pen.type() == QEvent::TabletRelease)
        return sendAs(QEvent::MouseButtonRelease);
    sendAs(QEvent::MouseButtonPress);
    if (pointerOf(PointerType::Pen)->isSecondPress)
        sendAs(QEvent::MouseButtonDblClick);
}

// Makes Qt's pop-ups accept new touches. A pop-up ignores all other fingers until the first one is released. It is not
// notified if that touch is canceled, or if it ends after the pop-up has closed, and would then ignore all touches when
// it is opened again.
void PointerHub::resetPopupTouches(const QPointingDevice* screen)
{
    QTouchEvent cancel(QEvent::TouchCancel, screen);
    const auto* const layer = tryFindChild(_window.contentItem(), "QQuickOverlay");
    for (auto* const popup : layer ? layer->childItems() : QList<QQuickItem*>())
        QCoreApplication::sendEvent(popup, &cancel);
}

std::shared_ptr<PointerHub::Pointer> PointerHub::pointerOf(PointerType type, int deviceId)
{
    for (const auto& pointer : _pointers)
        if (pointer->type == type && pointer->deviceId == deviceId)
            return pointer;
    auto pointer = std::make_shared<Pointer>();
    pointer->type = type;
    pointer->deviceId = deviceId;
    pointer->id = ++_lastId;
    _pointers.push_back(pointer);
    return pointer;
}

PointerHub::Pointers PointerHub::pressedFingers() const
{
    Pointers fingers = _pointers;
    std::erase_if(
        fingers, [](const auto& pointer) { return pointer->type != PointerType::Touch || !pointer->isPressed; });
    return fingers;
}

bool PointerHub::press(Pointer& pointer, const PointerSample& sample)
{
    endLostPress(pointer);
    deliverPendingMoves();

    pointer.update(sample);
    pointer.pressed = pointer.latest;
    pointer.sincePress.start();
    pointer.reportedPoint = sample.point;
    pointer.isPressed = true;
    pointer.isForStockControls = false;
    pointer.mayTap = false;
    pointer.route =
        PointerRoute::find(_window, sample.point, sample.type == PointerType::Touch ? "letsTouchThrough" : nullptr);
    const QPointer<QQuickItem> top = pointer.route.top();
    const bool isOnSomething = top;

    const auto first = std::exchange(_lastPress, {});
    const bool isSecond = first && isDouble(first->press, pointer.pressed);
    pointer.isSecondPress = isSecond && first->target == top;
    // Whether the first press has closed a row of a list, and the next row has moved below the pointer. Users quickly
    // close several rows in this way.
    const bool isNextRow =
        pointer.route.isStockControl() && first && first->focusScope && first->focusScope->isAncestorOf(top);
    // Whether the first press was a stroke of the pen that has closed a pop-up. The user then continues to write.
    const bool isNextStroke =
        sample.type == PointerType::Pen && first && first->target && first->target->inherits("QQuickOverlay");
    // Ignores the second press of a double click if the first one has closed the pressed item. Otherwise the second one
    // would press what is behind that item.
    const bool isLate = isSecond && !isShown(first->target) && !isNextRow && !isNextStroke;
    if (isLate || isPalm(pointer)) {
        pointer.route = {};
        return true;
    }
    pointer.setHoveredListeners(pointer.route.listenerEntries());
    pointer.mayTap = sample.buttons == Qt::LeftButton;
    if (const Pointers fingers = pressedFingers(); fingers.size() > 1)
        for (const auto& finger : fingers)
            finger->mayTap = false;

    const PointerSample press = pointer.pressed;
    const auto offer = [&](PointerListener& listener) {
        const auto lifetime = listener.lifetime();
        const PointerListener* const before = alive(pointer.owner);
        if (!listener.pointerPressed(press))
            return false;
        if (!lifetime.expired() && alive(pointer.owner) == before)
            capture(press.pointerId, listener);
        return true;
    };
    const bool isOffered = !pointer.route.isStockControl() && !alive(pointer.owner);
    const auto target = isOffered ? pointer.route.offer(offer) : std::nullopt;
    pointer.isForStockControls = !target && !alive(pointer.owner);
    if (isOnSomething && !isSecond)
        _lastPress = {press, target ? target->item : top, top ? focusScopeOf(*top) : nullptr};
    return !pointer.isForStockControls;
}

// Whether to ignore a touch, because it is probably the palm of the writing hand. While the pen is pressed, this
// applies to all touches, otherwise to touches near the pen, and to those on the page that the pen points at. Other
// touches may press a control or move a ruler.
bool PointerHub::isPalm(const Pointer& finger)
{
    if (finger.type != PointerType::Touch || !isPenNear())
        return false;
    const auto pen = pointerOf(PointerType::Pen);
    if (pen->isPressed || finger.pressed.point.distanceTo(pen->latest.point) <= palmDistance(_window))
        return true;
    return !finger.route.isStockControl()
        && finger.route.sharesListenerWith(PointerRoute::find(_window, pen->latest.point));
}

bool PointerHub::move(Pointer& pointer, const PointerSample& sample)
{
    pointer.update(sample);
    if (!pointer.isPressed)
        pointer.pendingSamples.clear(); // only the latest position matters for hovering
    if (!pointer.isForStockControls) {
        pointer.pendingSamples.push_back(pointer.latest);
        _frameStart->polish();
        _window.requestUpdate(); // within a nested event loop, `polish` does not schedule a frame
    }
    return pointer.isPressed && !pointer.isForStockControls;
}

bool PointerHub::end(Pointer& pointer, const PointerSample& sample)
{
    deliverPendingMoves();
    if (!std::exchange(pointer.isPressed, false))
        return false;

    const bool isForStockControls = std::exchange(pointer.isForStockControls, false);
    pointer.update(sample);
    const PointerSample last = pointer.latest;
    if (PointerListener* owner = alive(std::exchange(pointer.owner, {})))
        runGuarded([&] { owner->pointerReleased(last); });
    deliverTap(pointer);
    pointer.updateHoveredListeners(_window);
    return !isForStockControls;
}

// Ends a press whose release event was lost, and keeps what the pointer has done.
void PointerHub::endLostPress(Pointer& pointer)
{
    pointer.mayTap = false;
    end(pointer, pointer.latest);
}

// Cancels what the pointer has begun. Its remaining events are ignored, even if it is still pressed.
void PointerHub::cancel(Pointer& pointer)
{
    // The gesture ends now, and not in the future, as `update` has assumed.
    _lastGestureEnd = std::min(_lastGestureEnd, std::chrono::steady_clock::now());
    pointer.pendingSamples.clear();
    pointer.mayTap = false;
    PointerSample last = pointer.latest;
    last.timestampMs = pointer.pressed.timestampMs + static_cast<quint64>(pointer.sincePress.elapsed());
    if (PointerListener* owner = alive(std::exchange(pointer.owner, {})))
        runGuarded([&] { owner->pointerCanceled(last); });
    pointer.route = {};
    pointer.setHoveredListeners({});
}

void PointerHub::deliverPendingMoves()
{
    deliverPinches();
    for (const auto& pointer : Pointers(_pointers)) {
        const std::vector<PointerSample> samples = std::exchange(pointer->pendingSamples, {});
        if (samples.empty())
            continue;
        pointer->updateHoveredListeners(_window);
        pointer->reportedPoint = samples.back().point;
        if (PointerListener* owner = alive(pointer->owner))
            runGuarded([&] { owner->pointerMoved(samples); });
        if (pointer->isPressed)
            continue;
        for (const PointerRoute::ListenerEntry& entry : PointerRoute::ListenerEntries(pointer->hoveredListeners))
            if (PointerListener* listener = alive(entry.listener))
                runGuarded([&] { listener->pointerHovered(samples.back()); });
    }
}

void PointerHub::deliverPinches()
{
    const Pointers fingers = pressedFingers();
    for (const auto& first : fingers) {
        PointerListener* const owner = alive(first->owner);
        Pointers held = fingers;
        std::erase_if(held, [&](const auto& finger) { return alive(finger->owner) != owner; });
        const bool hasMoved =
            std::ranges::any_of(held, [](const auto& finger) { return !finger->pendingSamples.empty(); });
        if (!owner || held.size() < 2 || held.front() != first || !hasMoved)
            continue;

        const Line2D before(held[0]->reportedPoint, held[1]->reportedPoint);
        const Line2D now(held[0]->latest.point, held[1]->latest.point);
        const PinchStep step{
            before.midPoint(), now.midPoint(), before.length() > 0 ? now.length() / before.length() : 1};
        bool isTaken = false;
        runGuarded([&] { isTaken = owner->pinched(step); });
        if (!isTaken)
            continue;
        for (const auto& finger : held) {
            finger->reportedPoint = finger->latest.point;
            finger->pendingSamples.clear();
        }
    }
}

void PointerHub::deliverTap(const Pointer& pointer)
{
    const PointerSample tap = pointer.pressed;
    // A touch must be short, otherwise it is a resting finger. A click with a mouse or pen may be slow, unless the
    // pointer has moved: then the user has adjusted something, even if only by a pixel.
    const double tolerance = tap.type == PointerType::Pen ? 2 : 0; // nobody holds a pen completely still
    const bool isQuick = isWithin(tap, pointer.latest, QGuiApplication::styleHints()->mousePressAndHoldInterval());
    const bool isStill = tap.type != PointerType::Touch && tap.point.distanceTo(pointer.latest.point) <= tolerance;
    if (!pointer.mayTap || pointer.route.isStockControl() || !(isQuick || isStill))
        return;

    const bool isSecond = _lastTap && isDouble(*_lastTap, tap);
    _lastTap = isSecond ? std::nullopt : std::optional(tap);
    const auto target = pointer.route.offer(
        [&](PointerListener& listener) { return isSecond ? listener.doubleTapped(tap) : listener.tapped(tap); });
    _lastTapListener = target && tap.type == PointerType::Touch ? target->listener : std::weak_ptr<PointerListener>();
}

// Cancels touches when a pen approaches, because they may come from the palm.
void PointerHub::onPenNear()
{
    const bool wasAway = !isPenNear();
    _palmRejection.setRemainingTime(_isPenInRange ? penTimeout : palmTimeout);
    if (wasAway)
        cancelTouches(pressedFingers());
}

// Cancels touches of the palm that have reached a stock control. `isPalm` cannot recognize the palm if the pen returns
// at another position, because the hand touches the screen before the pen is detected there.
void PointerHub::cancelPalmTouchesAt(const PointerSample& pen)
{
    const auto isNearPen = [&](const PointerSample& finger) {
        return finger.point.distanceTo(pen.point) <= palmDistance(_window);
    };
    Pointers palmTouches;
    for (const auto& finger : pressedFingers()) {
        const bool isNew = !std::exchange(finger->isCheckedForPalm, true);
        if (isNew && finger->isForStockControls && isNearPen(finger->pressed))
            palmTouches.push_back(finger);
    }
    cancelTouches(palmTouches);

    // Undoes the last tap if it came from the heel of the hand, which may touch the screen briefly just before the pen
    // is detected.
    constexpr int timeoutMs = 300;
    PointerListener* const target = alive(std::exchange(_lastTapListener, {}));
    if (target && _lastTap && isWithin(*_lastTap, pen, timeoutMs) && isNearPen(*_lastTap))
        runGuarded([&] { target->tapCanceled(); });
}

void PointerHub::cancelTouches(const Pointers& fingers)
{
    if (fingers.empty())
        return;
    for (const auto& finger : fingers) {
        finger->isForStockControls = false;
        cancel(*finger);
    }
    for (const QInputDevice* device : QInputDevice::devices()) {
        if (device->type() != QInputDevice::DeviceType::TouchScreen)
            continue;
        const auto* const screen = static_cast<const QPointingDevice*>(device);
        QTouchEvent cancelEvent(QEvent::TouchCancel, screen);
        sendToQtQuick(cancelEvent);
        resetPopupTouches(screen);
    }
}

void PointerHub::onPenLeft()
{
    _isPenInRange = false;
    _palmRejection.setRemainingTime(palmTimeout);
    const auto pen = pointerOf(PointerType::Pen);
    endLostPress(*pen);
    pen->setHoveredListeners({});
    clearHover();
}

// Removes the hover effect after a finger was lifted or the pen was moved away, because Qt does not.
void PointerHub::clearHover()
{
    const auto sendLeaveEvent = [this] {
        QEvent event(QEvent::Leave);
        sendToQtQuick(event);
    };
    QMetaObject::invokeMethod(
        this, sendLeaveEvent, Qt::QueuedConnection); // after the controls have received the release
}

bool PointerHub::isPenNear() const
{
    return !_palmRejection.hasExpired() || std::ranges::any_of(_pointers, [](const auto& pointer) {
        return pointer->type == PointerType::Pen && pointer->isPressed;
    });
}
