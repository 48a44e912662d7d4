#pragma once

#include <toolkit/PointerSample.h>

#include <QDeadlineTimer>
#include <QPointer>
#include <QQuickWindow>
#include <QWheelEvent>
#include <span>

// Receives the pointer events of an item, see `PointerHub::listen`. Events whose function is not overridden go to the
// next listener.
class PointerListener {
public:
    PointerListener() = default;
    PointerListener(const PointerListener&) = delete;
    PointerListener& operator=(const PointerListener&) = delete;
    virtual ~PointerListener() = default;

    // Return true to take the pointer. This listener then receives all events of the pointer until the release, even
    // outside of the item.
    virtual bool pointerPressed(const PointerSample&) { return false; }
    // Receives all samples since the previous call, in order, of a pointer that this listener has taken.
    virtual void pointerMoved(std::span<const PointerSample>) { }
    virtual void pointerReleased(const PointerSample&) { }
    // The pointer was lost, or taken by another listener. Undo what the press has begun. No release follows.
    virtual void pointerCanceled(const PointerSample&) { }
    // Called instead of `pointerMoved` while this listener has taken two fingers, and for touchpad gestures. After one
    // finger was lifted, `pointerMoved` continues with the other one. Return false to get `pointerMoved` for each
    // finger instead.
    virtual bool pinched(const PinchStep&) { return false; }

    // The pointer was released where it was pressed, and quickly if it is a finger. Called after the release, even if a
    // listener has taken the press. Return true to keep the tap from the items below. The second of two quick taps only
    // calls `doubleTapped`.
    virtual bool tapped(const PointerSample&) { return false; }
    virtual bool doubleTapped(const PointerSample&) { return false; }
    // The last tap that this listener has handled came from the palm of the writing hand. Undo what it has changed.
    virtual void tapCanceled() { }
    // The event's position is in the window's coordinates.
    virtual bool wheelTurned(const QWheelEvent&) { return false; }

    // Called while the pointer is over the item or its children, or touches them if it is a finger. While a pointer is
    // pressed, only the listeners at the position of the press are called. `pointerHovered` is called once per frame,
    // with the latest sample. If a listener captures a finger in `pointerEntered`, no other listener receives the
    // press.
    virtual void pointerEntered(const PointerSample&) { }
    virtual void pointerHovered(const PointerSample&) { }
    virtual void pointerExited(const PointerSample&) { }

    // Expires when the listener is destroyed. A handler of a gesture's event may destroy the gesture, so check this
    // after emitting an event.
    std::weak_ptr<PointerListener> lifetime() const { return _lifetime; }

private:
    std::shared_ptr<PointerListener> _lifetime{this, [](PointerListener*) { }}; // does not own the listener
};

// Receives all mouse, touch and pen events of a window before Qt Quick does, and converts them to a common type. Offers
// a press to the listeners of the topmost item at that position, then to those of its parents. Qt Quick receives the
// events that no listener takes, and all events if the topmost item is a stock control: an item without listeners that
// accepts presses itself, such as a button.
//
// Each pointer is pressed once and released once; other buttons in between are reported as moves with different
// `buttons`. Implements palm rejection: while a pen is near the screen, and for half a second after that, touches near
// the pen are ignored. Other touches are ignored only while the pen writes, or on the item below the pen.
class PointerHub : public QObject {
    Q_OBJECT

public:
    // Returns the hub of a window, and creates it on first use. The window owns it.
    static PointerHub& of(QQuickWindow& window);
    // Registers a listener until it or the item is destroyed. The item may move to another window.
    static void listen(QQuickItem& item, PointerListener& listener);

    // Gives a pressed pointer to the listener, and calls `pointerCanceled` of its previous owner. Returns false if the
    // pointer is not pressed, or if its events go to stock controls.
    bool capture(quint32 pointerId, PointerListener& owner);
    // Releases a pointer from its owner. Nothing receives its events until the next press.
    void release(quint32 pointerId, const PointerListener& owner);
    // Whether a pen is near the screen, so that touches may come from the palm.
    bool isPenNear() const;
    // Returns when the user has last drawn or dragged anything in any window. During a gesture, the returned time is in
    // the future.
    static std::chrono::steady_clock::time_point lastGestureEnd() { return _lastGestureEnd; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class FrameStart;
    struct Pointer;
    using Pointers = std::vector<std::shared_ptr<Pointer>>;

    explicit PointerHub(QQuickWindow& window);

    // The filters return whether the event was handled, so that Qt Quick must not receive it.
    bool filter(QEvent& event);
    bool filterMouse(const QMouseEvent& event);
    bool filterPen(const QTabletEvent& event);
    bool filterTouch(const QTouchEvent& event);
    bool filterWheel(const QWheelEvent& event);
    bool filterTouchpad(const QNativeGestureEvent& event);
    void sendToQtQuick(QEvent& event);
    void sendToQtQuick(const QTabletEvent& pen);
    void resetPopupTouches(const QPointingDevice* screen);

    std::shared_ptr<Pointer> pointerOf(PointerType type, int deviceId = 0);
    Pointers pressedFingers() const;
    bool isPalm(const Pointer& finger);

    // `press`, `move` and `end` return whether the pointer belongs to a listener or is ignored, so that Qt Quick must
    // not receive the event.
    bool press(Pointer& pointer, const PointerSample& sample);
    bool move(Pointer& pointer, const PointerSample& sample);
    bool end(Pointer& pointer, const PointerSample& sample);
    void endLostPress(Pointer& pointer);
    static void cancel(Pointer& pointer);

    void deliverPendingMoves();
    void deliverPinches();
    void deliverTap(const Pointer& pointer);

    void onPenNear();
    void cancelPalmTouchesAt(const PointerSample& pen);
    void cancelTouches(const Pointers& fingers);
    void onPenLeft();
    void clearHover();

    QQuickWindow& _window;
    const std::unique_ptr<QQuickItem> _frameStart;
    Pointers _pointers;
    quint32 _lastId = 0;
    inline static std::chrono::steady_clock::time_point _lastGestureEnd;
    std::optional<PointerSample> _lastTap;
    std::weak_ptr<PointerListener> _lastTapListener; // listener that has handled the last tap, if that was a touch
    struct Press {
        PointerSample press;
        QPointer<QQuickItem> target;
        QPointer<QQuickItem> focusScope; // focus scope around the pressed item
    };
    std::optional<Press> _lastPress; // may be the first press of a double click
    bool _isSendingToQtQuick = false;
    double _touchpadScale = 1; // total scale since a touchpad gesture began

    bool _isPenInRange = false;
    QDeadlineTimer _palmRejection{0};
};
