#pragma once

#include <framework/Event.h>

#include <QString>
#include <vector>

// Model of the menu of the rotary dial (see `IRadialService`). The menu is open while an entry is highlighted. Turning
// the dial highlights the next entry, pressing the dial picks it.
class IRotaryDialMenu {
public:
    virtual ~IRotaryDialMenu() = default;

    struct Entry {
        QString label;
        QString icon; // name in `IconMap`
    };
    virtual std::vector<Entry> entries() const = 0;
    virtual int highlighted() const = 0; // −1 while the menu is closed
    virtual void pick(int index) = 0; // closes the menu; −1 picks nothing
    // Ignores the dial while `isEnabled` is false. Pass false while something covers the document, because the effect
    // of the dial would not be visible.
    virtual void setEnabled(bool isEnabled) = 0;

    Event<> changed;
};
