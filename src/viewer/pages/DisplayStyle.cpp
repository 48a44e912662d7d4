#include <viewer/pages/DisplayStyle.h>

QImage DisplayStyle::applyTo(const QImage& image) const
{
    const QTransform quarter = QTransform().rotate(90);
    const bool isSideways = orientation.m11() == 0;
    const QTransform rest = isSideways ? quarter.inverted() * orientation : orientation;
    QImage rotated = (isSideways ? image.transformed(quarter) : image).mirrored(rest.m11() < 0, rest.m22() < 0);
    if (isInverted)
        rotated.invertPixels();
    return rotated;
}

QRect DisplayStyle::place(const QRect& part, const QSize& size) const
{
    const QRectF whole = orientation.mapRect(QRectF(QPointF(), size));
    return orientation.mapRect(QRectF(part)).translated(-whole.topLeft()).toRect();
}
