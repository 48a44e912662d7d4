#include <viewer/selection/SelectionVisual.h>

#include <drawing/Conversions.h>

#include <array>
#include <QCursor>

namespace {

// Lengths in device-independent pixels.
constexpr double smallestFrame = 100;
constexpr double smallestSelection = 10;
constexpr double edgePadding = 6; // otherwise the frame would cover the edge of a shape
constexpr double rotationHandleDistance = 36;
constexpr double vertexPadding = 50;
constexpr double touchThreshold = 25;
constexpr double penThreshold = 10;
constexpr double mouseThreshold = 3;

constexpr std::array<ScaleHandle, 8> scaleHandles{
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

double handleTolerance(PointerType type)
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
    _rotation = {};
    _vertices = settings.vertices;
    Q_EMIT shapeChanged();
    Q_EMIT previewChanged();
}

// Finding the handle under the pointer

double SelectionVisual::padding() const
{
    const double missing = (smallestFrame * _pixel - bounds().shortestSide()) / 2;
    return std::max(missing, (_settings.vertices.empty() ? edgePadding : vertexPadding) * _pixel);
}

Point2D SelectionVisual::rotationPoint() const
{
    return SelectionArithmetic::pointOf(paddedBounds(), {0, -1}) - Point2D(0, rotationHandleDistance * _pixel);
}

SelectionVisual::Part SelectionVisual::partAt(const Point2D& point, PointerType type) const
{
    const double tolerance = handleTolerance(type) * _pixel;
    const auto isNear = [&](const Point2D& place) { return point.distanceTo(place) <= tolerance; };
    for (std::size_t i = 0; i < _vertices.size(); ++i)
        if (isNear(_vertices[i]))
            return {Part::Vertex, {}, i};
    if (_settings.enableScaling)
        for (const ScaleHandle handle : scaleHandles)
            if (isNear(SelectionArithmetic::pointOf(paddedBounds(), handle)))
                return {Part::Scale, handle};
    if (_settings.enableRotation && isNear(rotationPoint()))
        return {Part::Rotate};
    if (_settings.enableTranslation && paddedBounds().contains(point))
        return {Part::Inside};
    return {};
}

SelectionVisual::Part SelectionVisual::partFor(const PointerSample& sample) const
{
    const Part part = partAt(sample.relativeTo(*this).point, sample.type);
    return part.kind == Part::Inside && writesOnPage && writesOnPage(sample) ? Part() : part;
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
    case Part::Rotate:
    case Part::Vertex:
        return Qt::PointingHandCursor;
    case Part::Scale: {
        constexpr std::array shapes{Qt::SizeHorCursor, Qt::SizeFDiagCursor, Qt::SizeVerCursor, Qt::SizeBDiagCursor};
        const Point2D direction =
            toPortable(mapToScene(QPointF(part.handle.x, part.handle.y))) - toPortable(mapToScene(QPointF()));
        const auto eighth = static_cast<int>(std::lround(direction.angle().degrees() / 45));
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

// Dragging the frame and its handles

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
    const Point2D offset = step.displacement();
    switch (_part.kind) {
    case Part::Inside:
        _change = Matrix2D::createTranslation(offset);
        dragging(step.current.point, offset);
        break;
    case Part::Rotate:
        _rotation = SelectionArithmetic::rotate(bounds().center(), step.start, step.current.point, _startingAngle,
            _settings.useRotationSnapping != isToggled);
        _change = Matrix2D::createRotation(_rotation, bounds().center());
        break;
    case Part::Scale:
        _change = SelectionArithmetic::scale(
            bounds(), _part.handle, offset, _settings.useUniformScaling != isToggled, smallestSelection * _pixel);
        break;
    case Part::Vertex:
        dragVertex(offset);
        break;
    default:
        return;
    }
    Q_EMIT previewChanged();
}

void SelectionVisual::dragVertex(const Point2D& offset)
{
    std::vector<Point2D> moved = _vertices;
    moved[_part.vertex] = _settings.vertices[_part.vertex] + offset;
    if (_settings.allowIntersection || moved.size() <= 3 || !SelectionArithmetic::isCrossing(moved, _part.vertex))
        _vertices = std::move(moved);
}

void SelectionVisual::complete(const DragGestureArgs& last)
{
    _drag.reset(); // otherwise the gesture would also take the next press
    if (!isBusy())
        return; // a tap, or a resting palm
    dragEnded(last.current, _part.kind == Part::Inside);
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
    _rotation = {};
    _vertices = _settings.vertices;
    Q_EMIT previewChanged();
    abandoned();
}

bool SelectionVisual::tapped(const PointerSample& tap)
{
    if (isBusy())
        return true; // the tap was a very short drag
    if (partFor(tap).kind != Part::None)
        frameTapped();
    return false;
}

// Properties for QML

QRectF SelectionVisual::frame() const
{
    return toQt(paddedBounds());
}

QRectF SelectionVisual::outerBounds() const
{
    constexpr double knob = 8;
    Rectangle2D area = paddedBounds();
    if (canRotate())
        area = area.unite(Rectangle2D(rotationPoint(), rotationPoint()));
    return toQt(area.pad(knob * _pixel));
}

QVariantList SelectionVisual::handles() const
{
    QVariantList points;
    if (_settings.enableScaling)
        for (const ScaleHandle handle : scaleHandles)
            points << toQt(SelectionArithmetic::pointOf(paddedBounds(), handle));
    return points;
}

QPointF SelectionVisual::rotationHandle() const
{
    return toQt(rotationPoint());
}

QRectF SelectionVisual::target() const
{
    if (_part.kind == Part::Vertex)
        return {};
    return toQt(_part.kind == Part::Rotate ? paddedBounds() : bounds().transform(_change).bounds().pad(padding()));
}

QVariantList SelectionVisual::draggedHandle() const
{
    if (_part.kind == Part::Rotate)
        return {rotationHandle(), toQt(rotationPoint().transform(_change))};
    if (_part.kind != Part::Scale)
        return {};
    return {toQt(SelectionArithmetic::pointOf(paddedBounds(), _part.handle)),
        toQt(SelectionArithmetic::pointOf(toPortable(target()), _part.handle))};
}

QString SelectionVisual::angleText() const
{
    if (_part.kind != Part::Rotate)
        return {};
    const int degrees = static_cast<int>(std::lround((_rotation + _startingAngle).actual().degrees())) % 360;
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
