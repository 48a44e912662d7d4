#include <viewer/tools/PolygonTool.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <document/DataShapes.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

void PolygonTool::onStarted(
    const std::shared_ptr<ContextDoc>&, const std::shared_ptr<DocumentViewerPage>& page, const Point2D& start)
{
    if (useMeasurement)
        _scale.begin(page, start, context().settings().isMetric.value());
    _vertices = {start};
    _preview = page->activatePath();
    _corners = page->activatePath();
    for (const auto& layer : {_preview, _corners}) // otherwise the user could not scroll between two clicks
        page->release(*layer);
    const auto redraw = [this](auto&&...) { draw(); };
    _toolChanges.push_back(_tool->thickness.changed.subscribe(redraw));
    _toolChanges.push_back(_tool->opacity.changed.subscribe(redraw));
    _toolChanges.push_back(_tool->color.changed.subscribe(redraw));
    draw();
    drawCorners();
}

void PolygonTool::onPointAdded(const Point2D& point)
{
    _next.reset();
    const bool isScaleKnown = !useMeasurement || _scale.findOrAddScale();
    if (wouldCross(point) || !isScaleKnown || point == _vertices.back())
        return draw();
    if (hitsFirstCorner(point))
        return submit();
    _vertices.push_back(point);
    draw();
    drawCorners();
}

void PolygonTool::onHovering(const Point2D& point)
{
    _next = wouldCross(point) ? std::nullopt : std::optional(point);
    draw();
}

void PolygonTool::setScale(double scale)
{
    _zoom = scale;
    if (_corners)
        drawCorners();
}

double PolygonTool::handleRadius() const
{
    return 10 / _zoom;
}

// Whether the point hits the first corner. For fingers, the hit area is larger than the visible handle.
bool PolygonTool::hitsFirstCorner(const Point2D& point) const
{
    constexpr double fingerFactor = 2.2;
    const double distance = handleRadius() * (isTouching() ? fingerFactor : 1);
    return _vertices.size() > 2 && Circle2D(_vertices.front(), distance).contains(point);
}

// Whether a new side from the last corner to this point would cross another side. Always false unless `isSimple` is
// set.
bool PolygonTool::wouldCross(const Point2D& point) const
{
    if (!isSimple)
        return false;
    const bool isClosing = hitsFirstCorner(point);
    const Line2D side(_vertices.back(), isClosing ? _vertices.front() : point);
    // Adjacent sides are skipped, because they share a corner with the new one.
    for (std::size_t i = isClosing ? 1 : 0; i + 2 < _vertices.size(); ++i)
        if (Line2D(_vertices[i], _vertices[i + 1]).intersectsWith(side))
            return true;
    return false;
}

void PolygonTool::draw()
{
    std::vector<Point2D> points = _vertices;
    if (_next)
        points.push_back(*_next);
    PathFigure2D figure;
    figure.startPoint = points.front();
    figure.appendLines(std::span(points).subspan(1));
    Path2D path{PathGeometry2D(std::move(figure))};
    path.stroke = _tool->colorWithOpacity();
    path.strokeThickness = _tool->thickness.value();
    const Rectangle2D bounds = path.computeBounds();
    _preview->update({std::move(path)}, bounds);
    _preview->apply();
}

// Handles have a constant size on the screen. The first one is larger, because it closes the polygon.
void PolygonTool::drawCorners()
{
    const double line = 0.12 * handleRadius();
    std::vector<IVectorElement2D> elements;
    Rectangle2D bounds;
    const auto add = [&](const Point2D& center, double radius, ColorComponents stroke, ColorComponents fill) {
        Path2D circle{PathGeometry2D(PathFigure2D::createEllipse(Circle2D(center, radius), true))};
        circle.stroke = stroke;
        circle.strokeThickness = static_cast<float>(line);
        circle.fill = fill;
        bounds = bounds.unite(Circle2D(center, radius + line).bounds());
        elements.emplace_back(std::move(circle));
    };
    for (const Point2D& vertex : _vertices) {
        const double radius = &vertex == &_vertices.front() ? handleRadius() : handleRadius() / 2;
        add(vertex, radius + line / 2, ColorPalette::black, 0);
        add(vertex, radius - line / 2, ColorPalette::white, _tool->color.value().withAlpha(102));
    }
    _corners->update(std::move(elements), bounds);
    _corners->apply();
}

void PolygonTool::submit()
{
    const auto measurement = useMeasurement ? _scale.findOrAddScale() : nullptr;
    const auto record = DataPolygon::createNew(page()->page(), Polygon2D(std::exchange(_vertices, {})),
        _tool->thickness.value(), _tool->colorWithOpacity(), 0, measurement);
    _preview->show(*record);
    addAndSelect(viewer(), std::exchange(_preview, nullptr), record->id(), [record] { return record; });
    resetShape();
    reset();
}

void PolygonTool::onCancel()
{
    std::exchange(_preview, nullptr)->clear();
    resetShape();
}

void PolygonTool::resetShape()
{
    std::exchange(_corners, nullptr)->clear();
    _toolChanges.clear();
    _next.reset();
}

void PolygonTool::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    eraser.tool = _tool;
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Polygon;
}
