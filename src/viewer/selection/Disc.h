#pragma once

#include <QColor>
#include <QQuickPaintedItem>

// A disc with an edge, round at every zoom: the corners of a `Rectangle` come apart when the software renderer scales
// it.
class Disc : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QColor color MEMBER _color NOTIFY changed)
    Q_PROPERTY(QColor edgeColor MEMBER _edgeColor NOTIFY changed)
    Q_PROPERTY(double edge MEMBER _edge NOTIFY changed) // how wide it is

public:
    explicit Disc(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

    Q_SIGNAL void changed();

private:
    QColor _color;
    QColor _edgeColor;
    double _edge = 0;
};
