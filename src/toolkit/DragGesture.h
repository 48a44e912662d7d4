#pragma once

#include <toolkit/PointerGesture.h>

// One step of a drag. All points are in the coordinates of the gesture's reference item.
struct DragGestureArgs {
    Point2D start;
    // Where the pointer was at the last step.
    Point2D previous;
    PointerSample current;
    quint64 startMs = 0;

    // The hand that writes often lands before its pen is seen, and settles: what it has moved until it was cancelled
    // goes back, as on the pages.
    bool isOfWritingHand() const
    {
        constexpr quint64 shortMs = 300;
        return current.type == PointerType::Touch && current.timestampMs <= startMs + shortMs;
    }
    Point2D delta() const { return current.point - previous; }
    Point2D displacement() const { return current.point - start; }
};

// Follows one pointer at a time from the press on an item: a start, steps, and either a completion or a cancellation.
class DragGesture : public PointerGesture {
public:
    DragGesture(QQuickItem& target, QQuickItem& reference);
    // Takes over a pointer that is pressed already, as a listener does with the press that it is being offered. Such a
    // drag has no `dragStarted`. Nothing when the pointer has gone.
    static std::unique_ptr<DragGesture> start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer);
    // Cancels a drag that is under way.
    ~DragGesture() override;

    // How far the pointer must get from its start before the first step, which then tells the whole way. Once that far,
    // later drags begin at once, unless the dead zone comes back with each.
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
