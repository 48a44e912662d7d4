#include <toolkit/IconStrokes.h>

#include <drawing/Conversions.h>
#include <drawing/PathMarkup.h>

#include <QPainter>

IconStrokes::IconStrokes(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    connect(this, &IconStrokes::changed, this, [this] { update(); });
}

void IconStrokes::paint(QPainter* painter)
{
    const QPainterPath path = toQt(parsePathMarkup(_path));
    QPen pen(_color, _thickness, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    if (_progress < 1) {
        const double length = path.length() / _thickness; // dash lengths are multiples of the pen width
        pen.setDashPattern({_progress * length, length});
    }
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate(width() / 2, height() / 2);
    painter->rotate(_pathRotation);
    painter->scale(width() / _grid.width(), height() / _grid.height());
    painter->translate(-_grid.width() / 2, -_grid.height() / 2);
    if (_progress > 0)
        painter->strokePath(path, pen);
}
