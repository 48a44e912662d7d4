#pragma once

#include <framework/Event.h>
#include <toolkit/PointerHub.h>

#include <QPointer>

// What drags and captured paths have in common: they follow one pointer at a time, of the kinds that are let in.
class PointerGesture : public PointerListener {
public:
    // Report every reading of the pointer, not one for each frame.
    bool usePrecision = false;
    bool isMouseEnabled = true;
    bool isPenEnabled = true;
    bool isTouchEnabled = true;

protected:
    // Points are reported in the coordinates of the reference item.
    PointerGesture(QQuickItem& target, QQuickItem& reference);

    // Takes over a pointer that is pressed already; false when it has gone.
    bool capture(const PointerSample& pointer);
    // Hears no more of the pointer that it follows.
    void letGo();
    // True when the gesture is free for this pointer.
    bool accepts(const PointerSample& press) const;
    // Those to report, in order and in the reference item's coordinates.
    std::vector<PointerSample> relevant(std::span<const PointerSample> samples);
    PointerSample relative(const PointerSample& sample);

    // 0 while no pointer is followed.
    quint32 _pointerId = 0;

private:
    QPointer<QQuickItem> _target;
    QPointer<QQuickItem> _reference;
    Point2D _place; // of the pointer, in the reference item's coordinates
};
