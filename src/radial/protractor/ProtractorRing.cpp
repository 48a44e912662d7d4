#include <radial/protractor/ProtractorRing.h>

#include <cmath>
#include <QPainter>
#include <QPainterPath>

ProtractorRing::ProtractorRing(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    setAntialiasing(true);
}

void ProtractorRing::paint(QPainter* painter)
{
    const double outer = width() / 2 - 0.5;
    const double inner = width() / 2 - _breadth;
    painter->translate(boundingRect().center());
    QPainterPath ring;
    ring.addEllipse(QPointF(), outer, outer);
    ring.addEllipse(QPointF(), inner, inner);
    painter->setPen(QPen(_ink, 1));
    painter->setBrush(_glass);
    painter->drawPath(ring);
    for (int degrees = 0; degrees < 360; degrees += 5) {
        const double height = degrees % 45 == 0 ? 14 : degrees % 15 == 0 ? 9 : 5;
        const double angle = qDegreesToRadians(double(degrees));
        const QPointF direction(std::cos(angle), std::sin(angle));
        painter->drawLine(direction * inner, direction * (inner + height));
    }
}

// Extends the pressable area beyond both edges of the ring, because the label with the angle is wider than the ring.
bool ProtractorRing::contains(const QPointF& point) const
{
    constexpr double tolerance = 10;
    const QPointF offset = point - boundingRect().center();
    const double distance = std::hypot(offset.x(), offset.y());
    return distance >= width() / 2 - _breadth - tolerance && distance <= width() / 2 + tolerance;
}
