#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// An icon that no font has: strokes of a round pen, given for a square of 24 by 24.
class IconStrokes : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString path MEMBER _path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QColor color MEMBER _color WRITE setColor NOTIFY colorChanged)
    // In degrees, clockwise. A picture that is turned afterwards gets steps.
    Q_PROPERTY(double angle MEMBER _angle WRITE setAngle NOTIFY angleChanged)

public:
    void setPath(const QString& path);
    void setColor(const QColor& color);
    void setAngle(double angle);

    void paint(QPainter* painter) override;

    Q_SIGNAL void pathChanged();
    Q_SIGNAL void colorChanged();
    Q_SIGNAL void angleChanged();

private:
    QString _path;
    QColor _color;
    double _angle = 0;
};
