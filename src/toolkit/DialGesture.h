#pragma once

#include <toolkit/DragGesture.h>

// Rotation of a dial. Positive angles are counterclockwise on the screen.
struct DialGestureArgs {
    Angle delta; // since the previous event
    Angle cumulative; // since the start of the gesture; may exceed a full turn
};

// Converts a drag on an item to a rotation about a point, like a rotary knob.
class DialGesture {
public:
    // `center` is in the coordinates of the reference item.
    DialGesture(QQuickItem& target, QQuickItem& reference, const Point2D& center);

    Event<const DialGestureArgs&> started;
    Event<const DialGestureArgs&> rotated;
    // Not emitted for a canceled drag. If that drag was probably made by the palm of the writing hand, a final
    // `rotated` reverts it.
    Event<const DialGestureArgs&> completed;

private:
    void rotateTo(const Point2D& point);

    Point2D _center;
    Angle _currentAngle;
    Angle _cumulativeRotation;
    DragGesture _drag;
    std::array<Subscription, 4> _subscriptions;
};
