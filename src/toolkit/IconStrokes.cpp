#include <toolkit/IconStrokes.h>

#include <drawing/Conversions.h>
#include <drawing/PathMarkup.h>

#include <QPainter>

void IconStrokes::setPath(const QString& path)
{
    if (_path == path)
        return;
    _path = path;
    update();
    Q_EMIT pathChanged();
}

void IconStrokes::setColor(const QColor& color)
{
    if (_color == color)
        return;
    _color = color;
    update();
    Q_EMIT colorChanged();
}

void IconStrokes::setAngle(double angle)
{
    if (_angle == angle)
        return;
    _angle = angle;
    update();
    Q_EMIT angleChanged();
}

void IconStrokes::paint(QPainter* painter)
{
    constexpr double side = 24;
    constexpr double pen = 1.5;
    painter->setRenderHint(QPainter::Antialiasing);
    painter->scale(width() / side, height() / side);
    painter->translate(side / 2, side / 2);
    painter->rotate(_angle);
    painter->translate(-side / 2, -side / 2);
    painter->setPen(QPen(_color, pen, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->drawPath(toQt(parsePathMarkup(_path)));
}
