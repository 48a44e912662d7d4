#pragma once

#include <geometry/Point2D.h>

namespace PathReduction {

// Simplifies a part of a line with the Douglas-Peucker algorithm. Returns which of the points from `startIndex` to
// `lastIndex` are needed, so that the omitted ones are at most `epsilon` away from the straight lines through the
// others. Always keeps the first and the last point.
std::vector<bool> douglasPeucker(
    std::span<const Point2D> points, std::size_t startIndex, std::size_t lastIndex, float epsilon);

} // namespace PathReduction
