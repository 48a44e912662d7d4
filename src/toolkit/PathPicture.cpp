#include <drawing/Conversions.h>
#include <toolkit/PathPicture.h>

PathPicture::PathPicture(QQuickItem* parent) : QQuickPaintedItem(parent)
{
    connect(this, &PathPicture::pathChanged, this, [this] { update(); });
}

void PathPicture::paint(QPainter* painter)
{
    const QSizeF size = _path.size ? QSizeF(_path.size->width(), _path.size->height()) : QSizeF();
    if (size.isEmpty())
        return;
    const double scale = std::min(width() / size.width(), height() / size.height());
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate((width() - scale * size.width()) / 2, (height() - scale * size.height()) / 2);
    painter->scale(scale, scale);
    draw(*painter, _path);
}
