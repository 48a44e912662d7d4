#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// Draws a path with a round pen, for icons that are not in the icon font. The path is defined on a square of 24 by 24
// units, or on another `grid`.
class IconStrokes : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString path MEMBER _path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QColor color MEMBER _color WRITE setColor NOTIFY colorChanged)
    Q_PROPERTY(QSizeF grid MEMBER _grid)
    Q_PROPERTY(double thickness MEMBER _thickness) // in units of the grid
    Q_PROPERTY(double pathRotation MEMBER _pathRotation) // clockwise rotation about the center, in degrees
    Q_PROPERTY(double progress MEMBER _progress WRITE setProgress NOTIFY progressChanged) // fraction that is drawn

public:
    void setPath(const QString& path);
    void setColor(const QColor& color);
    void setProgress(double progress);

    void paint(QPainter* painter) override;

    Q_SIGNAL void pathChanged();
    Q_SIGNAL void colorChanged();
    Q_SIGNAL void progressChanged();

private:
    QString _path;
    QColor _color;
    QSizeF _grid{24, 24};
    double _thickness = 1.5;
    double _pathRotation = 0;
    double _progress = 1;
};
