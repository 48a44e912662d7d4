#include <geometry/BezierSpline.h>

namespace {

// Returns the first control point of each segment. The first and second derivatives of adjacent segments have to be
// equal, which gives a tridiagonal system of equations. It is solved with the Thomas algorithm.
std::vector<Point2D> firstControlPoints(std::span<const Point2D> knots)
{
    const std::size_t count = knots.size() - 1;
    const auto rightHandSide = [&](std::size_t i) {
        if (i == 0)
            return knots[0] + 2 * knots[1];
        if (i == count - 1)
            return (8 * knots[i] + knots[i + 1]) / 2;
        return 4 * knots[i] + 2 * knots[i + 1];
    };

    std::vector<Point2D> points(count);
    std::vector<double> factors(count);
    double divisor = 2;
    points[0] = rightHandSide(0) / divisor;
    for (std::size_t i = 1; i < count; ++i) {
        factors[i] = 1 / divisor;
        divisor = (i < count - 1 ? 4.0 : 3.5) - factors[i];
        points[i] = (rightHandSide(i) - points[i - 1]) / divisor;
    }
    for (std::size_t i = count - 1; i > 0; --i)
        points[i - 1] = points[i - 1] - factors[i] * points[i];
    return points;
}

} // namespace

std::vector<std::array<Point2D, 2>> BezierSpline::getCurveControlPoints(std::span<const Point2D> points)
{
    Guard::isTrue(points.size() >= 2, QStringLiteral("At least two knot points required"), "points");
    if (points.size() == 2) {
        const Point2D first = (2 * points[0] + points[1]) / 3;
        return {{first, 2 * first - points[0]}};
    }

    const std::vector<Point2D> first = firstControlPoints(points);
    std::vector<std::array<Point2D, 2>> controlPoints;
    for (std::size_t i = 0; i + 1 < first.size(); ++i)
        controlPoints.push_back({first[i], 2 * points[i + 1] - first[i + 1]});
    controlPoints.push_back({first.back(), (points.back() + first.back()) / 2});
    return controlPoints;
}
