#pragma once

#include <geometry/Rectangle2D.h>

// A cubic Bézier curve.
struct Curve2D {
    Point2D start;
    Point2D control1;
    Point2D control2;
    Point2D end;

    // The same curve as the quadratic one with this single control point.
    static Curve2D fromQuadratic(const Point2D& start, const Point2D& control, const Point2D& end);

    Point2D interpolate(double percentage) const;
    Curve2D transform(const Matrix2D& matrix) const;
    // Between the curve and its chord; positive when the curve goes round it the way of growing angles, which
    // `direction` calls clockwise, as arcs do.
    double area() const;
    RotationDirection direction() const;
    Rectangle2D computeBounds() const;

    // The points of the construction that halves a curve: the curve's own four, then three, two and one between them.
    // The last is the curve's point at the ratio.
    std::array<Point2D, 10> hull(double ratio) const;
    // Nothing when the ratio is so close to an end that one of the pieces would be empty.
    static std::optional<std::pair<Curve2D, Curve2D>> split(const Curve2D& curve, double ratio);
    std::vector<Curve2D> split(std::vector<double> ratios) const;

    // Where the curve's y is 0.
    std::vector<double> roots() const;
    // Where the curve crosses the line through the two points, in ascending order.
    std::vector<double> intersect(const Point2D& start, const Point2D& end, bool isInfinite = true) const;
    // The pieces between those crossings.
    std::vector<Curve2D> slice(const Point2D& start, const Point2D& end, bool isInfinite = true) const;

    // The coefficients are the values of one coordinate at the curve's four points.
    static std::vector<double> findCubicPolynomialRoots(
        double coefficientA, double coefficientB, double coefficientC, double coefficientD);

    bool operator==(const Curve2D& other) const = default;
};
