#include <toolkit/PointerStateManager.h>

PointerStateManager::PointerStateManager(QQuickItem& element) : _element(element)
{
    PointerHub::listen(element, *this);
}

// Captures the pointer to receive its release. Returns false nevertheless, so that the parents also receive the press.
bool PointerStateManager::pointerPressed(const PointerSample& press)
{
    PointerHub::of(*_element.window()).capture(press.pointerId, *this);
    change(PointerState::Pressed, true);
    return false;
}

void PointerStateManager::change(PointerState flag, bool isSet)
{
    const int others = static_cast<int>(current.value()) & ~static_cast<int>(flag);
    current.set(static_cast<PointerState>(others | (isSet ? static_cast<int>(flag) : 0)));
}
