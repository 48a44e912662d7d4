#pragma once

#include <framework/Event.h>
#include <toolkit/PointerHub.h>

enum class PointerState : quint8 { None = 0, Hover = 1, Pressed = 2, HoverPressed = 3 };

// Whether a pointer is over an item and presses it, for controls that draw themselves.
class PointerStateManager : public PointerListener {
public:
    explicit PointerStateManager(QQuickItem& element);

    PointerState current() const;

    // With the old and the new state.
    Event<PointerState, PointerState> changed;
};
