#include <toolkit/DialGesture.h>

DialGesture::DialGesture(QQuickItem& target, QQuickItem& reference, const Point2D& center)
    : _center(center), _drag(target, reference),
      _subscriptions{
          _drag.dragStarted.subscribe([this](const DragGestureArgs& args) {
              _cumulativeRotation = 0;
              _currentAngle = (args.start - _center).angle();
              started({0, 0});
          }),
          _drag.dragDelta.subscribe([this](const DragGestureArgs& args) { rotateTo(args.current.point); }),
          _drag.dragCompleted.subscribe([this](const DragGestureArgs&) { completed({0, _cumulativeRotation}); }),
          _drag.dragCanceled.subscribe([this](const DragGestureArgs& last) {
              if (last.isPalm())
                  rotated({-_cumulativeRotation, 0});
          }),
      }
{
    _drag.touchSnapThreshold = 1;
    _drag.penSnapThreshold = 25;
    _drag.autoResetDeadZone = true;
}

void DialGesture::rotateTo(const Point2D& point)
{
    const Angle angle = (point - _center).angle();
    // Negated, because the y axis of the screen points down, so that angles on the screen grow clockwise.
    const Angle delta = -Angle::fromShortest(angle, _currentAngle);
    _currentAngle = angle;
    _cumulativeRotation = _cumulativeRotation + delta;
    rotated({delta, _cumulativeRotation});
}
