#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// Strokes of a round pen, such as an icon that no font has. They are given for a square of 24 by 24, or another `grid`.
class IconStrokes : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString path MEMBER _path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QColor color MEMBER _color WRITE setColor NOTIFY colorChanged)
    Q_PROPERTY(QSizeF grid MEMBER _grid)
    Q_PROPERTY(double thickness MEMBER _thickness) // on the grid
    Q_PROPERTY(double turn MEMBER _turn) // about the middle, in degrees
    Q_PROPERTY(double progress MEMBER _progress WRITE setProgress NOTIFY progressChanged) // how much is drawn yet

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
    double _turn = 0;
    double _progress = 1;
};
