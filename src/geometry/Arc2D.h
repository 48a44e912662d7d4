#pragma once

#include <geometry/Curve2D.h>
#include <geometry/Ellipse2D.h>

// An elliptical arc, defined by its end points and radii like the arcs of SVG paths. `Clockwise` means increasing
// angles, which is counterclockwise on a page, where y points up. If both end points are equal, the arc is a point. If
// a radius is 0, it is a straight line.
class Arc2D {
public:
    Arc2D(const Point2D& start, const Point2D& end, const Dimensions& radius, Angle rotation, bool isLarge,
        RotationDirection direction);

    const Point2D& startPoint() const { return _startPoint; }
    const Point2D& endPoint() const { return _endPoint; }
    // The ellipse before its rotation. It is enlarged if the given radii are too small to connect the end points.
    const Ellipse2D& ellipse() const { return _ellipse; }
    Angle rotation() const { return _rotation; }
    bool isLarge() const { return _isLarge; }
    RotationDirection direction() const { return _direction; }
    // Parametric angles: they refer to the unit circle, from which scaling and rotation create the ellipse.
    Angle startAngle() const { return _startAngle; }
    Angle sweepAngle() const { return _sweepAngle; }

    // `t` is 0 at the start and 1 at the end.
    Point2D interpolate(double t) const;
    double computeLength(quint32 resolution = 50) const;
    Rectangle2D computeBounds() const;
    // Approximates the arc with cubic Bézier curves of at most 90° each.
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
