#pragma once

#include <framework/Numbers.h>
#include <geometry/Rectangle2D.h>

#include <QRect>

// Maps the device pixels to a page, so that images are as sharp as the screen allows. Pixels are counted from the
// origin. Rows are counted upwards, like the page's y axis.
struct PixelGrid {
    // Maximum pixel coordinate. Avoids an integer overflow for extremely large pages.
    static constexpr double farthest = 1e9;

    Point2D origin; // page units
    double scale = 1; // pixels per page unit

    // Whether images of another scale fit this grid, with an error of at most about a hundredth of a pixel per screen
    // width.
    bool hasScale(double other) const { return equalTo(scale, other, 1e-5, true); }

    // All pixels that the region touches.
    QRect pixels(const Rectangle2D& region) const;
    Rectangle2D region(const QRect& pixels) const;

    bool operator==(const PixelGrid&) const = default;
};
