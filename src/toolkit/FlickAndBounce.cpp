#include <toolkit/FlickAndBounce.h>
#include <toolkit/ViewHelpers.h>

#include <cmath>
#include <QAbstractAnimation>
#include <QGuiApplication>
#include <QQmlEngine>
#include <QQuickWindow>
#include <QStyleHints>

namespace {

constexpr double slowestGlide = 10; // pixels a second
constexpr quint64 speedWindowMs = 80;
constexpr int tremor = 24; // maximum movement of a tap, in pixels

// Movement of the panel in one direction. Speeds are in pixels per second.
struct Axis {
    double place;
    double speed;
    double first;
    double last;

    // Moves on by the given time. Returns whether the movement continues after that.
    bool glide(double seconds)
    {
        constexpr double friction = 0.92; // fraction of the speed that remains after 1/60 second
        constexpr double pull = 0.75; // same for the distance from the limits, if the panel is beyond them
        const double edge = qBound(first, place, qMax(first, last));
        if (place != edge) {
            speed = 0;
            place = edge + (place - edge) * std::pow(pull, seconds * 60);
            if (std::abs(place - edge) < 0.5)
                place = edge;
            return place != edge;
        }
        const double remains = std::pow(friction, seconds * 60);
        place += speed * (1 - remains) / (-60 * std::log(friction));
        speed *= remains;
        if (place < first || place > qMax(first, last)) {
            place = qBound(first, place, qMax(first, last));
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
        _panel.place({_x.place, _y.place});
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
    followContainer();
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
    followContainer();
    Q_EMIT containerChanged();
}

void FlickAndBouncePanel::setPadding(double padding)
{
    if (std::exchange(_padding, padding) != padding)
        Q_EMIT paddingChanged();
}

// Resets the offset if the container has changed.
void FlickAndBouncePanel::followContainer()
{
    auto* const now = container();
    if (_followedContainer == now)
        return;
    if (_followedContainer)
        disconnect(_followedContainer, nullptr, this, nullptr);
    _followedContainer = now;
    if (now) {
        connect(now, &QQuickItem::widthChanged, this, &FlickAndBouncePanel::followSize);
        connect(now, &QQuickItem::heightChanged, this, &FlickAndBouncePanel::followSize);
    }
    resetTranslations();
}

// Keeps the offset that the user has chosen, as far as the container has room for it. Restores it when the container
// grows again, for example after an on-screen keyboard was closed.
void FlickAndBouncePanel::followSize()
{
    if (_offset != _squeezed)
        _chosen = _offset;
    const QPointF place = nearestTo(_chosen);
    if (_chosen.isNull())
        return;
    _squeezed = place;
    moveTo(place.x(), place.y());
}

std::pair<QPointF, QPointF> FlickAndBouncePanel::limits() const
{
    const auto* const around = container();
    if (!around || !parentItem())
        return {};
    const QPointF place = parentItem()->mapToItem(around, position()); // without the offset
    return {QPointF(_padding, _padding) - place,
        QPointF(around->width() - width() - _padding, around->height() - height() - _padding) - place};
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
    place({x, y});
}

void FlickAndBouncePanel::place(const QPointF& offset)
{
    if (std::exchange(_offset, offset) != offset)
        Q_EMIT offsetChanged();
}

bool FlickAndBouncePanel::mayDrag(const QPointF& point) const
{
    if (_thumb && !_thumb->contains(_thumb->mapFromScene(point)))
        return false;
    const auto below = [&](const QQuickItem* item) {
        const QPointF place = item->mapFromScene(point);
        return item->childAt(place.x(), place.y());
    };
    for (const auto* item = below(this); item; item = below(item))
        if (isRangeControl(item) || isIgnored(item))
            return false;
    return true;
}

bool FlickAndBouncePanel::follow(QPointerEvent& event)
{
    const QEventPoint& hand = event.point(0);
    const QPointF point = hand.scenePosition();
    if (hand.state() == QEventPoint::Pressed) {
        _glide.reset();
        _mayDrag = mayDrag(point);
        _isDragging = false;
        _pressed = point;
        _steps.clear();
        return false;
    }
    if (!_mayDrag)
        return false;
    _steps.push_back({event.timestamp(), point});
    std::erase_if(_steps, [&](const Step& step) { return step.timestampMs + speedWindowMs < event.timestamp(); });
    if (hand.state() == QEventPoint::Released) {
        const bool wasDragging = _isDragging;
        letGo();
        return wasDragging;
    }
    const int enough = std::max(tremor, QGuiApplication::styleHints()->startDragDistance());
    const QPointF way = point - _pressed;
    if (!_isDragging && std::hypot(way.x(), way.y()) > enough) {
        _isDragging = true;
        _grabbed = _offset - _pressed;
        event.setExclusiveGrabber(hand, this); // so that a pressed button below is not clicked
        setKeepMouseGrab(true);
        setKeepTouchGrab(true);
    }
    if (_isDragging)
        place(_grabbed + point);
    return _isDragging;
}

void FlickAndBouncePanel::letGo()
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
        return follow(static_cast<QPointerEvent&>(*event));
    default:
        return false;
    }
}

void FlickAndBouncePanel::mousePressEvent(QMouseEvent* event)
{
    follow(*event);
}

void FlickAndBouncePanel::mouseMoveEvent(QMouseEvent* event)
{
    follow(*event);
}

void FlickAndBouncePanel::mouseReleaseEvent(QMouseEvent* event)
{
    follow(*event);
}

void FlickAndBouncePanel::mouseUngrabEvent()
{
    letGo();
}

void FlickAndBouncePanel::touchEvent(QTouchEvent* event)
{
    follow(*event);
}

void FlickAndBouncePanel::touchUngrabEvent()
{
    letGo();
}

void FlickAndBouncePanel::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemParentHasChanged)
        followContainer();
}

void FlickAndBouncePanel::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        resetTranslations();
}
