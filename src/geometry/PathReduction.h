#pragma once

#include <geometry/Point2D.h>

namespace PathReduction {

// Simplifies a part of a polyline with the Douglas-Peucker algorithm. Returns for each point from `startIndex` to
// `lastIndex` whether to keep it. Omitted points are at most `epsilon` away from the simplified line. The first and the
// last point are always kept.
std::vector<bool> douglasPeucker(
    std::span<const Point2D> points, std::size_t startIndex, std::size_t lastIndex, float epsilon);

} // namespace PathReduction
