#include <geometry/CatmullRomSpline.h>

double CatmullRomSpline::interpolate(double t) const
{
    return 0.5
        * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t + (3 * p1 - p0 - 3 * p2 + p3) * t * t * t);
}

std::vector<Point2D> CatmullRomSplineUtils::subdividePoints(std::span<const Point2D> points, int subdivisions)
{
    Guard::isPositive(subdivisions, "subdivisions");
    std::vector<Point2D> result;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const Point2D& before = points[i == 0 ? 0 : i - 1];
        const Point2D& after = points[std::min(i + 2, points.size() - 1)];
        const CatmullRomSpline2D spline(before, points[i], points[i + 1], after);
        for (int step = 0; step < subdivisions; ++step)
            result.push_back(spline.interpolate(step / double(subdivisions)));
    }
    if (!points.empty())
        result.push_back(points.back());
    return result;
}
