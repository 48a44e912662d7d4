#include <viewer/pages/DocumentViewerGridLayer.h>

#include <drawing/Conversions.h>

DocumentViewerGridLayer::DocumentViewerGridLayer(const IVectorGraphic& graphic, const Matrix2D& toPage)
{
    setBounds(graphic.bounds.transform(toPage).bounds());
    for (const auto& element : graphic.draw()) {
        const auto* const path = std::get_if<Path2D>(&element);
        if (!path)
            continue;
        Lines& drawn = _lines.emplace_back();
        drawn.pen = strokePen(*path);
        for (const PathFigure2D& figure : path->data.figures)
            std::ranges::copy(figure.transform(path->transform * toPage).getLines(), std::back_inserter(drawn.lines));
    }
}

// Draws all lines into an image, and blends this image with the page, because Qt is slow if each line is blended with
// CompositionMode_Darken.
void DocumentViewerGridLayer::drawTo(QPainter& painter, const Rectangle2D& targetBounds, double)
{
    const QTransform toTarget = painter.transform();
    const QRect area = toTarget.mapRect(toQt(targetBounds)).toAlignedRect();
    QImage lineImage(area.size(), QImage::Format_ARGB32_Premultiplied);
    lineImage.fill(Qt::transparent);
    QPainter linePainter(&lineImage);
    linePainter.setRenderHint(QPainter::Antialiasing);
    linePainter.setTransform(toTarget * QTransform::fromTranslate(-area.x(), -area.y()));
    for (const Lines& drawn : _lines) {
        linePainter.setPen(drawn.pen);
        const Rectangle2D visible = targetBounds.pad(drawn.pen.widthF());
        for (const Line2D& line : drawn.lines)
            if (visible.intersectsWith(line))
                linePainter.drawLine(toQt(line.point1), toQt(line.point2));
    }
    linePainter.end();
    painter.resetTransform();
    painter.setCompositionMode(QPainter::CompositionMode_Darken);
    painter.drawImage(area.topLeft(), lineImage);
}
