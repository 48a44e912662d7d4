#pragma once

#include <framework/Numbers.h>
#include <geometry/Rectangle2D.h>

#include <QRect>

// The pixels of the screen as they lie on a page. What is drawn in them is as sharp as the screen can show it. Pixels
// are counted from the origin, rows from there upwards, as the page's own y axis goes.
struct PixelGrid {
    static constexpr double farthest = 1e9; // pixels from the origin: there are pages without measure

    Point2D origin; // page units
    double scale = 1; // pixels in a page unit

    // Whether what is drawn at that scale fits these pixels: it differs by a hundredth of a pixel from one end of the
    // screen to the other.
    bool hasScale(double other) const { return equalTo(scale, other, 1e-5, true); }

    // All pixels that the region touches.
    QRect pixels(const Rectangle2D& region) const;
    Rectangle2D region(const QRect& pixels) const;

    bool operator==(const PixelGrid&) const = default;
};
