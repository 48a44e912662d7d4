#pragma once

#include <QPointer>
#include <QQuickItem>

// Makes a disabled control translucent. While the parent is disabled as well, for example behind a dialog, the
// appearance of the control does not change.
//
//     opacity: DisabledLook.opacity
class DisabledLook : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Every item has its own.")
    QML_ATTACHED(DisabledLook)
    Q_PROPERTY(double opacity READ opacity NOTIFY opacityChanged)

public:
    explicit DisabledLook(QObject* control);

    static DisabledLook* qmlAttachedProperties(QObject* control) { return new DisabledLook(control); }

    double opacity() const { return _isEnabled ? 1 : 0.4; }

    Q_SIGNAL void opacityChanged();

private:
    void connectToParent();
    void updateOpacity();

    QQuickItem* const _control;
    QPointer<QQuickItem> _parent;
    bool _isEnabled = true;
};
