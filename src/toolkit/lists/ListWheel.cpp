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

// Qt offers each step to the items under the pointer until one takes it: to none behind a dialog, and to the list
// around another one only where that has ended.
bool ListWheel::eventFilter(QObject* watched, QEvent* event)
{
    constexpr double notch = 120;
    auto* const list = event->type() == QEvent::Wheel ? qobject_cast<QQuickFlickable*>(watched) : nullptr;
    if (!list || !list->isInteractive())
        return false;
    const auto& wheel = static_cast<const QWheelEvent&>(*event);
    const double wayOfNotch = qMin(100.0, list->height() / 2); // as in documents, but past nothing unseen
    // A touchpad that tells when it is touched is followed exactly.
    if (wheel.phase() != Qt::NoScrollPhase || !turn(*list, -wheel.angleDelta().y() / notch * wayOfNotch))
        return false;
    event->accept();
    return true;
}

// False where there is no way to go.
bool ListWheel::turn(QQuickFlickable& list, double way)
{
    const bool isGliding = _list == &list && state() == Running;
    const double place = list.contentY();
    const double goal = bounded(list, (isGliding ? _goal : place) + way);
    if (way == 0 || (!isGliding && (goal - place) / way < 1e-9)) // Qt's whole pixel may lie beyond the end
        return false;
    _goal = goal;
    _place = place;
    if (isGliding)
        return true;
    stop();
    _list = &list;
    _time = 0;
    Q_EMIT list.movementStarted(); // whatever else brings it to a place lets go
    start();
    return true;
}

void ListWheel::updateCurrentTime(int time)
{
    constexpr double slownessMs = 50;
    constexpr double rounding = 1; // of Qt's own
    auto* const list = qobject_cast<QQuickFlickable*>(_list);
    // Where the row under the mouse brings itself into sight, going on would reach the next one, and so the end.
    if (!list || std::abs(list->contentY() - _place) > rounding)
        return stop();
    const int ms = time - std::exchange(_time, time);
    _goal = bounded(*list, _goal);
    const double wayLeft = (_goal - list->contentY()) * std::exp(-ms / slownessMs);
    const bool isThere = std::abs(wayLeft) < 0.5;
    list->setContentY(isThere ? _goal : _goal - wayLeft); // a hair before the end, Qt would take the next step itself
    _place = list->contentY();
    if (isThere)
        stop();
}
