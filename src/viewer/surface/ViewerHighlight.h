#pragma once

#include <geometry/ColorComponents.h>
#include <geometry/Rectangle2D.h>

#include <QQuickItem>

// A translucent rectangle that highlights a region. Ignores input.
class ViewerHighlight : public QQuickItem {
public:
    ViewerHighlight(const Rectangle2D& rectangle, ColorComponents color);

    bool contains(const QPointF&) const override { return false; }

protected:
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData* data) override;

private:
    ColorComponents _color;
};
