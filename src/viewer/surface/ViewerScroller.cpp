#include <viewer/surface/ViewerScroller.h>

#include <drawing/Conversions.h>
#include <viewer/surface/ViewerScrollBar.h>

#include <deque>
#include <map>
#include <QGuiApplication>
#include <QStyleHints>

// Calls a function in each frame.
class ViewerScroller::FrameAnimation : public QAbstractAnimation {
public:
    // `step` receives the time since the start in milliseconds, and returns whether to continue.
    void begin(std::function<bool(double)> step)
    {
        stop();
        _step = std::move(step);
        start();
    }
    int duration() const override { return -1; }

protected:
    void updateCurrentTime(int ms) override
    {
        const auto step = std::exchange(_step, nullptr);
        const bool isContinued = step && step(ms);
        if (_step) // the step has started another animation
            return;
        _step = step;
        if (!isContinued)
            stop();
    }

private:
    std::function<bool(double)> _step;
};

// Keeps the last positions of a pointer, to calculate its speed when it is released.
class ViewerScroller::VelocityTracker {
public:
    void add(const Point2D& point, quint64 timeMs)
    {
        constexpr quint64 windowMs = 100;
        _samples.emplace_back(point, timeMs);
        while (timeMs > _samples.front().second + windowMs)
            _samples.pop_front();
    }
    void clear() { _samples.clear(); }
    Point2D end() const { return _samples.empty() ? Point2D() : _samples.back().first; }

    // Returns the speed in device-independent pixels per millisecond. Returns 0 if the finger rested before it was
    // lifted, or was tracked only for a moment, like the last finger of a pinch.
    Point2D speed(quint64 nowMs) const
    {
        constexpr quint64 restMs = 50;
        constexpr double shortestMs = 20;
        if (_samples.size() < 2 || nowMs > _samples.back().second + restMs)
            return {};
        const auto time = static_cast<double>(_samples.back().second - _samples.front().second);
        return time >= shortestMs ? (_samples.back().first - _samples.front().first) / time : Point2D();
    }

private:
    std::deque<std::pair<Point2D, quint64>> _samples;
};

// State while fingers move the canvas.
struct ViewerScroller::Drag {
    std::map<quint32, PointerSample> presses; // first samples of the fingers that are down
    bool isPalm = true; // all canceled touches were so short that they may have come from the palm of the writing hand
    Point2D start;
    Point2D offsetBefore;
    double zoomBefore = 1;
    std::optional<Point2D> previous; // last position of the finger; reset after a pinch, so that the page does not jump
    bool isMoving = false;
    Point2D axisLock{1, 1}; // 0 for a locked axis; a drag that starts vertically stays vertical
    VelocityTracker tracker;
};

ViewerScroller::ViewerScroller()
    : _canvas(std::make_unique<ViewerCanvas>(*this)),
      _horizontalBar(std::make_unique<ViewerScrollBar>(*this, Qt::Horizontal)),
      _verticalBar(std::make_unique<ViewerScrollBar>(*this, Qt::Vertical)),
      _animation(std::make_unique<FrameAnimation>()), _touchpad(std::make_unique<VelocityTracker>())
{
    setClip(true);
    const auto subscribeTo = [this](ViewerScrollBar& bar, auto offset) {
        return bar.dragged.subscribe([this, offset](double position) {
            stop();
            moveTo(offset(position), _zoom);
        });
    };
    _barDrags[0] = subscribeTo(*_horizontalBar, [this](double position) { return _offset.withX(position - _margin); });
    _barDrags[1] = subscribeTo(*_verticalBar, [this](double position) { return _offset.withY(position); });
}

ViewerScroller::~ViewerScroller() = default;

ViewerScroller* ViewerScroller::enclosing(const QQuickItem& item)
{
    for (QQuickItem* parent = item.parentItem(); parent; parent = parent->parentItem())
        if (auto* scroller = qobject_cast<ViewerScroller*>(parent))
            return scroller;
    return nullptr;
}

const PointerSample* ViewerScroller::dragBegin(std::span<const PointerSample> samples, const Point2D& press)
{
    const int enough = QGuiApplication::styleHints()->startDragDistance();
    const auto begin = std::ranges::find_if(
        samples, [&](const PointerSample& sample) { return sample.point.distanceTo(press) >= enough; });
    return begin == samples.end() ? nullptr : &*begin;
}

void ViewerScroller::setCanvasSize(const Dimensions& size)
{
    _canvasSize = size;
    moveTo(_offset, _zoom);
}

// Rounds to device pixels, because pages would be blurred otherwise.
Point2D ViewerScroller::toPixels(const Point2D& offset) const
{
    const double pixel = window() ? window()->effectiveDevicePixelRatio() : 1;
    return {std::round(offset.x * pixel) / pixel, std::round(offset.y * pixel) / pixel};
}

Rectangle2D ViewerScroller::view() const
{
    return Rectangle2D::from(toPixels(_offset), width(), height());
}

Point2D ViewerScroller::padding(double zoom) const
{
    const Point2D room = Point2D(width() - _margin, height()) - extent(zoom).asVector();
    return toPixels(Point2D::max(room * 0.5, {}) + Point2D(fitsBesideMargin(zoom) ? _margin : 0, 0));
}

Point2D ViewerScroller::limit(const Point2D& offset, double zoom) const
{
    const Point2D room = extent(zoom).asVector() - Point2D(width(), height());
    const bool fitsBeside = fitsBesideMargin(zoom);
    const double first = fitsBeside ? std::min(0.0, _margin - _coveredWidth) : -std::max(_coveredWidth, _margin);
    return Point2D::clamp(offset, {first, 0}, {fitsBeside ? 0 : room.x, std::max(room.y, 0.0)});
}

void ViewerScroller::setCoveredWidth(double width)
{
    _coveredWidth = width;
    if (limit(_offset, _zoom) != _offset)
        changeView(_offset, _zoom, true);
}

void ViewerScroller::changeView(const Point2D& offset, double zoom, bool useAnimations)
{
    constexpr double durationMs = 250;
    constexpr double farthestInViews = 2;

    // Stops only the animation. The function stop() would complete the running jump, and listeners would receive an
    // event between two consecutive jumps.
    _animation->stop();
    _jumpEnd.reset();
    _distanceLeft = {};
    zoom = _zoomRange.fitIn(zoom);
    const Point2D target = limit(offset, zoom);
    if (!useAnimations || !_isLoaded) {
        moveTo(target, zoom);
        return;
    }
    // Animates only the last two views of a long distance, which is enough to show the direction.
    const Point2D start = _offset * (zoom / _zoom);
    const Point2D distance = target - start;
    const double farthest = farthestInViews * std::max(width(), height());
    const Point2D from = distance.length() > farthest ? target - distance.normalized() * farthest : start;
    const double startZoom = _zoom;

    _jumpEnd = {target, zoom};
    _animation->begin([=, this](double ms) {
        const double remaining = std::pow(1 - std::min(ms / durationMs, 1.0), 3);
        const double now = zoom * std::pow(startZoom / zoom, remaining);
        moveTo(target.interpolate(from, remaining) * (now / zoom), now);
        if (ms >= durationMs)
            stop();
        return ms < durationMs;
    });
}

ScopedRelease ViewerScroller::suspend()
{
    ++_suspensions;
    stop();
    _drag.reset();
    if (_suspensions == 1)
        suspensionChanged();
    return ScopedRelease([scroller = QPointer(this)] {
        if (scroller && --scroller->_suspensions == 0)
            scroller->suspensionChanged();
    });
}

bool ViewerScroller::pointerPressed(const PointerSample& press)
{
    if (press.type != PointerType::Touch || _suspensions > 0 || _draggedBar)
        return false;
    stop();
    for (auto* const bar : {_verticalBar.get(), _horizontalBar.get()})
        if (!_drag && bar->startTouchDrag(press)) {
            _draggedBar = bar;
            return true;
        }
    if (!_drag) {
        _drag = std::make_unique<Drag>();
        _drag->start = press.point;
        _drag->offsetBefore = _offset;
        _drag->zoomBefore = _zoom;
        _drag->previous = press.point;
    }
    _drag->presses[press.pointerId] = press;
    return true;
}

void ViewerScroller::pointerMoved(std::span<const PointerSample> samples)
{
    if (_draggedBar)
        return _draggedBar->pointerMoved(samples);
    if (!_drag)
        return;
    for (const PointerSample& sample : samples)
        _drag->tracker.add(sample.point, sample.timestampMs);
    const Point2D point = samples.back().point;
    if (!_drag->isMoving) {
        constexpr double steepness = 2.5;
        const PointerSample* const begin = dragBegin(samples, _drag->start);
        if (!begin)
            return;
        const Point2D offset = (point - _drag->start).absolute();
        _drag->isMoving = true;
        _drag->axisLock = {offset.y > steepness * offset.x ? 0.0 : 1.0, offset.x > steepness * offset.y ? 0.0 : 1.0};
        // Scrolling starts here, so that the canvas does not jump by the distance that the finger has already moved.
        _drag->previous = begin->point;
    }
    const Point2D previous = _drag->previous.value_or(samples.front().point);
    _drag->previous = point;
    moveTo(_offset - (point - previous) * _drag->axisLock, _zoom);
}

void ViewerScroller::pointerReleased(const PointerSample& last)
{
    if (std::exchange(_draggedBar, nullptr) || !_drag)
        return;
    _drag->presses.erase(last.pointerId);
    if (!_drag->presses.empty()) {
        _drag->previous.reset();
        _drag->tracker.clear();
        return;
    }
    const auto drag = std::move(_drag);
    if (drag->isMoving)
        fling(drag->tracker.speed(last.timestampMs) * drag->axisLock);
}

void ViewerScroller::fling(const Point2D& speed)
{
    constexpr double timeConstantMs = 400;
    if (!speed.isOrigin())
        glide(speed * -timeConstantMs, timeConstantMs);
}

// Undoes short movements, because the writing hand often touches the screen before its pen is detected. Longer
// movements come from the other hand, and are kept.
void ViewerScroller::pointerCanceled(const PointerSample& last)
{
    constexpr quint64 shortMs = 300;
    constexpr double shortDistance = 40;
    _draggedBar = nullptr;
    const auto finger = _drag ? _drag->presses.extract(last.pointerId) : decltype(_drag->presses)::node_type();
    if (!finger)
        return;
    const PointerSample& press = finger.mapped();
    const bool isShort = last.timestampMs <= press.timestampMs + shortMs;
    _drag->isPalm &= isShort || last.point.distanceTo(press.point) < shortDistance;
    if (!_drag->presses.empty())
        return;
    if (const auto drag = std::move(_drag); drag->isPalm)
        moveTo(drag->offsetBefore, drag->zoomBefore);
}

bool ViewerScroller::pinched(const PinchStep& step)
{
    if (_suspensions > 0 || _draggedBar)
        return false;
    stop();
    if (_drag) {
        _drag->isMoving = true;
        _drag->axisLock = {1, 1};
        _drag->previous.reset();
        _drag->tracker.clear();
    }
    const auto toLocal = [this](const Point2D& point) { return toPortable(mapFromScene(toQt(point))); };
    zoomAbout(toLocal(step.previousCenter), toLocal(step.center), step.scale);
    return true;
}

bool ViewerScroller::wheelTurned(const QWheelEvent& event)
{
    constexpr double notch = 120;
    constexpr double scrollPerNotch = 100;
    constexpr double zoomPerNotch = 1.2;
    constexpr double timeConstantMs = 50;

    if (_suspensions > 0)
        return false;
    const Point2D angle = toPortable(QPointF(event.angleDelta())) / notch;
    if (event.modifiers() & Qt::ControlModifier) {
        stop();
        const Point2D point = toPortable(mapFromScene(event.position()));
        zoomAbout(point, point, std::pow(zoomPerNotch, angle.y));
        return true;
    }
    if (event.phase() == Qt::ScrollEnd) { // the fingers have left the touchpad
        fling(std::exchange(*_touchpad, {}).speed(event.timestamp()));
        return true;
    }
    const bool isExact = event.phase() != Qt::NoScrollPhase && !event.pixelDelta().isNull();
    Point2D offset = isExact ? toPortable(QPointF(event.pixelDelta())) : angle * scrollPerNotch;
    if (event.modifiers() & Qt::ShiftModifier && offset.x == 0)
        offset = {offset.y, 0};
    if (isExact) {
        stop();
        _touchpad->add(_touchpad->end() + offset, event.timestamp());
        moveTo(_offset - offset, _zoom);
    } else // limited, so that steps beyond the edge do not have to be scrolled back
        glide(limit(_offset + _distanceLeft - offset, _zoom) - _offset, timeConstantMs);
    return true;
}

void ViewerScroller::geometryChange(const QRectF& now, const QRectF& old)
{
    QQuickItem::geometryChange(now, old);
    if (now.size() == old.size())
        return;
    constexpr double thickness = ViewerScrollBar::thickness;
    _horizontalBar->setPosition({0, height() - thickness});
    _horizontalBar->setSize({std::max(0.0, width() - thickness), thickness});
    _verticalBar->setPosition({width() - thickness, 0});
    _verticalBar->setSize({thickness, std::max(0.0, height() - thickness)});
    _offset = limit(_offset, _zoom);
    show();
    const bool wasLoaded = _isLoaded;
    updateLoaded();
    if (wasLoaded && _isLoaded)
        resized();
}

void ViewerScroller::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange)
        updateLoaded();
}

void ViewerScroller::updateLoaded()
{
    const bool isLoaded = window() && width() > 0 && height() > 0;
    if (isLoaded == std::exchange(_isLoaded, isLoaded))
        return;
    if (isLoaded)
        loaded();
    else {
        stop();
        unloaded();
    }
}

void ViewerScroller::moveTo(const Point2D& offset, double zoom)
{
    _offset = limit(offset, zoom);
    _zoom = zoom;
    show();
    if (!isJumping())
        viewChanged();
}

void ViewerScroller::show()
{
    const Rectangle2D view = this->view();
    const Point2D padding = this->padding(_zoom);
    _canvas->moveTo(padding - view.start(), _zoom);
    const double below = fitsBesideMargin(_zoom) ? 0 : _margin;
    _horizontalBar->show(view.minX() + below, width(), extent(_zoom).width() + below);
    _verticalBar->show(view.minY(), height(), extent(_zoom).height());
}

// Zooms so that the canvas point at `from` moves to `to`. If the edge of the canvas prevents that, another canvas point
// ends up at `to`. The next steps of the same gesture still use the original canvas point.
void ViewerScroller::zoomAbout(const Point2D& from, const Point2D& to, double factor)
{
    const double zoom = _zoomRange.fitIn(_zoom * factor);
    const bool isContinued = _zoomed && _zoomed->point == from && _zoomed->offset == _offset && _zoomed->zoom == _zoom;
    const Point2D canvasPoint = isContinued ? _zoomed->canvasPoint : (_offset + from - padding(_zoom)) / _zoom;
    moveTo(canvasPoint * zoom + padding(zoom) - to, zoom);
    _zoomed = {to, canvasPoint, _offset, _zoom};
}

void ViewerScroller::glide(const Point2D& distance, double timeConstantMs)
{
    stop();
    _distanceLeft = distance;
    const Point2D target = _offset + distance;
    _animation->begin([=, this](double ms) {
        const Point2D remaining = distance * std::exp(-ms / timeConstantMs);
        const bool hasArrived = remaining.absolute().x < 0.5 && remaining.absolute().y < 0.5;
        const Point2D possible = limit(hasArrived ? target : target - remaining, _zoom);
        const bool isMoving = possible != _offset;
        const bool isOver = hasArrived || (!isMoving && ms > 0);
        _distanceLeft = isOver ? Point2D() : remaining;
        if (isMoving)
            moveTo(possible, _zoom);
        return !isOver;
    });
}

bool ViewerScroller::stop()
{
    // The last pixels of a glide take about a second, and are hardly visible.
    constexpr double invisibleDistance = 12;
    const bool wasMoving = isJumping() || _distanceLeft.length() > invisibleDistance;
    _animation->stop();
    _distanceLeft = {};
    if (const auto end = std::exchange(_jumpEnd, {}))
        moveTo(end->first, end->second);
    return wasMoving;
}
