#include <toolkit/Look.h>

Look::Look(QObject* control) : QObject(control), _control(qobject_cast<QQuickItem*>(control))
{
    if (!_control)
        return;
    connect(_control, &QQuickItem::parentChanged, this, &Look::followParent);
    connect(_control, &QQuickItem::enabledChanged, this, &Look::follow);
    followParent();
}

void Look::followParent()
{
    if (_parent)
        disconnect(_parent, nullptr, this, nullptr);
    _parent = _control->parentItem();
    if (_parent)
        connect(_parent, &QQuickItem::enabledChanged, this, &Look::follow);
    follow();
}

void Look::follow()
{
    const bool isAllOff = _parent && !_parent->isEnabled();
    const bool isOn = isAllOff ? _isOn : _control->isEnabled();
    if (std::exchange(_isOn, isOn) != isOn)
        Q_EMIT opacityChanged();
}
