#include <toolkit/DisabledLook.h>

DisabledLook::DisabledLook(QObject* control) : QObject(control), _control(qobject_cast<QQuickItem*>(control))
{
    if (!_control)
        return;
    connect(_control, &QQuickItem::parentChanged, this, &DisabledLook::connectToParent);
    connect(_control, &QQuickItem::enabledChanged, this, &DisabledLook::updateOpacity);
    connectToParent();
}

void DisabledLook::connectToParent()
{
    if (_parent)
        disconnect(_parent, nullptr, this, nullptr);
    _parent = _control->parentItem();
    if (_parent)
        connect(_parent, &QQuickItem::enabledChanged, this, &DisabledLook::updateOpacity);
    updateOpacity();
}

void DisabledLook::updateOpacity()
{
    const bool isParentDisabled = _parent && !_parent->isEnabled();
    const bool isEnabled = isParentDisabled ? _isEnabled : _control->isEnabled();
    if (std::exchange(_isEnabled, isEnabled) != isEnabled)
        Q_EMIT opacityChanged();
}
