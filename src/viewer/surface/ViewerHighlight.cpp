#include <viewer/surface/ViewerHighlight.h>

#include <drawing/Conversions.h>

#include <QQuickWindow>
#include <QSGRectangleNode>

ViewerHighlight::ViewerHighlight(const Rectangle2D& rectangle, ColorComponents color) : _color(color)
{
    setFlag(ItemHasContents);
    setPosition(toQt(rectangle.start()));
    setSize({rectangle.width(), rectangle.height()});
    setZ(1);
}

QSGNode* ViewerHighlight::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGRectangleNode*>(old);
    if (!node)
        node = window()->createRectangleNode();
    node->setRect(boundingRect());
    node->setColor(toQt(_color));
    return node;
}
