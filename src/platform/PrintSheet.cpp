#include <platform/PrintSheet.h>

#include <cmath>
#include <QPainter>

void paintSheet(
    QPainter& painter, const QSize& sheet, const PrintJob& job, quint32 pageNumber, const PrintSettings& settings)
{
    const auto full = settings.layout.fullRect(QPageLayout::Point);
    const double pixelsPerPoint = sheet.width() / full.width();
    const auto room = settings.hasMargins ? settings.layout.paintRect(QPageLayout::Point) : full;

    const auto page = job.pageSize(pageNumber);
    QSizeF size(page.width(), page.height());
    const bool isTurned = settings.isAutoRotated && (size.width() > size.height()) != (room.width() > room.height());
    if (settings.isFitted)
        size.scale(isTurned ? room.size().transposed() : room.size(), Qt::KeepAspectRatio);
    const auto pixels = (size * pixelsPerPoint).toSize().expandedTo({1, 1});

    // In its real size a page may be many times as large as the sheet: its picture then has less detail.
    constexpr double mostPixels = 64e6;
    const double detail = qMin(1.0, std::sqrt(mostPixels / pixels.width() / pixels.height()));
    const auto drawn = (QSizeF(pixels) * detail).toSize().expandedTo({1, 1});
    const PrintPageRequest request{
        pageNumber, quint32(drawn.width()), quint32(drawn.height()), settings.hasAnnotations};
    const auto content = job.drawPage(request);
    const QImage picture(reinterpret_cast<const uchar*>(content.constData()), drawn.width(), drawn.height(),
        drawn.width() * 4, QImage::Format_RGBA8888_Premultiplied);

    painter.save();
    painter.setClipRect(QRectF(room.topLeft() * pixelsPerPoint, room.size() * pixelsPerPoint));
    painter.translate(room.center() * pixelsPerPoint);
    if (isTurned)
        painter.rotate(-90);
    painter.drawImage(QRectF(QPointF(-pixels.width() / 2.0, -pixels.height() / 2.0), pixels), picture);
    painter.restore();
}
