#include <toolkit/lists/ListWheel.h>

#include <cmath>
#include <QGuiApplication>
#include <QtQuick/private/qquickflickable_p.h>

namespace {

double bounded(const QQuickFlickable& list, double place)
{
    const double first = list.originY() - list.topMargin();
    const double last = list.originY() + list.contentHeight() + list.bottomMargin() - list.height();
    return qBound(first, place, qMax(first, last));
}

} // namespace

ListWheel::ListWheel()
{
    qGuiApp->installEventFilter(this);
}

// Qt sends a wheel event to the items below the pointer until one accepts it. So items behind a dialog receive none,
// and an outer list only scrolls after the inner one has reached its end.
bool ListWheel::eventFilter(QObject* watched, QEvent* event)
{
    constexpr double notch = 120;
    auto* const list = event->type() == QEvent::Wheel ? qobject_cast<QQuickFlickable*>(watched) : nullptr;
    if (!list || !list->isInteractive())
        return false;
    const auto& wheel = static_cast<const QWheelEvent&>(*event);
    const double wayOfNotch = qMin(100.0, list->height() / 2); // as in documents, but at most half of the visible part
    // Touchpads that report scroll phases are left to Qt, which follows them exactly.
    if (wheel.phase() != Qt::NoScrollPhase || !turn(*list, -wheel.angleDelta().y() / notch * wayOfNotch))
        return false;
    event->accept();
    return true;
}

// Begins or continues to scroll. Returns false if the list is already at its end.
bool ListWheel::turn(QQuickFlickable& list, double way)
{
    const bool isGliding = _list == &list && state() == Running;
    const double place = list.contentY();
    const double goal = bounded(list, (isGliding ? _goal : place) + way);
    if (way == 0 || (!isGliding && (goal - place) / way < 1e-9)) // Qt may round a position beyond the end
        return false;
    _goal = goal;
    _place = place;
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
    constexpr double slownessMs = 50;
    constexpr double rounding = 1; // Qt rounds positions to whole pixels
    auto* const list = qobject_cast<QQuickFlickable*>(_list);
    // Stops if something else scrolls the list. For example, a list of choices scrolls to the row below the mouse.
    // Continuing would bring up the next row there, and so on to the end.
    if (!list || std::abs(list->contentY() - _place) > rounding)
        return stop();
    const int ms = time - std::exchange(_time, time);
    _goal = bounded(*list, _goal);
    const double wayLeft = (_goal - list->contentY()) * std::exp(-ms / slownessMs);
    const bool isThere = std::abs(wayLeft) < 0.5;
    list->setContentY(isThere ? _goal : _goal - wayLeft); // exact, otherwise Qt would handle the next wheel event
    _place = list->contentY();
    if (isThere)
        stop();
}
