#include <geometry/PathReduction.h>

namespace {

float pointLineDistance(const Point2D& point, const Point2D& start, const Point2D& end)
{
    if (start == end)
        return point.distanceTo(start);
    return static_cast<float>(std::abs((end - start).cross(start - point)) / (end - start).length());
}

} // namespace

std::vector<bool> PathReduction::douglasPeucker(
    std::span<const Point2D> points, std::size_t startIndex, std::size_t lastIndex, float epsilon)
{
    Guard::isInRange(startIndex <= lastIndex && lastIndex < points.size(), "lastIndex",
        QStringLiteral("The range must be within the points."));

    std::vector<bool> isKept(lastIndex - startIndex + 1, true);
    // Uses its own stack, because recursion could overflow the thread's stack for a long stroke.
    std::vector<std::pair<std::size_t, std::size_t>> ranges{{startIndex, lastIndex}};
    while (!ranges.empty()) {
        const auto [start, last] = ranges.back();
        ranges.pop_back();

        float farthest = 0;
        std::size_t middle = start;
        for (std::size_t i = start + 1; i < last; ++i) {
            const float distance = pointLineDistance(points[i], points[start], points[last]);
            if (distance > farthest) {
                farthest = distance;
                middle = i;
            }
        }
        if (farthest > epsilon) {
            ranges.emplace_back(start, middle);
            ranges.emplace_back(middle, last);
            continue;
        }
        for (std::size_t i = start + 1; i < last; ++i)
            isKept[i - startIndex] = false;
    }
    return isKept;
}
