#include <viewer/surface/ViewerScrollBar.h>

#include <QSGRectangleNode>

ViewerScrollBar::ViewerScrollBar(QQuickItem& view, Qt::Orientation orientation)
    : QQuickItem(&view), _orientation(orientation)
{
    setFlag(ItemHasContents);
    setVisible(false);
    setZ(1);
    PointerHub::listen(*this, *this);
}

void ViewerScrollBar::show(double offset, double visible, double whole)
{
    _offset = offset;
    _visible = visible;
    _whole = whole;
    setVisible(whole > visible + 0.5);
    update();
}

// Long enough to be caught, also in a document of thousands of pages.
double ViewerScrollBar::thumbLength() const
{
    constexpr double shortest = 32;
    return std::min(length(), std::max(shortest, length() * _visible / _whole));
}

double ViewerScrollBar::thumbStart() const
{
    return _whole > _visible ? (length() - thumbLength()) * _offset / (_whole - _visible) : 0;
}

bool ViewerScrollBar::pointerPressed(const PointerSample& press)
{
    if (press.type == PointerType::Touch)
        return false; // a finger that starts at the edge drags the page
    const double position = along(press.relativeTo(*this).point);
    const bool isOnThumb = position >= thumbStart() && position <= thumbStart() + thumbLength();
    if (press.type == PointerType::Pen && !isOnThumb)
        return false; // it writes up to the edge of the page
    _grip = isOnThumb ? position - thumbStart() : thumbLength() / 2;
    pointerMoved({&press, 1});
    return true;
}

void ViewerScrollBar::pointerMoved(std::span<const PointerSample> samples)
{
    const double start = along(samples.back().relativeTo(*this).point) - _grip;
    const double room = length() - thumbLength();
    if (room > 0)
        dragged(std::clamp(start / room, 0.0, 1.0) * (_whole - _visible));
}

QSGNode* ViewerScrollBar::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    constexpr double margin = 3;
    auto* node = static_cast<QSGRectangleNode*>(old);
    if (!node)
        node = window()->createRectangleNode();
    const QRectF thumb = _orientation == Qt::Horizontal
        ? QRectF(thumbStart(), margin, thumbLength(), height() - 2 * margin)
        : QRectF(margin, thumbStart(), width() - 2 * margin, thumbLength());
    node->setRect(thumb);
    node->setColor(QColor(110, 110, 110, 160)); // to be seen on white paper and on black
    return node;
}
