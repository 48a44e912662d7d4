#include <viewer/tools/TrailLayer.h>

#include <drawing/Conversions.h>
#include <drawing/PointerInput.h>

void TrailLayer::add(std::span<const PointerInput> inputs)
{
    constexpr double detail = 0.5; // page units
    const std::size_t last = length();
    for (const PointerInput& input : inputs)
        if (input.point.distanceTo(_points.back()) >= detail)
            _points.push_back(input.point);
    if (length() == last)
        return;
    const Rectangle2D added = boundsOf(last, length());
    setBounds(last == 0 ? added : bounds().unite(added));
    apply(added);
}

void TrailLayer::shorten(std::size_t steps)
{
    steps = std::min(steps, length());
    const Rectangle2D removed = boundsOf(0, steps);
    _points.erase(_points.begin(), _points.begin() + static_cast<std::ptrdiff_t>(steps));
    apply(removed);
}

Rectangle2D TrailLayer::boundsOf(std::size_t first, std::size_t last) const
{
    Rectangle2D bounds(_points[first], _points[first]);
    for (std::size_t i = first + 1; i <= last; ++i)
        bounds = bounds.unite(_points[i]);
    return bounds.pad(_pen.widthF());
}

void TrailLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    if (length() == 0 || !bounds().intersectsWith(targetBounds))
        return;
    QPainterPath line(toQt(_points.front()));
    for (const Point2D& point : _points)
        line.lineTo(toQt(point));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(line, _pen);
}
