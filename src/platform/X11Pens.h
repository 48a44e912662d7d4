#pragma once

#include <QAbstractNativeEventFilter>
#include <set>

// On X11, Qt 6.4 forgets which buttons of a pen are pressed, its tip among them, when any device comes or goes, be it a
// mouse that falls asleep. A stroke ended in the middle, and the lifting of the pen was taken for a press: it wrote in
// the air. This filter tells Qt once more what is pressed, with the next moves of the pen.
class X11Pens : public QAbstractNativeEventFilter {
public:
    static bool areForgotten();

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

private:
    using Buttons = std::set<std::pair<quint16, quint32>>; // the pen and its button, as X11 numbers them

    Buttons _pressed;
    Buttons _forgotten;
};
