#pragma once

#include <geometry/Curve2D.h>
#include <geometry/Ellipse2D.h>

// A piece of an ellipse between two points, given the way paths give it. `Clockwise` is the way of growing angles.
// An arc whose ends coincide is that point, one without a radius the straight line.
class Arc2D {
public:
    Arc2D(const Point2D& start, const Point2D& end, const Dimensions& radius, Angle rotation, bool isLarge,
        RotationDirection direction);

    const Point2D& startPoint() const { return _startPoint; }
    const Point2D& endPoint() const { return _endPoint; }
    // Larger than asked for where the radii were too small to reach from end to end.
    const Ellipse2D& ellipse() const { return _ellipse; }
    Angle rotation() const { return _rotation; }
    bool isLarge() const { return _isLarge; }
    RotationDirection direction() const { return _direction; }
    // Both on the ellipse before it is turned and stretched, where it is the unit circle.
    Angle startAngle() const { return _startAngle; }
    Angle sweepAngle() const { return _sweepAngle; }

    // From 0 at the start to 1 at the end.
    Point2D interpolate(double t) const;
    double computeLength(quint32 resolution = 50) const;
    Rectangle2D computeBounds() const;
    // The same arc for painters and files that know only curves: one for each quarter turn or less.
    std::vector<Curve2D> toCurves() const;

private:
    Point2D _startPoint;
    Point2D _endPoint;
    Ellipse2D _ellipse;
    Angle _rotation;
    bool _isLarge;
    RotationDirection _direction;
    Angle _startAngle;
    Angle _sweepAngle;
};
