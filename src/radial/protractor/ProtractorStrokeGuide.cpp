#include <radial/protractor/ProtractorStrokeGuide.h>

#include <viewer/DocumentViewer.h>

// Reads the positions of the rulers on the screen, and converts them to coordinates of the page.
void ProtractorStrokeGuide::setPage(DocumentViewer& viewer, int pageNumber)
{
    _rulers.clear();
    const auto toPage = [&](const Point2D& point) {
        return viewer.transformDocViewPointToPagePoint(point, pageNumber);
    };
    for (const Line2D& ruler : findRulers(viewer))
        _rulers.emplace_back(toPage(ruler.point1), toPage(ruler.point2));
}

void ProtractorStrokeGuide::start(const PointerInput& input)
{
    constexpr double snapThreshold = 25;
    double nearest = snapThreshold;
    _followed.reset();
    for (const Line2D& ruler : _rulers) {
        if ((ruler.point2 - ruler.point1).dot(input.point - ruler.point1) < 0)
            continue; // on the other side of the center, where there is no ruler
        const double distance = ruler.project(input.point).distanceTo(input.point);
        if (distance > nearest)
            continue;
        nearest = distance;
        _followed = ruler;
    }
    isDrawing(true);
}

void ProtractorStrokeGuide::end()
{
    _followed.reset();
    isDrawing(false);
}

PointerInput ProtractorStrokeGuide::transform(const PointerInput& input)
{
    PointerInput snapped = input;
    if (_followed)
        snapped.point = _followed->project(input.point);
    return snapped;
}
