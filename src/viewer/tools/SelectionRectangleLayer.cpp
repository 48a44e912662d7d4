#include <viewer/tools/SelectionRectangleLayer.h>

#include <drawing/Conversions.h>
#include <viewer/selection/SelectionColors.h>

void SelectionRectangleLayer::show(const Rectangle2D& rectangle)
{
    _rectangle = rectangle;
    setBounds(rectangle.pad(_lineWidth));
    apply();
}

void SelectionRectangleLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    if (!bounds().intersectsWith(targetBounds))
        return;
    QPen pen(toQt(selectionOutlineColor), _lineWidth);
    pen.setDashPattern({2, 4});
    pen.setCapStyle(Qt::FlatCap);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(pen);
    painter.setBrush(toQt(selectionOutlineColor.withAlpha(20)));
    painter.drawRect(toQt(_rectangle));
}
