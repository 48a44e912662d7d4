#pragma once

#include <geometry/Point2D.h>

namespace BezierSpline {

// Returns both control points of each segment of a smooth curve through all points.
std::vector<std::array<Point2D, 2>> getCurveControlPoints(std::span<const Point2D> points);

} // namespace BezierSpline
