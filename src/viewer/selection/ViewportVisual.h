#pragma once

#include <framework/Event.h>

#include <QQuickItem>

// Marks a measuring region on its page. What it shows is markup, `ViewportLabel.qml`.
class ViewportVisual : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT

public:
    using QQuickItem::QQuickItem;

    Q_INVOKABLE void choose() { chosen(); }

    Event<> chosen;
};
