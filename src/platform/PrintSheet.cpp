#include <platform/PrintSheet.h>

#include <QPainter>

void paintSheet(
    QPainter& painter, const QSize& sheet, const PrintJob& job, quint32 pageNumber, const PrintSettings& settings)
{
    const auto full = settings.layout.fullRect(QPageLayout::Point);
    const double pixelsPerPoint = sheet.width() / full.width();
    const auto printableArea = settings.hasMargins ? settings.layout.paintRect(QPageLayout::Point) : full;

    const auto page = job.pageSize(pageNumber);
    QSizeF size(page.width(), page.height());
    const bool isRotated =
        settings.isAutoRotated && (size.width() > size.height()) != (printableArea.width() > printableArea.height());
    if (settings.isFitted)
        size.scale(isRotated ? printableArea.size().transposed() : printableArea.size(), Qt::KeepAspectRatio);
    const auto pixels = (size * pixelsPerPoint).toSize().expandedTo({1, 1});

    QTransform toSheet;
    toSheet.translate(printableArea.center().x() * pixelsPerPoint, printableArea.center().y() * pixelsPerPoint);
    if (isRotated)
        toSheet.rotate(-90);
    toSheet.translate(-pixels.width() / 2.0, -pixels.height() / 2.0);
    const QRectF clip(printableArea.topLeft() * pixelsPerPoint, printableArea.size() * pixelsPerPoint);
    const QRect shown = toSheet.inverted().mapRect(clip).toAlignedRect() & QRect(QPoint(), pixels);

    painter.save();
    painter.setClipRect(clip);
    painter.setTransform(toSheet, true);
    // Draws the page in tiles, because a large plan would need too much memory at once. The tiles overlap, because many
    // PDF viewers show a white line between adjacent ones.
    constexpr int maxTileSize = 8000;
    constexpr int overlap = 2;
    for (int top = shown.top(); top <= shown.bottom(); top += maxTileSize - overlap)
        for (int left = shown.left(); left <= shown.right(); left += maxTileSize - overlap) {
            const QRect part = QRect(left, top, maxTileSize, maxTileSize) & shown;
            const auto content = job.drawPage(
                {pageNumber, quint32(pixels.width()), quint32(pixels.height()), settings.hasAnnotations, part});
            painter.drawImage(part.topLeft(),
                QImage(reinterpret_cast<const uchar*>(content.constData()), part.width(), part.height(),
                    part.width() * 4, QImage::Format_RGBA8888_Premultiplied));
        }
    painter.restore();
}
