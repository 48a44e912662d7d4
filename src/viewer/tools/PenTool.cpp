#include <viewer/tools/PenTool.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <drawing/Conversions.h>
#include <geometry/CatmullRomSpline.h>
#include <geometry/PathReduction.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

std::vector<Point2D> reduce(std::span<const Point2D> points, float tolerance)
{
    const auto isKept = PathReduction::douglasPeucker(points, 0, points.size() - 1, tolerance);
    std::vector<Point2D> kept;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (isKept[i])
            kept.push_back(points[i]);
    return kept;
}

// Returns a Catmull-Rom spline through unevenly spaced points. For each segment, the points before and after it are
// moved to a distance equal to its length. Otherwise, a long segment would put a kink into a short one next to it.
std::vector<Point2D> curveThrough(std::span<const Point2D> points)
{
    constexpr int subdivisions = 10;
    const auto controlPointNear = [&](std::size_t index, std::size_t neighbour, double length) {
        const Point2D direction = points[neighbour] - points[index];
        return direction.isOrigin() ? points[index] : points[index] + direction.normalized() * length;
    };
    std::vector<Point2D> curve{points.front()};
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const double length = points[i].distanceTo(points[i + 1]);
        const CatmullRomSpline2D spline(controlPointNear(i, i == 0 ? 0 : i - 1, length), points[i], points[i + 1],
            controlPointNear(i + 1, std::min(i + 2, points.size() - 1), length));
        for (int step = 1; step <= subdivisions; ++step)
            curve.push_back(spline.interpolate(step / double(subdivisions)));
    }
    return curve;
}

// Removes the tremor of a finger: reduces the path to its corners and draws a smooth curve through them. The tolerances
// are relative to the scale at which the user has drawn.
std::vector<Point2D> smooth(std::span<const Point2D> points, double scale)
{
    constexpr double tremorTolerance = 2.5; // device-independent pixels
    constexpr double detail = 0.4;
    const auto corners = reduce(points, static_cast<float>(tremorTolerance / scale));
    return reduce(curveThrough(corners), static_cast<float>(detail / scale));
}

// The line as it is stored in the document.
Path2D lineThrough(std::span<const Point2D> points, UFloat thickness)
{
    PathGeometry2D geometry(PathFigure2D::createAsLines(points));
    geometry.fillRule = FillRule2D::Nonzero;
    return DataAppearance::createInk(std::move(geometry), thickness, ColorPalette::black, 0);
}

} // namespace

void PenTool::start(const PointerInput& first)
{
    activateSurface();
    _points = {first.point};
    _ink = createInk();
    paint(_ink.start(first));
}

void PenTool::apply(std::span<const PointerInput> inputs)
{
    for (const PointerInput& input : inputs)
        if (!(input.point == _points.back()))
            _points.push_back(input.point);
    paint(_ink.apply(inputs));
}

void PenTool::end()
{
    std::vector<Point2D> points = std::exchange(_points, {});
    if (points.size() < 2)
        return reset();
    if (context().settings().isInkSmoothing.value()) {
        points = smooth(points, page()->scale());
        repaint(points);
    }
    submit([points = std::move(points), thickness = thickness()] {
        const Path2D line = lineThrough(points, thickness);
        return Ink{line.data, thickness, line.data.figures.front(), toPortable(strokeOutline(line).boundingRect())};
    });
}

void PenTool::repaint(std::span<const Point2D> points)
{
    constexpr std::size_t pointsPerPiece = 16; // longer pieces would repaint larger areas
    std::vector<PointerInput> inputs;
    for (const Point2D& point : points)
        inputs.emplace_back().point = point;
    erase();
    _ink.start(inputs.front());
    for (std::size_t i = 1; i < inputs.size(); i += pointsPerPiece)
        paint(_ink.apply(std::span(inputs).subspan(i, std::min(pointsPerPiece, inputs.size() - i))));
}
