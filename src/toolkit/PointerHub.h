#pragma once

#include <toolkit/PointerSample.h>

#include <QDeadlineTimer>
#include <QPointer>
#include <QQuickWindow>
#include <QWheelEvent>
#include <span>

// Hears of the pointers over an item: see `PointerHub::listen`. What is not overridden lets the event pass.
class PointerListener {
public:
    PointerListener() = default;
    PointerListener(const PointerListener&) = delete;
    PointerListener& operator=(const PointerListener&) = delete;
    virtual ~PointerListener() = default;

    // True takes the pointer: it belongs to this listener until it ends, wherever it moves.
    virtual bool pointerPressed(const PointerSample&) { return false; }
    // Everything that a pointer of this listener did since the last frame, in order and without gaps.
    virtual void pointerMoved(std::span<const PointerSample>) { }
    virtual void pointerReleased(const PointerSample&) { }
    // The pointer was lost or taken by somebody else: undo what it has begun. No release follows.
    virtual void pointerCanceled(const PointerSample&) { }
    // In place of `pointerMoved`, once a frame, while this listener holds two fingers; and from touchpads. When one is
    // lifted, the other goes on with `pointerMoved` from where the pinch left it. False has the fingers told one by
    // one.
    virtual bool pinched(const PinchStep&) { return false; }

    // Pressed and released on one spot, by a finger quickly. Told after the release, also when somebody took the press;
    // true keeps it from the items below. The second of two quick taps is a double tap and no tap.
    virtual bool tapped(const PointerSample&) { return false; }
    virtual bool doubleTapped(const PointerSample&) { return false; }
    // The last tap that this listener took came from the hand that holds the pen: undo what it has changed.
    virtual void tapCanceled() { }
    // The event's position is in the window's coordinates.
    virtual bool wheelTurned(const QWheelEvent&) { return false; }

    // Over the item or its children; a finger only while it touches. While a pointer is pressed, others hear nothing of
    // it. Hovering is told once a frame, with the latest sample. Who captures a finger that enters is the only one to
    // have it.
    virtual void pointerEntered(const PointerSample&) { }
    virtual void pointerHovered(const PointerSample&) { }
    virtual void pointerExited(const PointerSample&) { }

    // Whoever hears of a gesture may end it by destroying the listener that tells: this is how to notice.
    std::weak_ptr<PointerListener> life() const { return _life; }

private:
    std::shared_ptr<PointerListener> _life{this, [](PointerListener*) { }}; // owns nothing
};

// Where all mouse, touch and pen input of a window arrives first, as one kind of sample. A press is offered to the
// listeners of the topmost item under it, then to those of its parents. What nobody takes goes on to the stock
// controls, and so does everything on a stock control that lies on top.
//
// A pointer is pressed once and released once; other buttons in between are moves with other flags. While a pen is near
// the screen, and for half a second after, fingers near it are the writing hand and are ignored. The other hand may use
// all but what lies under the pen, as long as that does not write.
class PointerHub : public QObject {
    Q_OBJECT

public:
    // The hub lives as long as its window.
    static PointerHub& of(QQuickWindow& window);
    // Until the listener or the item is destroyed. The item may change its window.
    static void listen(QQuickItem& item, PointerListener& listener);

    // Hands a pressed pointer over to the listener; whoever had it hears `pointerCanceled`. False when it is not
    // pressed.
    bool capture(quint32 pointerId, PointerListener& owner);
    // The owner lets go of the pointer and hears no more of it; until its end it reaches nobody.
    void release(quint32 pointerId, const PointerListener& owner);
    // A pen is near: fingers may be the hand that holds it.
    bool isHandResting() const;
    // When somebody has drawn or dragged something last, in any window. While that goes on, the end lies ahead.
    static std::chrono::steady_clock::time_point workEnd() { return _workEnd; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class FrameStart;
    struct Pointer;
    using Pointers = std::vector<std::shared_ptr<Pointer>>;

    explicit PointerHub(QQuickWindow& window);

    // Each answers whether the event ends here.
    bool filter(QEvent& event);
    bool filterMouse(const QMouseEvent& event);
    bool filterPen(const QTabletEvent& event);
    bool filterTouch(const QTouchEvent& event);
    bool filterWheel(const QWheelEvent& event);
    bool filterTouchpad(const QNativeGestureEvent& event);
    void passOn(QEvent& event);
    void passOn(const QTabletEvent& pen);
    void freePopups(const QPointingDevice* screen);

    std::shared_ptr<Pointer> pointerOf(PointerType type, int deviceId = 0);
    Pointers pressedFingers() const;
    bool isOfWritingHand(const Pointer& finger);

    // Each answers whether the pointer belongs to a listener, or to nobody, and so its event must not go on.
    bool press(Pointer& pointer, const PointerSample& sample);
    bool move(Pointer& pointer, const PointerSample& sample);
    bool end(Pointer& pointer, const PointerSample& sample);
    void endUnseen(Pointer& pointer);
    static void cancel(Pointer& pointer);

    void tellWaitingMoves();
    void tellPinches();
    void tellTap(const Pointer& pointer);

    void penCameNear();
    void takeBackHandAt(const PointerSample& pen);
    void takeBack(const Pointers& fingers);
    void penLeft();
    void leaveNothingLit();

    QQuickWindow& _window;
    const std::unique_ptr<QQuickItem> _frameStart;
    Pointers _pointers;
    quint32 _lastId = 0;
    inline static std::chrono::steady_clock::time_point _workEnd;
    std::optional<PointerSample> _lastTap;
    std::weak_ptr<PointerListener> _tapTaker; // the listener that took the last tap, if a finger tapped
    struct Press {
        PointerSample press;
        QPointer<QQuickItem> taker;
        QPointer<QQuickItem> part; // of the window, in which it lay
    };
    std::optional<Press> _lastPress; // the first of a double click, maybe
    bool _isPassingOn = false;
    double _touchpadScale = 1; // of two fingers there, since they came down

    bool _isPenInRange = false;
    QDeadlineTimer _handRests{0};
};
