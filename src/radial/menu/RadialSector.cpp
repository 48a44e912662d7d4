#include <radial/menu/RadialSector.h>

#include <cmath>
#include <QPainter>
#include <QPainterPath>
#include <QSGNode>

RadialSector::RadialSector(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    setAntialiasing(true);
    connect(this, &RadialSector::shapeChanged, this, [this] { update(); });
}

void RadialSector::paint(QPainter* painter)
{
    const QPointF center = boundingRect().center();
    const auto circleAround = [&](double radius) {
        return QRectF(center.x() - radius, center.y() - radius, 2 * radius, 2 * radius);
    };
    const double start = 90 - _angle + _span / 2; // QPainterPath measures angles counterclockwise from the right
    QPainterPath path;
    path.arcMoveTo(circleAround(_outer), start);
    path.arcTo(circleAround(_outer), start, -_span);
    if (_inner > 0)
        path.arcTo(circleAround(_inner), start - _span, _span);
    else
        path.lineTo(center); // an arc with a radius of 0 would add nothing
    path.closeSubpath();
    painter->fillPath(path, _color);
}

void RadialSector::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickPaintedItem::itemChange(change, data);
    if (change == ItemVisibleHasChanged)
        update();
}

// Releases the textures of hidden sectors, because each one is as large as the whole menu, which has dozens of sectors.
QSGNode* RadialSector::updatePaintNode(QSGNode* node, UpdatePaintNodeData* data)
{
    if (isVisible())
        return QQuickPaintedItem::updatePaintNode(node, data);
    delete node;
    return nullptr;
}

bool RadialSector::contains(const QPointF& point) const
{
    const QPointF offset = point - boundingRect().center();
    const double distance = std::hypot(offset.x(), offset.y());
    const double angle = qRadiansToDegrees(std::atan2(offset.x(), -offset.y()));
    return distance >= _inner - _touchMargin && distance <= _outer
        && std::abs(std::remainder(angle - _angle, 360)) <= _span / 2;
}

RadialBackground::RadialBackground(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    setAntialiasing(true);
    connect(this, &RadialBackground::appearanceChanged, this, [this] { update(); });
}

void RadialBackground::paint(QPainter* painter)
{
    painter->translate(boundingRect().center());

    const double room = width() / 2;
    const QPointF below(0, 3);
    QRadialGradient shadow(below, room - below.y());
    shadow.setColorAt(_outer / room - 0.04, QColor(0, 0, 0, 90));
    shadow.setColorAt(_outer / room + 0.04, QColor(0, 0, 0, 28));
    shadow.setColorAt(1, Qt::transparent);
    painter->setPen(Qt::NoPen);
    painter->setBrush(shadow);
    painter->drawEllipse(below, room - below.y(), room - below.y());

    painter->setPen(QPen(_outerBorder, 1));
    painter->setBrush(_outerBackground);
    painter->drawEllipse(QPointF(), _outer - 0.5, _outer - 0.5);

    painter->setPen(QPen(_outerDivider, 1));
    for (int i = 0; i < _pieces; ++i) {
        const double angle = 2 * M_PI * (i + 0.5) / _pieces;
        const QPointF direction(std::sin(angle), -std::cos(angle));
        painter->drawLine(direction * _inner, direction * (_outer - 1));
    }

    painter->setPen(Qt::NoPen);
    painter->setBrush(_innerBackground);
    painter->drawEllipse(QPointF(), _inner, _inner);
}
