#pragma once

#include <QAbstractAnimation>
#include <QPointer>

class QQuickFlickable;

// Makes all Flickables scroll by a fixed distance for each notch of the wheel, as in documents. Qt treats each wheel
// event as a flick, even the small ones of a touchpad, and adds the speed of the previous flick, however long ago that
// was, so that lists would scroll much too far.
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
