#pragma once

#include <toolkit/PointerGesture.h>

// One step of a drag. All points are in the coordinates of the gesture's reference item.
struct DragGestureArgs {
    Point2D start;
    Point2D previous;
    PointerSample current;
    quint64 startMs = 0;

    // Whether a canceled drag was probably made by the palm of the writing hand, which often touches the screen before
    // the pen is detected. The movement should then be reverted.
    bool isPalm() const
    {
        constexpr quint64 shortMs = 300;
        return current.type == PointerType::Touch && current.timestampMs <= startMs + shortMs;
    }
    Point2D delta() const { return current.point - previous; }
    Point2D displacement() const { return current.point - start; }
};

// Reports drags on an item: `dragStarted`, any number of `dragDelta`, and finally `dragCompleted` or `dragCanceled`.
// Follows one pointer at a time.
class DragGesture : public PointerGesture {
public:
    DragGesture(QQuickItem& target, QQuickItem& reference);
    // Begins a drag with a pointer that is already pressed, for example in `PointerListener::pointerPressed`. Does not
    // emit `dragStarted`. Returns null if the pointer is not pressed any more.
    static std::unique_ptr<DragGesture> start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer);
    // Cancels a drag that is under way.
    ~DragGesture() override;

    // Dead zones, in the coordinates of the reference item: `dragDelta` is not emitted before the pointer has moved
    // this far. The first `dragDelta` includes that distance. Later drags have no dead zone, unless `autoResetDeadZone`
    // is set.
    double touchSnapThreshold = 0;
    double penSnapThreshold = 0;
    double mouseSnapThreshold = 0;
    bool autoResetDeadZone = false;

    Event<const DragGestureArgs&> dragStarted;
    Event<const DragGestureArgs&> dragDelta;
    Event<const DragGestureArgs&> dragCompleted;
    Event<const DragGestureArgs&> dragCanceled;

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;

private:
    void begin(const PointerSample& press);
    void end(const PointerSample& last, const Event<const DragGestureArgs&>& event);
    double snapThreshold(PointerType type) const;

    PointerSample _latest;
    Point2D _startPoint;
    quint64 _startMs = 0;
    Point2D _lastPoint;
    bool _hasMoved = false;
};
