#include <viewer/selection/Disc.h>

#include <QPainter>

Disc::Disc(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    setAntialiasing(true);
    connect(this, &Disc::changed, this, [this] { update(); });
}

void Disc::paint(QPainter* painter)
{
    painter->setPen(QPen(_edgeColor, _edge));
    painter->setBrush(_color);
    const double inset = _edge / 2;
    painter->drawEllipse(boundingRect().adjusted(inset, inset, -inset, -inset));
}
