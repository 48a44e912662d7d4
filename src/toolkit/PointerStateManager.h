#pragma once

#include <framework/Observable.h>
#include <toolkit/PointerHub.h>

enum class PointerState : quint8 { None = 0, Hover = 1, Pressed = 2, HoverPressed = 3 };

// Tracks whether a pointer is over an item and presses it, for controls that paint themselves.
class PointerStateManager : public PointerListener {
public:
    explicit PointerStateManager(QQuickItem& element);

    Observable<PointerState> current;

    bool pointerPressed(const PointerSample& press) override;
    void pointerReleased(const PointerSample&) override { change(PointerState::Pressed, false); }
    void pointerCanceled(const PointerSample&) override { change(PointerState::Pressed, false); }
    void pointerEntered(const PointerSample&) override { change(PointerState::Hover, true); }
    void pointerExited(const PointerSample&) override { change(PointerState::Hover, false); }

private:
    void change(PointerState flag, bool isSet);

    QQuickItem& _element;
};
