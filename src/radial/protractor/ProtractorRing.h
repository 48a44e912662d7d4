#pragma once

#include <QQuickPaintedItem>

// Ring of the protractor, with its degree marks. Only the ring receives presses, so that the user can write on the page
// inside it.
class ProtractorRing : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double breadth MEMBER _breadth)
    Q_PROPERTY(QColor glass MEMBER _glass)
    Q_PROPERTY(QColor ink MEMBER _ink)

public:
    explicit ProtractorRing(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;
    bool contains(const QPointF& point) const override;

private:
    double _breadth = 0;
    QColor _glass;
    QColor _ink;
};
