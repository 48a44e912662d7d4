#include <toolkit/lists/ListWheel.h>

#include <cmath>
#include <QGuiApplication>
#include <QtQuick/private/qquickflickable_p.h>

namespace {

double bounded(const QQuickFlickable& list, double position)
{
    const double first = list.originY() - list.topMargin();
    const double last = list.originY() + list.contentHeight() + list.bottomMargin() - list.height();
    return qBound(first, position, qMax(first, last));
}

} // namespace

ListWheel::ListWheel()
{
    qGuiApp->installEventFilter(this);
}

// Handles wheel events when Qt sends them to a list, so that Qt chooses the right list: it sends none to lists behind a
// dialog, and offers an event to an outer list only if the inner one has not accepted it.
bool ListWheel::eventFilter(QObject* watched, QEvent* event)
{
    constexpr double notch = 120;
    auto* const list = event->type() == QEvent::Wheel ? qobject_cast<QQuickFlickable*>(watched) : nullptr;
    if (!list || !list->isInteractive())
        return false;
    const auto& wheel = static_cast<const QWheelEvent&>(*event);
    // The same distance as in documents, but at most half of the visible part.
    const double distancePerNotch = qMin(100.0, list->height() / 2);
    // Touchpads that report scroll phases are left to Qt, which follows them exactly.
    if (wheel.phase() != Qt::NoScrollPhase || !scrollBy(*list, -wheel.angleDelta().y() / notch * distancePerNotch))
        return false;
    event->accept();
    return true;
}

// Begins or continues to scroll. Returns false if the list is already at its end.
bool ListWheel::scrollBy(QQuickFlickable& list, double distance)
{
    const bool isGliding = _list == &list && state() == Running;
    const double position = list.contentY();
    const double target = bounded(list, (isGliding ? _target : position) + distance);
    // Rounding by Qt may have moved the list slightly beyond its end. The target then lies in the opposite direction.
    if (distance == 0 || (!isGliding && (target - position) / distance < 1e-9))
        return false;
    _target = target;
    _lastPosition = position;
    if (isGliding)
        return true;
    stop();
    _list = &list;
    _time = 0;
    Q_EMIT list.movementStarted(); // stops other scroll animations
    start();
    return true;
}

void ListWheel::updateCurrentTime(int time)
{
    constexpr double timeConstantMs = 50;
    constexpr double rounding = 1; // Qt rounds positions to whole pixels
    auto* const list = qobject_cast<QQuickFlickable*>(_list);
    // Stops if something else scrolls the list. For example, the list of a combo box scrolls until the row below the
    // mouse is fully visible. If this animation continued, the list would do that for each row, down to the last one.
    if (!list || std::abs(list->contentY() - _lastPosition) > rounding)
        return stop();
    const int ms = time - std::exchange(_time, time);
    _target = bounded(*list, _target);
    const double remaining = (_target - list->contentY()) * std::exp(-ms / timeConstantMs);
    const bool hasArrived = std::abs(remaining) < 0.5;
    // The last step reaches the target exactly, because an outer list only scrolls if this one is at its end.
    list->setContentY(hasArrived ? _target : _target - remaining);
    _lastPosition = list->contentY();
    if (hasArrived)
        stop();
}
