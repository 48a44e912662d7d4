#pragma once

#include <QImage>

// Draws a piece of a stroke onto `surface`, which contains the earlier pieces. Both images have premultiplied pixels of
// the same color. Where they overlap, the pixel with the higher alpha wins. Source-over blending would add up the
// antialiased edges and make them hard, most visibly where a slow pen produces many overlapping pieces.
inline void blendInk(const QImage& piece, QImage& surface, const QPoint& position)
{
    for (int row = 0; row < piece.height(); ++row) {
        const auto* from = reinterpret_cast<const QRgb*>(piece.constScanLine(row));
        auto* to = reinterpret_cast<QRgb*>(surface.scanLine(position.y() + row)) + position.x();
        for (int column = 0; column < piece.width(); ++column)
            if (qAlpha(from[column]) > qAlpha(to[column]))
                to[column] = from[column];
    }
}
