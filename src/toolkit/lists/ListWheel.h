#pragma once

#include <QAbstractAnimation>
#include <QPointer>

class QQuickFlickable;

// Replaces how all Flickables scroll with the wheel: each notch scrolls by a fixed distance, as in documents. Qt treats
// each wheel event as a flick, even the small ones of a touchpad, and adds the speed of the previous one, however long
// ago that was. So lists scroll much too far.
class ListWheel : public QAbstractAnimation {
    Q_OBJECT

public:
    ListWheel();

    int duration() const override { return -1; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void updateCurrentTime(int time) override;

private:
    bool scrollBy(QQuickFlickable& list, double distance);

    QPointer<QObject> _list; // list that this animation scrolls
    double _target = 0;
    double _lastPosition = 0; // scroll position that this animation has set last
    int _time = 0; // since the animation began, in milliseconds
};
