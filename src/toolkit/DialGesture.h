#pragma once

#include <toolkit/DragGesture.h>

// Positive is counter-clockwise on the screen. More than one turn keeps counting.
struct DialGestureArgs {
    Angle delta;
    Angle cumulative;
};

// Turns a drag on an item into a rotation about a point, as a knob is turned.
class DialGesture {
public:
    // The centre is in the coordinates of the reference item.
    DialGesture(QQuickItem& target, QQuickItem& reference, const Point2D& center);

    Event<const DialGestureArgs&> started;
    Event<const DialGestureArgs&> rotated;
    // Not raised for a drag that was cancelled. What a hand has turned that came down just before its pen, turns back.
    Event<const DialGestureArgs&> completed;

private:
    void rotateTo(const Point2D& point);

    Point2D _center;
    Angle _currentAngle;
    Angle _cumulativeRotation;
    DragGesture _drag;
    std::array<Subscription, 4> _subscriptions;
};
