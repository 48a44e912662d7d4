#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// Draws a path with a round pen, for icons that are not in the icon font. The path uses a coordinate system of the size
// `grid`, by default 24 by 24 units.
class IconStrokes : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString path MEMBER _path NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER _color NOTIFY changed)
    Q_PROPERTY(QSizeF grid MEMBER _grid NOTIFY changed)
    Q_PROPERTY(double thickness MEMBER _thickness NOTIFY changed) // in units of the grid
    Q_PROPERTY(double pathRotation MEMBER _pathRotation NOTIFY changed) // clockwise about the center, in degrees
    Q_PROPERTY(double progress MEMBER _progress NOTIFY changed) // fraction that is drawn

public:
    explicit IconStrokes(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

    Q_SIGNAL void changed();

private:
    QString _path;
    QColor _color;
    QSizeF _grid{24, 24};
    double _thickness = 1.5;
    double _pathRotation = 0;
    double _progress = 1;
};
