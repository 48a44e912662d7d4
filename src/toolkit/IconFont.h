#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// The font that contains most icons. Call `family` before creating a window, because registering a font later makes Qt
// lay out all text again.
class IconFont : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QString family READ family CONSTANT)

public:
    static QString family();
};
