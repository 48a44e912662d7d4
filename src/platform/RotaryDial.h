#pragma once

#include <framework/Event.h>
#include <geometry/Rectangle2D.h>

#include <map>
#include <QFileSystemWatcher>
#include <QObject>
#include <QTimer>

// Rotary input device that can be turned and pressed, next to the keyboard or on the screen.
class IRotaryDial {
public:
    virtual ~IRotaryDial() = default;

    Event<> controlAcquired; // this program receives the input of the dial from now on
    Event<int> turned; // number of steps, clockwise
    Event<bool> pressed; // false when released

    // Area of the screen that the dial covers, in view coordinates. Dials without a position never report it.
    Event<const Rectangle2D&> contactStarted;
    Event<const Rectangle2D&> contactChanged;
    Event<> contactLost;
};

// Dials that are connected to the computer. The kernel reports their events to all programs, so they are ignored while
// the program's window is not active.
class RotaryDials : public QObject, public IRotaryDial {
    Q_OBJECT

public:
    RotaryDials();
    ~RotaryDials() override;

private:
    class Dial;

    void find();

    std::map<QString, std::unique_ptr<Dial>> _dials; // the key is the device file
    QFileSystemWatcher _watcher;
    bool _isFailureLogged = false;
};

// Simulates a dial with three keys: F7 and F8 turn it, F9 presses it.
class RotaryDialKeys : public QObject, public IRotaryDial {
    Q_OBJECT

public:
    RotaryDialKeys();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Delays the release event, because X11 reports a held key as repeated releases and presses, and Qt does not
    // recognize all of them as auto-repeat.
    QTimer _release;
};
