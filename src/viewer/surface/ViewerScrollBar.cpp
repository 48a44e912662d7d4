#include <viewer/surface/ViewerScrollBar.h>

#include <drawing/Conversions.h>

#include <QPainter>

ViewerScrollBar::ViewerScrollBar(QQuickItem& view, Qt::Orientation orientation)
    : QQuickItem(&view), _orientation(orientation)
{
    setVisible(false);
    setZ(1);
    PointerHub::listen(*this, *this);
}

void ViewerScrollBar::show(double offset, double visible, double total)
{
    _offset = offset;
    _visible = visible;
    _total = total;
    setVisible(total > visible + 0.5);
    placeThumb();
}

// The thumb has a minimum length, so that it can be grabbed even in a document with thousands of pages.
double ViewerScrollBar::thumbLength() const
{
    constexpr double shortest = 32;
    return std::min(length(), std::max(shortest, length() * _visible / _total));
}

double ViewerScrollBar::thumbStart() const
{
    return _total > _visible ? (length() - thumbLength()) * _offset / (_total - _visible) : 0;
}

bool ViewerScrollBar::pointerPressed(const PointerSample& press)
{
    const double position = along(press.relativeTo(*this).point);
    const bool isOnThumb = position >= thumbStart() && position <= thumbStart() + thumbLength();
    if (press.type != PointerType::Mouse && !isOnThumb)
        return false; // pens write, and fingers scroll, up to the edge of the page
    _grabOffset = isOnThumb ? position - thumbStart() : thumbLength() / 2;
    pointerMoved({&press, 1});
    return true;
}

bool ViewerScrollBar::startTouchDrag(const PointerSample& finger)
{
    constexpr double tolerance = 12;
    const QRectF area = boundingRect().adjusted(-tolerance, -tolerance, tolerance, tolerance);
    return isVisible() && area.contains(toQt(finger.relativeTo(*this).point)) && pointerPressed(finger);
}

void ViewerScrollBar::pointerMoved(std::span<const PointerSample> samples)
{
    const double start = along(samples.back().relativeTo(*this).point) - _grabOffset;
    const double room = length() - thumbLength();
    if (room > 0)
        dragged(std::clamp(start / room, 0.0, 1.0) * (_total - _visible));
}

void ViewerScrollBar::placeThumb()
{
    constexpr double margin = 3;
    const bool isHorizontal = _orientation == Qt::Horizontal;
    const double breadth = (isHorizontal ? height() : width()) - 2 * margin;
    _thumb.setPosition(isHorizontal ? QPointF(thumbStart(), margin) : QPointF(margin, thumbStart()));
    _thumb.setSize(isHorizontal ? QSizeF(thumbLength(), breadth) : QSizeF(breadth, thumbLength()));
}

void ViewerScrollBar::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        placeThumb();
}

void ViewerScrollBar::Thumb::paint(QPainter* painter)
{
    const double radius = std::min(width(), height()) / 2;
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(QColor(110, 110, 110, 160)); // visible on white and on black pages
    painter->drawRoundedRect(boundingRect(), radius, radius);
}
