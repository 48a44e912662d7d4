#pragma once

#include <QImage>

// Lays a piece of ink on what is drawn already (premultiplied pixels of one colour). Where the two overlap, the one
// that covers more counts: painted over each other, they would lose their soft edges, the more so the slower the pen.
inline void layInk(const QImage& piece, QImage& surface, const QPoint& place)
{
    for (int row = 0; row < piece.height(); ++row) {
        const auto* from = reinterpret_cast<const QRgb*>(piece.constScanLine(row));
        auto* to = reinterpret_cast<QRgb*>(surface.scanLine(place.y() + row)) + place.x();
        for (int column = 0; column < piece.width(); ++column)
            if (qAlpha(from[column]) > qAlpha(to[column]))
                to[column] = from[column];
    }
}
