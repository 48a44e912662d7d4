#pragma once

#include <QAbstractAnimation>
#include <QPointer>

class QQuickFlickable;

// Scrolls all lists and panels by the wheel as far as the pages. By themselves they take each step for a push, also the
// finest ones of a touchpad, and add the speed of the last turn, however long ago that was: they run away.
class ListWheel : public QAbstractAnimation {
    Q_OBJECT

public:
    ListWheel();

    int duration() const override { return -1; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void updateCurrentTime(int time) override;

private:
    bool turn(QQuickFlickable& list, double way);

    QPointer<QObject> _list; // glides while this runs
    double _goal = 0;
    double _place = 0; // to which it was brought
    int _time = 0; // since it began, in milliseconds
};
