#include <drawing/Conversions.h>
#include <toolkit/PathPicture.h>

void PathPicture::setPath(const Path2D& path)
{
    if (_path == path)
        return;
    _path = path;
    update();
    Q_EMIT pathChanged();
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
