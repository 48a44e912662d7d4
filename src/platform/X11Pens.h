#pragma once

#include <QAbstractNativeEventFilter>
#include <set>

// Works around a bug of Qt before version 6.8 on X11. When any device is added or removed, such as a mouse that goes to
// sleep, Qt forgets which buttons of a pen are pressed, including its tip, and which touch points are down. As a
// result, strokes end early, lifting the pen counts as a press, so that the pen draws without touching, and touch stops
// working.
//
// This filter reports the forgotten presses again, right before the next event that Qt handles. It also reports that a
// pen was lifted while the window was hidden. Otherwise, Qt would continue the stroke when the window is shown again.
class X11Pens : public QAbstractNativeEventFilter {
public:
    static bool isNeeded();

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

private:
    // X11 ID of the device, and number of the button or touch point.
    using Presses = std::set<std::pair<quint16, quint32>>;

    Presses _pressed;
    Presses _lostPresses;
};
