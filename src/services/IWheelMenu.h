#pragma once

#include <framework/Event.h>

#include <QString>
#include <vector>

// The menu of the wheel device, for whoever draws it. It is open while an entry is highlighted: turning the wheel
// highlights the next one, pressing it picks.
class IWheelMenu {
public:
    virtual ~IWheelMenu() = default;

    struct Entry {
        QString label;
        QString icon; // one of the kit's
    };
    virtual std::vector<Entry> entries() const = 0;
    virtual int highlighted() const = 0; // −1 while the menu is closed
    virtual void pick(int index) = 0; // and close it; −1 picks none
    // While nobody sees what it changes, the wheel does nothing.
    virtual void setEnabled(bool isEnabled) = 0;

    Event<> changed;
};
