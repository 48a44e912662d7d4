#include <viewer/pages/PixelGrid.h>

#include <algorithm>
#include <cmath>

QRect PixelGrid::pixels(const Rectangle2D& region) const
{
    constexpr double tolerance = 1e-6; // avoids an additional pixel if a rounding error moves an edge of the region
    const auto pixel = [&](double coordinate, double zero) {
        return std::clamp((coordinate - zero) * scale, -farthest, farthest);
    };
    const auto first = [&](double coordinate, double zero) {
        return static_cast<int>(std::floor(pixel(coordinate, zero) + tolerance));
    };
    const auto last = [&](double coordinate, double zero) {
        return static_cast<int>(std::ceil(pixel(coordinate, zero) - tolerance)) - 1;
    };
    return {QPoint(first(region.minX(), origin.x), first(region.minY(), origin.y)),
        QPoint(last(region.maxX(), origin.x), last(region.maxY(), origin.y))};
}

Rectangle2D PixelGrid::region(const QRect& pixels) const
{
    const auto cornerAt = [&](int x, int y) { return origin + Point2D(x, y) / scale; };
    return {cornerAt(pixels.left(), pixels.top()), cornerAt(pixels.right() + 1, pixels.bottom() + 1)};
}
