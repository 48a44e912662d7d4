#include <radial/dial/RadialDialStroke.h>

#include <viewer/DocumentViewer.h>

// On a turned page both lines turn with it: two points of each tell where it runs.
void RadialDialStroke::setPage(DocumentViewer& viewer, int pageNumber)
{
    _rulers.clear();
    const auto toPage = [&](const Point2D& point) {
        return viewer.transformDocViewPointToPagePoint(point, pageNumber);
    };
    for (const Line2D& ruler : findRulers(viewer))
        _rulers.emplace_back(toPage(ruler.point1), toPage(ruler.point2));
}

void RadialDialStroke::start(const PointerInput& input)
{
    constexpr double snapThreshold = 25;
    double nearest = snapThreshold;
    _followed.reset();
    for (const Line2D& ruler : _rulers) {
        if ((ruler.point2 - ruler.point1).dot(input.point - ruler.point1) < 0)
            continue; // beyond the centre, where none lies
        const double distance = ruler.project(input.point).distanceTo(input.point);
        if (distance > nearest)
            continue;
        nearest = distance;
        _followed = ruler;
    }
    isDrawing(true);
}

void RadialDialStroke::end()
{
    _followed.reset();
    isDrawing(false);
}

PointerInput RadialDialStroke::transform(const PointerInput& input)
{
    PointerInput bent = input;
    if (_followed)
        bent.point = _followed->project(input.point);
    return bent;
}
