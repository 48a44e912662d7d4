#include <viewer/pages/DocumentViewerBitmapLayer.h>

#include <drawing/Conversions.h>
#include <drawing/InkBlending.h>

namespace {

constexpr int cellSize = 128; // a piece of ink touches few tiles, and these have few empty pixels

// Calls a function with the position (column and row) and the pixels of each tile in an area.
template <class F> void forEachCell(const QRect& pixels, F call)
{
    const auto cellOf = [](int pixel) { return pixel >= 0 ? pixel / cellSize : (pixel + 1) / cellSize - 1; };
    for (int row = cellOf(pixels.top()); row <= cellOf(pixels.bottom()); ++row)
        for (int column = cellOf(pixels.left()); column <= cellOf(pixels.right()); ++column)
            call(std::pair(column, row), QRect(column * cellSize, row * cellSize, cellSize, cellSize));
}

} // namespace

DocumentViewerBitmapLayer::DocumentViewerBitmapLayer(
    const PixelGrid& grid, const Rectangle2D& sheet, float opacity, bool isHighlightMode)
    : _grid(grid), _sheet(sheet), _opacity(opacity), _isHighlightMode(isHighlightMode)
{
}

void DocumentViewerBitmapLayer::paint(
    const Rectangle2D& region, const std::function<void(QPainter&)>& draw, Precision precision, Stay stay)
{
    uncover();
    const Rectangle2D visible = region.intersect(_sheet);
    if (!visible.hasDimensions())
        return;
    const QRect pixels = _grid.pixels(visible);
    // Large pieces are part of fast strokes, which do not need high precision.
    const bool isSmall = pixels.width() * pixels.height() <= cellSize * cellSize;
    const int detail = precision == Precision::High && isSmall ? 4 : 1;
    forEachCell(pixels, [&](const auto& place, const QRect& area) {
        QImage& cell = _cells[place];
        if (cell.isNull()) {
            cell = QImage(area.size(), QImage::Format_ARGB32_Premultiplied);
            cell.fill(Qt::transparent);
        }
        const QRect touched = pixels & area;
        QImage piece(touched.size() * detail, cell.format());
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
        if (stay == Stay::ForNow)
            _covered.push_back({cell, corner, cell.copy(QRect(corner, touched.size()))});
        blendInk(piece, cell, corner);
    });
    const Rectangle2D painted = _grid.region(pixels);
    if (stay == Stay::ForNow)
        _coveredRegion = painted;
    setBounds(bounds().unite(painted));
    apply(painted);
}

void DocumentViewerBitmapLayer::uncover()
{
    if (_covered.empty())
        return;
    for (const Covered& covered : std::exchange(_covered, {})) {
        QPainter painter(&covered.cell);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(covered.place, covered.pixels);
    }
    apply(_coveredRegion);
}

void DocumentViewerBitmapLayer::erase()
{
    _covered.clear();
    _cells.clear();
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
    forEachCell(_grid.pixels(visible), [&](const auto& place, const QRect& area) {
        const auto cell = _cells.find(place);
        if (cell == _cells.end())
            return;
        const QRectF region = toQt(_grid.region(area));
        if (!isSameScale)
            return painter.drawImage(region, cell->second);
        painter.resetTransform();
        painter.drawImage(toTarget.map(region.topLeft()).toPoint(), cell->second);
        painter.setTransform(toTarget);
    });
}
