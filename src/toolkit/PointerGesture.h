#pragma once

#include <framework/Event.h>
#include <toolkit/PointerHub.h>

#include <QPointer>

// Common base of DragGesture and PathCapture. Follows one pointer at a time, of the enabled types.
class PointerGesture : public PointerListener {
public:
    // Whether to report all samples of a pointer, and not only one per frame.
    bool usePrecision = false;
    bool isMouseEnabled = true;
    bool isPenEnabled = true;
    bool isTouchEnabled = true;

protected:
    // Points are reported in the coordinates of the reference item.
    PointerGesture(QQuickItem& target, QQuickItem& reference);

    // Takes over a pointer that is already pressed. Returns false if it is not pressed any more.
    bool capture(const PointerSample& pointer);
    void releasePointer();
    // Whether the gesture is idle, and enabled for this type of pointer.
    bool accepts(const PointerSample& press) const;
    // Returns the samples to report, in order and in the reference item's coordinates.
    std::vector<PointerSample> relevant(std::span<const PointerSample> samples);
    PointerSample relative(const PointerSample& sample);

    // Id of the pointer that is being followed, or 0.
    quint32 _pointerId = 0;

private:
    QPointer<QQuickItem> _target;
    QPointer<QQuickItem> _reference;
    Point2D _lastPosition; // last known position of the pointer, in the reference item's coordinates
};
