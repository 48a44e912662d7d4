#pragma once

#include <framework/Event.h>
#include <geometry/Rectangle2D.h>

#include <map>
#include <QFileSystemWatcher>
#include <QObject>
#include <QTimer>

// A wheel that one turns and presses, beside the keyboard or on the screen.
class IWheelDevice {
public:
    virtual ~IWheelDevice() = default;

    Event<> controlAcquired; // it belongs to this program from now on
    Event<int> turned; // by that many steps, clockwise
    Event<bool> pressed; // false: let go

    // What it covers of the screen, in view coordinates. Wheels that know no place never tell one.
    Event<const Rectangle2D&> contactStarted;
    Event<const Rectangle2D&> contactChanged;
    Event<> contactLost;
};

// The wheels that are plugged in. The kernel tells each program of each turn: this one listens while its window is the
// active one.
class WheelDevices : public QObject, public IWheelDevice {
    Q_OBJECT

public:
    WheelDevices();
    ~WheelDevices() override;

private:
    class Wheel;

    void find();

    std::map<QString, std::unique_ptr<Wheel>> _wheels; // by their files
    QFileSystemWatcher _watcher;
    bool _isRefused = false; // and that has been logged
};

// Three keys in place of a wheel: F7 and F8 turn it, F9 presses it.
class WheelKeys : public QObject, public IWheelDevice {
    Q_OBJECT

public:
    WheelKeys();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QTimer _release; // a held key repeats itself as releases and presses, and Qt does not tell all of them
};
