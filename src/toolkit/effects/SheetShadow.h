#pragma once

#include <QQuickItem>

// Shadow of a rectangle with rounded corners, which has the size of this item. Draws a small image that is stretched,
// because a list may show hundreds of shadows.
class SheetShadow : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // 1 for panels, 2 above panels, 3 above everything, less than 1 for a single page.
    Q_PROPERTY(double elevation MEMBER _elevation WRITE setElevation NOTIFY appearanceChanged)
    Q_PROPERTY(double radius MEMBER _radius WRITE setRadius NOTIFY appearanceChanged)
    // Color of a single layer. The shadow consists of several layers, more of which overlap near the rectangle.
    Q_PROPERTY(QColor color MEMBER _color WRITE setColor NOTIFY appearanceChanged)

public:
    explicit SheetShadow(QQuickItem* parent = nullptr) : QQuickItem(parent) { setFlag(ItemHasContents); }

    void setElevation(double elevation) { change(_elevation, elevation); }
    void setRadius(double radius) { change(_radius, radius); }
    void setColor(const QColor& color) { change(_color, color); }

    Q_SIGNAL void appearanceChanged();

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    template <class T> void change(T& field, const T& value)
    {
        if (std::exchange(field, value) == value)
            return;
        _isImageStale = true;
        update();
        Q_EMIT appearanceChanged();
    }

    double _elevation = 1;
    double _radius = 0;
    QColor _color;
    bool _isImageStale = true;
    int _drawnRadius = 0;
    QSize _drawnSize; // in pixels; empty if the image is stretched
    bool _isInStrips = false;
};
