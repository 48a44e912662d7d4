#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// A circle with a border. Used instead of a rounded `Rectangle`, whose corners separate when the software renderer
// scales it.
class Disc : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QColor color MEMBER _color NOTIFY changed)
    Q_PROPERTY(QColor edgeColor MEMBER _edgeColor NOTIFY changed)
    Q_PROPERTY(double edge MEMBER _edge NOTIFY changed) // width of the border

public:
    explicit Disc(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

    Q_SIGNAL void changed();

private:
    QColor _color;
    QColor _edgeColor;
    double _edge = 0;
};
