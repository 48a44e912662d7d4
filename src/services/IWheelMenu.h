#pragma once

#include <framework/Event.h>

#include <QString>
#include <vector>

// Model of the menu of the wheel device (see `IRadialService`). The menu is open while an entry is highlighted. Turning
// the wheel highlights the next entry, pressing the wheel picks it.
class IWheelMenu {
public:
    virtual ~IWheelMenu() = default;

    struct Entry {
        QString label;
        QString icon; // name in the icon map
    };
    virtual std::vector<Entry> entries() const = 0;
    virtual int highlighted() const = 0; // −1 while the menu is closed
    virtual void pick(int index) = 0; // closes the menu; −1 picks nothing
    // Pass false while the effect of the wheel would not be visible. The wheel is ignored then.
    virtual void setEnabled(bool isEnabled) = 0;

    Event<> changed;
};
