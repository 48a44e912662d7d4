#pragma once

#include <geometry/Point2D.h>

namespace BezierSpline {

// The two control points of each curve from point to point, so that the whole runs smoothly through all of them.
std::vector<std::array<Point2D, 2>> getCurveControlPoints(std::span<const Point2D> points);

} // namespace BezierSpline
