#include <viewer/pages/DocumentViewerBitmapLayer.h>

#include <drawing/Conversions.h>
#include <drawing/InkBlending.h>

namespace {

// Larger tiles would contain more empty pixels. With smaller ones, each stroke would touch more tiles.
constexpr int tileSize = 128;

// Calls a function with the position (column and row) and the pixels of each tile in an area.
template <class F> void forEachTile(const QRect& pixels, F call)
{
    const auto tileOf = [](int pixel) { return pixel >= 0 ? pixel / tileSize : (pixel + 1) / tileSize - 1; };
    for (int row = tileOf(pixels.top()); row <= tileOf(pixels.bottom()); ++row)
        for (int column = tileOf(pixels.left()); column <= tileOf(pixels.right()); ++column)
            call(std::pair(column, row), QRect(column * tileSize, row * tileSize, tileSize, tileSize));
}

} // namespace

DocumentViewerBitmapLayer::DocumentViewerBitmapLayer(
    const PixelGrid& grid, const Rectangle2D& sheet, float opacity, bool isHighlightMode)
    : _grid(grid), _sheet(sheet), _opacity(opacity), _isHighlightMode(isHighlightMode)
{
}

void DocumentViewerBitmapLayer::paint(
    const Rectangle2D& region, const std::function<void(QPainter&)>& draw, Precision precision, Duration duration)
{
    removeTemporaryInk();
    const Rectangle2D visible = region.intersect(_sheet);
    if (!visible.hasDimensions())
        return;
    const QRect pixels = _grid.pixels(visible);
    // Large pieces are part of fast strokes, which do not need high precision.
    const bool isSmall = pixels.width() * pixels.height() <= tileSize * tileSize;
    const int detail = precision == Precision::High && isSmall ? 4 : 1;
    forEachTile(pixels, [&](const auto& position, const QRect& area) {
        QImage& tile = _tiles[position];
        if (tile.isNull()) {
            tile = QImage(area.size(), QImage::Format_ARGB32_Premultiplied);
            tile.fill(Qt::transparent);
        }
        const QRect touched = pixels & area;
        QImage piece(touched.size() * detail, tile.format());
        piece.fill(Qt::transparent);
        QPainter painter(&piece);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(_grid.scale * detail, _grid.scale * detail);
        painter.translate(-toQt(_grid.region(touched).bottomLeft()));
        draw(painter);
        painter.end();
        if (detail > 1)
            piece = piece.scaled(touched.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        const QPoint corner = touched.topLeft() - area.topLeft();
        if (duration == Duration::Temporary)
            _savedPixels.push_back({tile, corner, tile.copy(QRect(corner, touched.size()))});
        blendInk(piece, tile, corner);
    });
    const Rectangle2D painted = _grid.region(pixels);
    if (duration == Duration::Temporary)
        _temporaryRegion = painted;
    setBounds(bounds().unite(painted));
    apply(painted);
}

void DocumentViewerBitmapLayer::removeTemporaryInk()
{
    if (_savedPixels.empty())
        return;
    for (const SavedPixels& saved : std::exchange(_savedPixels, {})) {
        QPainter painter(&saved.tile);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(saved.position, saved.pixels);
    }
    apply(_temporaryRegion);
}

void DocumentViewerBitmapLayer::erase()
{
    _savedPixels.clear();
    _tiles.clear();
    apply();
}

void DocumentViewerBitmapLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale)
{
    const Rectangle2D visible = bounds().intersect(targetBounds);
    if (!visible.hasDimensions())
        return;
    painter.setOpacity(_opacity);
    painter.setCompositionMode(
        _isHighlightMode ? QPainter::CompositionMode_Multiply : QPainter::CompositionMode_SourceOver);
    const bool isSameScale = std::abs(targetScale / _grid.scale - 1) < 1e-9;
    painter.setRenderHint(QPainter::SmoothPixmapTransform, !isSameScale);
    painter.setRenderHint(QPainter::Antialiasing, false); // avoids visible seams between the tiles

    const QTransform toTarget = painter.transform();
    forEachTile(_grid.pixels(visible), [&](const auto& position, const QRect& area) {
        const auto tile = _tiles.find(position);
        if (tile == _tiles.end())
            return;
        const QRectF region = toQt(_grid.region(area));
        if (!isSameScale)
            return painter.drawImage(region, tile->second);
        painter.resetTransform();
        painter.drawImage(toTarget.map(region.topLeft()).toPoint(), tile->second);
        painter.setTransform(toTarget);
    });
}
