#pragma once

#include <QPointer>
#include <QQuickItem>

// Makes disabled controls translucent. If the parent is disabled as well, as behind a dialog, the control keeps its
// appearance.
//
//     opacity: Look.opacity
class Look : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Every item has its own.")
    QML_ATTACHED(Look)
    Q_PROPERTY(double opacity READ opacity NOTIFY opacityChanged)

public:
    explicit Look(QObject* control);

    static Look* qmlAttachedProperties(QObject* control) { return new Look(control); }

    double opacity() const { return _isOn ? 1 : 0.4; }

    Q_SIGNAL void opacityChanged();

private:
    void followParent();
    void follow();

    QQuickItem* const _control;
    QPointer<QQuickItem> _parent;
    bool _isOn = true;
};
