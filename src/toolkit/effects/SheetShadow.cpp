#include <toolkit/effects/SheetShadow.h>

#include <cmath>
#include <QPainter>
#include <QQuickWindow>
#include <QSGNinePatchNode>

namespace {

int layersOf(double elevation)
{
    return static_cast<int>(std::lround(8 * elevation));
}

// How far a layer stands out: dense at the sheet, thin further out.
double reachOf(int layer)
{
    return std::pow(layer, 1.5) / 3;
}

int marginOf(double elevation)
{
    return static_cast<int>(std::ceil(reachOf(layersOf(elevation) - 1)));
}

// Of the smallest sheet that has these corners; its middle can be stretched.
QImage pictureOf(double elevation, int radius, const QColor& color, double pixelRatio)
{
    const int margin = marginOf(elevation);
    const int side = 2 * (margin + radius) + 1;
    QImage picture(QSize(side, side) * pixelRatio, QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    const QRectF sheet(margin, margin, 2 * radius + 1, 2 * radius + 1);
    for (int layer = 0; layer < layersOf(elevation); ++layer) {
        const double reach = reachOf(layer);
        painter.drawRoundedRect(sheet.adjusted(-reach, -reach, reach, reach), radius + reach, radius + reach);
    }
    return picture;
}

// As large as it is shown, with the pixel in the middle repeated.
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

} // namespace

void SheetShadow::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemDevicePixelRatioHasChanged) {
        _isPictureOld = true;
        update();
    }
}

void SheetShadow::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size())
        update();
}

QSGNode* SheetShadow::updatePaintNode(QSGNode* old, UpdatePaintNodeData*)
{
    auto* node = static_cast<QSGNinePatchNode*>(old);
    const int radius = static_cast<int>(std::min({_radius, width() / 2, height() / 2}));
    if (width() < 1 || height() < 1 || _elevation <= 0) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = window()->createNinePatchNode();
        _isPictureOld = true;
    }
    const double pixelRatio = window()->effectiveDevicePixelRatio();
    const int margin = marginOf(_elevation);
    const int corner = margin + radius;
    const double fall = 2 * _elevation;
    const QRectF bounds(-margin, fall - margin, width() + 2 * margin, height() + 2 * margin);
    // Without a graphics card, to stretch a picture in each frame takes longer than all else that a small sheet needs.
    constexpr double smallSide = 256;
    const bool isSoftware = window()->rendererInterface()->graphicsApi() == QSGRendererInterface::Software;
    const bool isDrawnWhole = isSoftware && std::max(width(), height()) <= smallSide;
    const QSize whole = isDrawnWhole ? (bounds.size() * pixelRatio).toSize() : QSize();
    if (std::exchange(_drawnRadius, radius) != radius || std::exchange(_drawnWhole, whole) != whole)
        _isPictureOld = true;
    if (std::exchange(_isPictureOld, false)) {
        const QImage picture = pictureOf(_elevation, radius, _color, pixelRatio);
        node->setTexture(window()->createTextureFromImage(isDrawnWhole ? stretched(picture, whole) : picture));
    }
    node->setBounds(bounds);
    node->setDevicePixelRatio(pixelRatio);
    node->setPadding(corner, corner, corner, corner);
    node->update();
    return node;
}
