#pragma once

#include <geometry/Rectangle2D.h>

// A cubic Bézier curve.
struct Curve2D {
    Point2D start;
    Point2D control1;
    Point2D control2;
    Point2D end;

    static Curve2D fromQuadratic(const Point2D& start, const Point2D& control, const Point2D& end);

    Point2D interpolate(double percentage) const;
    Curve2D transform(const Matrix2D& matrix) const;
    // The signed area between the curve and its chord. Positive if the curve runs counterclockwise on a page, where y
    // points up. `direction` calls this `Clockwise`, like `Arc2D`.
    double area() const;
    RotationDirection direction() const;
    Rectangle2D computeBounds() const;

    // The points of de Casteljau's algorithm: the four points of the curve, then three, two and one between them. The
    // last one is the point on the curve at this ratio.
    std::array<Point2D, 10> hull(double ratio) const;
    // Returns nothing if the ratio is so close to an end that one of the parts would be empty.
    static std::optional<std::pair<Curve2D, Curve2D>> split(const Curve2D& curve, double ratio);
    std::vector<Curve2D> split(std::vector<double> ratios) const;

    // Parameters from 0 to 1 where y is 0.
    std::vector<double> roots() const;
    // Parameters where the curve crosses the line through both points, in ascending order. Unless `isInfinite`, the
    // line ends at these points.
    std::vector<double> intersect(const Point2D& start, const Point2D& end, bool isInfinite = true) const;
    // Splits the curve at the crossings that `intersect` returns.
    std::vector<Curve2D> slice(const Point2D& start, const Point2D& end, bool isInfinite = true) const;

    // Parameters from 0 to 1 where one coordinate of a curve is 0. The arguments are this coordinate of the curve's
    // four points, not the coefficients of a polynomial.
    static std::vector<double> findCubicPolynomialRoots(
        double coefficientA, double coefficientB, double coefficientC, double coefficientD);

    bool operator==(const Curve2D& other) const = default;
};
