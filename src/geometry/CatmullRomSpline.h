#pragma once

#include <geometry/Point2D.h>

// One coordinate of a smooth curve from p1 to p2. p0 and p3 are the values of the previous and next point.
struct CatmullRomSpline {
    double p0;
    double p1;
    double p2;
    double p3;

    double interpolate(double t) const;
};

struct CatmullRomSpline2D {
    CatmullRomSpline x;
    CatmullRomSpline y;

    CatmullRomSpline2D(const Point2D& p0, const Point2D& p1, const Point2D& p2, const Point2D& p3)
        : x{p0.x, p1.x, p2.x, p3.x}, y{p0.y, p1.y, p2.y, p3.y}
    {
    }

    Point2D interpolate(double t) const { return {x.interpolate(t), y.interpolate(t)}; }
};

namespace CatmullRomSplineUtils {

// Returns a smooth line through all points, with `subdivisions` steps from each point to the next.
std::vector<Point2D> subdividePoints(std::span<const Point2D> points, int subdivisions);

} // namespace CatmullRomSplineUtils
