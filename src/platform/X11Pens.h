#pragma once

#include <QAbstractNativeEventFilter>
#include <set>

// On X11, Qt 6.4 forgets which buttons of a pen are pressed, its tip among them, and which fingers are down, when any
// device comes or goes, be it a mouse that falls asleep. A stroke ended in the middle, and the lifting of the pen was
// taken for a press: it wrote in the air. After a finger, none did anything any more. This filter tells Qt once more
// what is pressed, right before the next that it hears of it. It also tells of a pen that was lifted while the window
// was hidden: Qt let it write on when the window was back.
class X11Pens : public QAbstractNativeEventFilter {
public:
    static bool areForgotten();

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

private:
    using Presses = std::set<std::pair<quint16, quint32>>; // the device and its button or touch, as X11 numbers them

    Presses _pressed;
    Presses _forgotten;
};
