#include <viewer/selection/SelectionVisual.h>

#include <drawing/Conversions.h>

#include <array>
#include <QCursor>

namespace {

// In view pixels.
constexpr double smallestFrame = 100;
constexpr double smallestSelection = 10;
constexpr double roomForEdge = 6; // otherwise the frame would cover the edge of a shape
constexpr double turnHandleDistance = 36;
constexpr double roomForVertices = 50;
constexpr double touchThreshold = 25;
constexpr double penThreshold = 10;
constexpr double mouseThreshold = 3;

constexpr std::array<ScaleHandle, 8> scaleHandles{
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

double reachOf(PointerType type)
{
    return type == PointerType::Touch ? 22 : 12;
}

} // namespace

SelectionVisual::SelectionVisual(QQuickItem* parent) : QQuickItem(parent)
{
    PointerHub::listen(*this, *this);
}

void SelectionVisual::show(const SelectionSettings& settings, Angle startingAngle, double pixel)
{
    _dragEvents.clear();
    _drag.reset();
    _part = {};
    _isDragging = false;
    _settings = settings;
    _startingAngle = startingAngle;
    _pixel = pixel;
    _change = {};
    _turn = {};
    _vertices = settings.vertices;
    Q_EMIT shapeChanged();
    Q_EMIT previewChanged();
}

// Geometry

double SelectionVisual::padding() const
{
    const double missing = (smallestFrame * _pixel - bounds().shortestSide()) / 2;
    return std::max(missing, (_settings.vertices.empty() ? roomForEdge : roomForVertices) * _pixel);
}

Point2D SelectionVisual::turnPoint() const
{
    return SelectionArithmetic::pointOf(paddedBounds(), {0, -1}) - Point2D(0, turnHandleDistance * _pixel);
}

SelectionVisual::Part SelectionVisual::partAt(const Point2D& point, PointerType type) const
{
    const double reach = reachOf(type) * _pixel;
    const auto isNear = [&](const Point2D& place) { return point.distanceTo(place) <= reach; };
    for (std::size_t i = 0; i < _vertices.size(); ++i)
        if (isNear(_vertices[i]))
            return {Part::Vertex, {}, i};
    if (_settings.enableScaling)
        for (const ScaleHandle handle : scaleHandles)
            if (isNear(SelectionArithmetic::pointOf(paddedBounds(), handle)))
                return {Part::Scale, handle};
    if (_settings.enableRotation && isNear(turnPoint()))
        return {Part::Turn};
    if (_settings.enableTranslation && paddedBounds().contains(point))
        return {Part::Inside};
    return {};
}

SelectionVisual::Part SelectionVisual::partFor(const PointerSample& sample) const
{
    const Part part = partAt(sample.relativeTo(*this).point, sample.type);
    return part.kind == Part::Inside && isForPage && isForPage(sample) ? Part() : part;
}

bool SelectionVisual::contains(const QPointF& point) const
{
    return partAt(toPortable(point), PointerType::Touch).kind != Part::None;
}

// Resize arrows follow the direction in which the handle moves on the screen, because the selection may be rotated.
Qt::CursorShape SelectionVisual::cursorOf(const Part& part) const
{
    switch (part.kind) {
    case Part::Inside:
        return Qt::SizeAllCursor;
    case Part::Turn:
    case Part::Vertex:
        return Qt::PointingHandCursor;
    case Part::Scale: {
        constexpr std::array shapes{Qt::SizeHorCursor, Qt::SizeFDiagCursor, Qt::SizeVerCursor, Qt::SizeBDiagCursor};
        const Point2D way =
            toPortable(mapToScene(QPointF(part.handle.x, part.handle.y))) - toPortable(mapToScene(QPointF()));
        const auto eighth = static_cast<int>(std::lround(way.angle().degrees() / 45));
        return shapes[static_cast<std::size_t>((eighth + 8) % 4)];
    }
    default:
        return Qt::ArrowCursor;
    }
}

void SelectionVisual::pointerHovered(const PointerSample& sample)
{
    setCursor(cursorOf(partFor(sample)));
}

// Dragging

bool SelectionVisual::pointerPressed(const PointerSample& press)
{
    const Part part = partFor(press);
    if (part.kind == Part::None)
        return false;
    if (isBusy())
        return true;
    if (!(press.buttons & Qt::LeftButton))
        return false;
    _dragEvents.clear();
    _drag = DragGesture::start(*this, *this, press);
    if (!_drag)
        return false;
    if (part.kind != Part::Vertex) {
        _drag->touchSnapThreshold = touchThreshold * _pixel;
        _drag->penSnapThreshold = penThreshold * _pixel;
        _drag->mouseSnapThreshold = mouseThreshold * _pixel;
    }
    _dragEvents.push_back(_drag->dragDelta.subscribe([this, part](const DragGestureArgs& step) {
        _part = part;
        _isDragging = true;
        drag(step);
    }));
    _dragEvents.push_back(_drag->dragCompleted.subscribe([this](const DragGestureArgs& last) { complete(last); }));
    _dragEvents.push_back(_drag->dragCanceled.subscribe([this](const DragGestureArgs&) { abandon(); }));
    return true;
}

void SelectionVisual::drag(const DragGestureArgs& step)
{
    const bool isToggled = step.current.isConstrained();
    const Point2D way = step.displacement();
    switch (_part.kind) {
    case Part::Inside:
        _change = Matrix2D::createTranslation(way);
        dragging(step.current.point, way);
        break;
    case Part::Turn:
        _turn = SelectionArithmetic::turn(bounds().center(), step.start, step.current.point, _startingAngle,
            _settings.useRotationSnapping != isToggled);
        _change = Matrix2D::createRotation(_turn, bounds().center());
        break;
    case Part::Scale:
        _change = SelectionArithmetic::scale(
            bounds(), _part.handle, way, _settings.useUniformScaling != isToggled, smallestSelection * _pixel);
        break;
    case Part::Vertex:
        dragVertex(way);
        break;
    default:
        return;
    }
    Q_EMIT previewChanged();
}

void SelectionVisual::dragVertex(const Point2D& way)
{
    std::vector<Point2D> moved = _vertices;
    moved[_part.vertex] = _settings.vertices[_part.vertex] + way;
    if (_settings.allowIntersection || moved.size() <= 3 || !SelectionArithmetic::isCrossing(moved, _part.vertex))
        _vertices = std::move(moved);
}

void SelectionVisual::complete(const DragGestureArgs& last)
{
    _drag.reset(); // otherwise the gesture would also take the next press
    if (!isBusy())
        return; // a tap, or a resting palm
    taken(last.current, _part.kind == Part::Inside);
    if (!(last.current.point == last.previous)) // on some systems, only the release reports the final position
        drag(last);
    _isDragging = false;
    if (_part.kind == Part::Vertex && _vertices != _settings.vertices)
        verticesChanged(_vertices);
    else if (_part.kind != Part::Vertex && !_change.isIdentity())
        transformed(_change);
    else
        abandon();
}

void SelectionVisual::abandon()
{
    _drag.reset();
    if (!isBusy())
        return;
    _part = {};
    _isDragging = false;
    _change = {};
    _turn = {};
    _vertices = _settings.vertices;
    Q_EMIT previewChanged();
    abandoned();
}

bool SelectionVisual::tapped(const PointerSample& tap)
{
    if (isBusy())
        return true; // the tap was a very short drag
    if (partFor(tap).kind != Part::None)
        tappedAgain();
    return false;
}

// Properties for QML

QRectF SelectionVisual::frame() const
{
    return toQt(paddedBounds());
}

QRectF SelectionVisual::reach() const
{
    constexpr double knob = 8;
    Rectangle2D reach = paddedBounds();
    if (canTurn())
        reach = reach.unite(Rectangle2D(turnPoint(), turnPoint()));
    return toQt(reach.pad(knob * _pixel));
}

QVariantList SelectionVisual::handles() const
{
    QVariantList points;
    if (_settings.enableScaling)
        for (const ScaleHandle handle : scaleHandles)
            points << toQt(SelectionArithmetic::pointOf(paddedBounds(), handle));
    return points;
}

QPointF SelectionVisual::turnHandle() const
{
    return toQt(turnPoint());
}

QRectF SelectionVisual::target() const
{
    if (_part.kind == Part::Vertex)
        return {};
    return toQt(_part.kind == Part::Turn ? paddedBounds() : bounds().transform(_change).bounds().pad(padding()));
}

QVariantList SelectionVisual::grabbed() const
{
    if (_part.kind == Part::Turn)
        return {turnHandle(), toQt(turnPoint().transform(_change))};
    if (_part.kind != Part::Scale)
        return {};
    return {toQt(SelectionArithmetic::pointOf(paddedBounds(), _part.handle)),
        toQt(SelectionArithmetic::pointOf(toPortable(target()), _part.handle))};
}

QString SelectionVisual::angleText() const
{
    if (_part.kind != Part::Turn)
        return {};
    const int degrees = static_cast<int>(std::lround((_turn + _startingAngle).actual().degrees())) % 360;
    return QString::number(degrees) + Angle::degreeSymbol;
}

QVariantList SelectionVisual::vertices() const
{
    QVariantList points;
    for (const Point2D& vertex : _vertices)
        points << toQt(vertex);
    return points;
}

QVariantList SelectionVisual::outline() const
{
    QVariantList points = vertices();
    if (!points.isEmpty())
        points.push_back(points.constFirst());
    return points;
}
