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
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;
    void pointerEntered(const PointerSample& sample) override;
    void pointerExited(const PointerSample& sample) override;

private:
    void change(PointerState flag, bool isSet);

    QQuickItem& _element;
};
