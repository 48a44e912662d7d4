#pragma once

#include <geometry/IVectorElement2D.h>

#include <QQuickPaintedItem>

// Shows a path such as a signature, centered and as large as possible.
class PathPicture : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Path2D path MEMBER _path NOTIFY pathChanged) // a path without a size is not shown

public:
    explicit PathPicture(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

    Q_SIGNAL void pathChanged();

private:
    Path2D _path;
};
