#pragma once

#include <QQuickItem>

// Shadow of a rectangle with rounded corners, which has the size of this item. Draws a small nine-patch image, because
// a list may show hundreds of shadows.
class SheetShadow : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // 1 for panels, 2 above panels, 3 above everything, less than 1 for a single page.
    Q_PROPERTY(double elevation MEMBER _elevation NOTIFY appearanceChanged)
    Q_PROPERTY(double radius MEMBER _radius NOTIFY appearanceChanged)
    // Color of a single layer. The shadow consists of several layers, more of which overlap near the rectangle.
    Q_PROPERTY(QColor color MEMBER _color NOTIFY appearanceChanged)

public:
    explicit SheetShadow(QQuickItem* parent = nullptr);

    Q_SIGNAL void appearanceChanged();

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    void redraw();

    double _elevation = 1;
    double _radius = 0;
    QColor _color;
    bool _isImageStale = true;
    int _drawnRadius = 0;
    QSize _drawnSize; // in device pixels; empty if the shadow is drawn as a nine-patch image
    bool _isInStrips = false;
};
