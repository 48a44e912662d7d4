#include <viewer/pages/PictureLook.h>

QImage PictureLook::applyTo(const QImage& image) const
{
    const QTransform quarter = QTransform().rotate(90);
    const bool isOnSide = turn.m11() == 0;
    const QTransform rest = isOnSide ? quarter.inverted() * turn : turn;
    QImage turned = (isOnSide ? image.transformed(quarter) : image).mirrored(rest.m11() < 0, rest.m22() < 0);
    if (isInverted)
        turned.invertPixels();
    return turned;
}

QRect PictureLook::place(const QRect& part, const QSize& size) const
{
    const QRectF whole = turn.mapRect(QRectF(QPointF(), size));
    return turn.mapRect(QRectF(part)).translated(-whole.topLeft()).toRect();
}
