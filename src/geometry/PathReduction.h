#pragma once

#include <geometry/Point2D.h>

namespace PathReduction {

// Thins a stretch of a line: which of the points from `startIndex` to `lastIndex` are needed so that none that is left
// out lies farther than `epsilon` from the line through the others. The first and the last always stay.
std::vector<bool> douglasPeucker(
    std::span<const Point2D> points, std::size_t startIndex, std::size_t lastIndex, float epsilon);

} // namespace PathReduction
