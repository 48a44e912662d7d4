#include <platform/PhotoCropper.h>

#include <QMouseEvent>
#include <QPainter>

void PhotoCropper::setPhoto(const QImage& photo, double ratio)
{
    _photo = photo;
    _ratio = ratio;
    _frame = largestFrame();
    update();
}

double PhotoCropper::scale() const
{
    return qMin(double(width()) / _photo.width(), double(height()) / _photo.height());
}

QRect PhotoCropper::shownPhoto() const
{
    QRect shown(QPoint(), (QSizeF(_photo.size()) * scale()).toSize());
    shown.moveCenter(rect().center());
    return shown;
}

QPoint PhotoCropper::toPhoto(const QPointF& point) const
{
    const auto inPhoto = (point - shownPhoto().topLeft()) / scale();
    return {qBound(0, qRound(inPhoto.x()), _photo.width() - 1), qBound(0, qRound(inPhoto.y()), _photo.height() - 1)};
}

QRect PhotoCropper::largestFrame() const
{
    auto size = QSizeF(_photo.size());
    if (_ratio > 0)
        size = QSizeF(_ratio, 1).scaled(size, Qt::KeepAspectRatio);
    QRect frame(QPoint(), size.toSize());
    frame.moveCenter(_photo.rect().center());
    return frame & _photo.rect();
}

void PhotoCropper::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    if (!hasPhoto())
        return;
    const auto shown = shownPhoto();
    painter.drawImage(shown, _photo);
    const QRect frame(
        shown.topLeft() + (QPointF(_frame.topLeft()) * scale()).toPoint(), (QSizeF(_frame.size()) * scale()).toSize());
    painter.setClipRegion(QRegion(shown) - frame);
    painter.fillRect(shown, QColor(0, 0, 0, 140));
    painter.setClipping(false);
    painter.setPen(Qt::white);
    painter.drawRect(frame);
}

void PhotoCropper::mousePressEvent(QMouseEvent* event)
{
    if (!hasPhoto())
        return;
    _grip = toPhoto(event->position());
    // Dragging inside the largest possible frame draws a new frame instead of moving it.
    _isMoving = _frame.contains(_grip) && _frame != largestFrame();
    if (_isMoving)
        _grip -= _frame.topLeft();
}

void PhotoCropper::mouseMoveEvent(QMouseEvent* event)
{
    if (!hasPhoto())
        return;
    const auto point = toPhoto(event->position());
    if (_isMoving) {
        const auto corner = point - _grip;
        _frame.moveTo(qBound(0, corner.x(), _photo.width() - _frame.width()),
            qBound(0, corner.y(), _photo.height() - _frame.height()));
    } else {
        auto size = QSize(qAbs(point.x() - _grip.x()) + 1, qAbs(point.y() - _grip.y()) + 1);
        if (_ratio > 0)
            size = QSizeF(_ratio, 1).scaled(size, Qt::KeepAspectRatio).toSize();
        if (size.width() < 8 || size.height() < 8)
            return;
        const QPoint corner(point.x() < _grip.x() ? _grip.x() - size.width() + 1 : _grip.x(),
            point.y() < _grip.y() ? _grip.y() - size.height() + 1 : _grip.y());
        _frame = QRect(corner, size) & _photo.rect();
    }
    update();
}
