#include <toolkit/FlickAndBounce.h>

#include <cmath>
#include <QAbstractAnimation>
#include <QGuiApplication>
#include <QQmlEngine>
#include <QQuickWindow>
#include <QStyleHints>

namespace {

constexpr double slowestGlide = 10; // pixels per second
constexpr quint64 speedWindowMs = 80;
constexpr int maxTapDistance = 24; // in pixels; a longer movement drags the panel

// Horizontal or vertical movement of the panel between the limits `first` and `last`, in pixels and pixels per second.
struct Axis {
    double position;
    double speed;
    double first;
    double last;

    // Calculates the position and the speed after the given time. Returns whether the panel is still moving then.
    bool glide(double seconds)
    {
        constexpr double friction = 0.92; // fraction of the speed that remains after 1/60 second
        constexpr double pull = 0.75; // fraction of the distance beyond a limit that remains after 1/60 second
        const double edge = qBound(first, position, qMax(first, last));
        if (position != edge) {
            speed = 0;
            position = edge + (position - edge) * std::pow(pull, seconds * 60);
            if (std::abs(position - edge) < 0.5)
                position = edge;
            return position != edge;
        }
        const double remaining = std::pow(friction, seconds * 60);
        position += speed * (1 - remaining) / (-60 * std::log(friction));
        speed *= remaining;
        if (position < first || position > qMax(first, last)) {
            position = qBound(first, position, qMax(first, last));
            speed = -speed;
        }
        return std::abs(speed) > slowestGlide;
    }
};

bool isRangeControl(const QQuickItem* item)
{
    return item->inherits("QQuickSlider") || item->inherits("QQuickRangeSlider") || item->inherits("QQuickScrollBar");
}

bool isIgnored(const QQuickItem* item)
{
    const auto* const attached =
        qobject_cast<const FlickAndBounceAttached*>(qmlAttachedPropertiesObject<FlickAndBouncePanel>(item, false));
    return attached && attached->ignored;
}

} // namespace

class FlickAndBouncePanel::Glide : public QAbstractAnimation {
public:
    Glide(FlickAndBouncePanel& panel, const QPointF& speed) : _panel(panel)
    {
        const auto [first, last] = panel.limits();
        _x = {panel.offset().x(), speed.x(), first.x(), last.x()};
        _y = {panel.offset().y(), speed.y(), first.y(), last.y()};
    }
    int duration() const override { return -1; }

protected:
    void updateCurrentTime(int time) override
    {
        const double seconds = (time - std::exchange(_time, time)) / 1000.0;
        const bool isMovingAcross = _x.glide(seconds);
        const bool isMovingDown = _y.glide(seconds);
        _panel.setOffset({_x.position, _y.position});
        if (!isMovingAcross && !isMovingDown)
            stop();
    }

private:
    FlickAndBouncePanel& _panel;
    Axis _x{};
    Axis _y{};
    int _time = 0;
};

FlickAndBouncePanel::FlickAndBouncePanel(QQuickItem* parent) : QQuickItem(parent)
{
    setFiltersChildMouseEvents(true);
    setAcceptedMouseButtons(Qt::LeftButton);
    setAcceptTouchEvents(true);
    connectToContainer();
}

FlickAndBouncePanel::~FlickAndBouncePanel() = default;

QQuickItem* FlickAndBouncePanel::container() const
{
    return _container ? _container.get() : parentItem();
}

void FlickAndBouncePanel::setContainer(QQuickItem* container)
{
    if (_container == container)
        return;
    _container = container;
    connectToContainer();
    Q_EMIT containerChanged();
}

void FlickAndBouncePanel::setPadding(double padding)
{
    if (std::exchange(_padding, padding) != padding)
        Q_EMIT paddingChanged();
}

// Observes the size of the current container. Resets the offset if the container has changed.
void FlickAndBouncePanel::connectToContainer()
{
    auto* const now = container();
    if (_connectedContainer == now)
        return;
    if (_connectedContainer)
        disconnect(_connectedContainer, nullptr, this, nullptr);
    _connectedContainer = now;
    if (now) {
        connect(now, &QQuickItem::widthChanged, this, &FlickAndBouncePanel::onContainerResized);
        connect(now, &QQuickItem::heightChanged, this, &FlickAndBouncePanel::onContainerResized);
    }
    resetTranslations();
}

// Keeps the offset that the user has chosen, as far as the container has room for it. Restores it when the container
// grows again, for example after an on-screen keyboard was closed.
void FlickAndBouncePanel::onContainerResized()
{
    if (_offset != _limitedOffset)
        _chosenOffset = _offset;
    const QPointF allowed = nearestTo(_chosenOffset);
    if (_chosenOffset.isNull())
        return;
    _limitedOffset = allowed;
    moveTo(allowed.x(), allowed.y());
}

std::pair<QPointF, QPointF> FlickAndBouncePanel::limits() const
{
    const auto* const area = container();
    if (!area || !parentItem())
        return {};
    const QPointF origin = parentItem()->mapToItem(area, position()); // position of the panel while its offset is 0
    return {QPointF(_padding, _padding) - origin,
        QPointF(area->width() - width() - _padding, area->height() - height() - _padding) - origin};
}

QPointF FlickAndBouncePanel::nearestTo(const QPointF& offset) const
{
    const auto [first, last] = limits();
    return {qBound(first.x(), offset.x(), qMax(first.x(), last.x())),
        qBound(first.y(), offset.y(), qMax(first.y(), last.y()))};
}

void FlickAndBouncePanel::moveTo(double x, double y)
{
    _glide.reset();
    setOffset({x, y});
}

void FlickAndBouncePanel::setOffset(const QPointF& offset)
{
    if (std::exchange(_offset, offset) != offset)
        Q_EMIT offsetChanged();
}

bool FlickAndBouncePanel::mayDrag(const QPointF& point) const
{
    if (_thumb && !_thumb->contains(_thumb->mapFromScene(point)))
        return false;
    const auto childAtPoint = [&](const QQuickItem* item) {
        const QPointF localPoint = item->mapFromScene(point);
        return item->childAt(localPoint.x(), localPoint.y());
    };
    for (const auto* item = childAtPoint(this); item; item = childAtPoint(item))
        if (isRangeControl(item) || isIgnored(item))
            return false;
    return true;
}

bool FlickAndBouncePanel::handlePointer(QPointerEvent& event)
{
    const QEventPoint& pointer = event.point(0);
    const QPointF point = pointer.scenePosition();
    if (pointer.state() == QEventPoint::Pressed) {
        _glide.reset();
        _mayDrag = mayDrag(point);
        _isDragging = false;
        _pressPoint = point;
        _steps.clear();
        return false;
    }
    if (!_mayDrag)
        return false;
    _steps.push_back({event.timestamp(), point});
    std::erase_if(_steps, [&](const Step& step) { return step.timestampMs + speedWindowMs < event.timestamp(); });
    if (pointer.state() == QEventPoint::Released) {
        const bool wasDragging = _isDragging;
        endDrag();
        return wasDragging;
    }
    const int enough = std::max(maxTapDistance, QGuiApplication::styleHints()->startDragDistance());
    const QPointF distance = point - _pressPoint;
    if (!_isDragging && std::hypot(distance.x(), distance.y()) > enough) {
        _isDragging = true;
        _grabOffset = _offset - _pressPoint;
        event.setExclusiveGrabber(pointer, this); // so that a pressed button below is not clicked
        setKeepMouseGrab(true);
        setKeepTouchGrab(true);
    }
    if (_isDragging)
        setOffset(_grabOffset + point);
    return _isDragging;
}

void FlickAndBouncePanel::endDrag()
{
    _mayDrag = false;
    setKeepMouseGrab(false);
    setKeepTouchGrab(false);
    if (!std::exchange(_isDragging, false))
        return;
    QPointF speed;
    if (const auto time = _steps.empty() ? 0 : _steps.back().timestampMs - _steps.front().timestampMs)
        speed = (_steps.back().point - _steps.front().point) * 1000 / double(time);
    _glide = std::make_unique<Glide>(*this, speed);
    _glide->start();
}

bool FlickAndBouncePanel::childMouseEventFilter(QQuickItem*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
        return handlePointer(static_cast<QPointerEvent&>(*event));
    default:
        return false;
    }
}

void FlickAndBouncePanel::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemParentHasChanged)
        connectToContainer();
}

void FlickAndBouncePanel::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        resetTranslations();
}
