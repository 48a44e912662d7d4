#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// The font that most icons are letters of. Whoever makes a window asks for it before: one that learns of a new font
// lays out all of its texts again.
class IconFont : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QString family READ family CONSTANT)

public:
    static QString family();
};
