#include <toolkit/effects/SheetShadow.h>

#include <cmath>
#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>
#include <QSGNinePatchNode>

namespace {

int layersOf(double elevation)
{
    return static_cast<int>(std::lround(8 * elevation));
}

// Returns how far a layer of the shadow extends beyond the rectangle. The edges of the inner layers are closer to each
// other than those of the outer ones.
double spreadOf(int layer)
{
    return std::pow(layer, 1.5) / 3;
}

// Returns how far a layer is moved down. The innermost one stays in place, otherwise it would be visible as a bar below
// the rectangle.
double verticalOffsetOf(int layer, double elevation)
{
    return 3 * elevation * layer / layersOf(elevation);
}

int marginOf(double elevation)
{
    const int outermost = layersOf(elevation) - 1;
    return static_cast<int>(std::ceil(spreadOf(outermost) + verticalOffsetOf(outermost, elevation)));
}

// Returns a nine-patch image: the shadow of the smallest rectangle with this corner radius.
QImage shadowImageOf(double elevation, int radius, const QColor& color, double pixelRatio)
{
    const int margin = marginOf(elevation);
    const int side = 2 * (margin + radius) + 1;
    // 16 bits per channel, because 8 bits are too coarse for such faint layers.
    QImage picture(QSize(side, side) * pixelRatio, QImage::Format_RGBA64_Premultiplied);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const QRectF sheet(margin, margin, 2 * radius + 1, 2 * radius + 1);
    const int layers = layersOf(elevation);
    for (int layer = 0; layer < layers; ++layer) {
        const double spread = spreadOf(layer);
        const double verticalOffset = verticalOffsetOf(layer, elevation);
        QColor faint = color; // outer layers are fainter, otherwise the outermost one would be visible as a rim
        faint.setAlphaF(2 * color.alphaF() * float(layers - layer) / float(layers));
        painter.setBrush(faint);
        painter.drawRoundedRect(sheet.adjusted(-spread, verticalOffset - spread, spread, verticalOffset + spread),
            radius + spread, radius + spread);
    }
    return picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

// Enlarges the image to the given size by repeating the pixel in the middle.
QImage stretched(const QImage& small, const QSize& size)
{
    QImage large(size.expandedTo(small.size()), small.format());
    large.setDevicePixelRatio(small.devicePixelRatio());
    const int corner = small.width() / 2;
    for (int y = 0; y < large.height(); ++y) {
        const int fromEnd = large.height() - y;
        const int row = y < corner ? y : fromEnd <= corner ? small.height() - fromEnd : corner;
        const auto* const from = reinterpret_cast<const QRgb*>(small.constScanLine(row));
        auto* const to = reinterpret_cast<QRgb*>(large.scanLine(y));
        std::fill(std::copy_n(from, corner, to), to + large.width() - corner, from[corner]);
        std::copy_n(from + small.width() - corner, corner, to + large.width() - corner);
    }
    return large;
}

// Draws the shadow of a small rectangle as four strips around it, which is the fastest way in Qt's software renderer.
// The renderer would clip a single image to the area outside of the rectangle. Drawing a clipped or stretched image
// takes longer than drawing the rest of the item.
class StripsNode : public QSGTransformNode { // the software renderer loses the position of a plain QSGNode
public:
    // All parameters are in device pixels.
    void show(const QImage& picture, const QPoint& place, const QRect& sheet, QQuickWindow& window)
    {
        while (QSGNode* const old = firstChild()) {
            removeChildNode(old);
            delete old;
        }
        const QRect whole(place, picture.size());
        const QRect strips[] = {
            {whole.left(), whole.top(), whole.width(), sheet.top() - whole.top()},
            {whole.left(), sheet.top(), sheet.left() - whole.left(), sheet.height()},
            {sheet.right() + 1, sheet.top(), whole.right() - sheet.right(), sheet.height()},
            {whole.left(), sheet.bottom() + 1, whole.width(), whole.bottom() - sheet.bottom()},
        };
        const double pixelRatio = picture.devicePixelRatio();
        for (const QRect& strip : strips) {
            if (strip.isEmpty())
                continue;
            auto* const node = window.createImageNode();
            node->setOwnsTexture(true);
            node->setTexture(window.createTextureFromImage(picture.copy(strip.translated(-place))));
            node->setRect(QRectF(QPointF(strip.topLeft()) / pixelRatio, QSizeF(strip.size()) / pixelRatio));
            appendChildNode(node);
        }
    }
};

} // namespace

SheetShadow::SheetShadow(QQuickItem* parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    connect(this, &SheetShadow::appearanceChanged, this, &SheetShadow::redraw);
}

void SheetShadow::redraw()
{
    _isImageStale = true;
    update();
}

void SheetShadow::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemDevicePixelRatioHasChanged)
        redraw();
}

void SheetShadow::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        update();
}

QSGNode* SheetShadow::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    constexpr double smallSide = 256;
    const bool isSoftware = window()->rendererInterface()->graphicsApi() == QSGRendererInterface::Software;
    const bool isInStrips = isSoftware && std::max(width(), height()) <= smallSide;
    const bool isEmpty = width() < 1 || height() < 1 || _elevation <= 0;
    if (isEmpty || isInStrips != _isInStrips) {
        delete old;
        old = nullptr;
    }
    _isInStrips = isInStrips;
    if (isEmpty)
        return nullptr;

    const int radius = static_cast<int>(std::min({_radius, width() / 2, height() / 2}));
    const double pixelRatio = window()->effectiveDevicePixelRatio();
    const int margin = marginOf(_elevation);
    const QRectF bounds(-margin, -margin, width() + 2 * margin, height() + 2 * margin);
    const QSize size = isInStrips ? (bounds.size() * pixelRatio).toSize() : QSize();
    if (std::exchange(_drawnRadius, radius) != radius || std::exchange(_drawnSize, size) != size || !old)
        _isImageStale = true;
    const bool isNew = std::exchange(_isImageStale, false);

    if (isInStrips) {
        auto* const node = old ? static_cast<StripsNode*>(old) : new StripsNode;
        if (isNew) {
            const QRectF sheet = boundingRect().adjusted(radius, radius, -radius, -radius);
            node->show(stretched(shadowImageOf(_elevation, radius, _color, pixelRatio), size),
                (bounds.topLeft() * pixelRatio).toPoint(),
                QRectF(sheet.topLeft() * pixelRatio, sheet.size() * pixelRatio).toRect(), *window());
        }
        return node;
    }
    auto* const node = old ? static_cast<QSGNinePatchNode*>(old) : window()->createNinePatchNode();
    if (isNew)
        node->setTexture(window()->createTextureFromImage(shadowImageOf(_elevation, radius, _color, pixelRatio)));
    const int corner = margin + radius;
    node->setBounds(bounds);
    node->setDevicePixelRatio(pixelRatio);
    node->setPadding(corner, corner, corner, corner);
    node->update();
    return node;
}
