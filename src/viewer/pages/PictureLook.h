#pragma once

#include <QImage>
#include <QTransform>

// How the pictures of a page get to the screen.
struct PictureLook {
    // The way that the page lies there: by quarters, and mirrored. None when it lies across the pixels.
    QTransform turn;
    bool isInverted = false; // light on dark

    // Pictures lie on the screen as they are, row by row. Turning them while they are shown takes longer, and the
    // software renderer would lose a row now and then. The answer may share the memory of the image.
    QImage applyTo(const QImage& image) const;
    // Where a part of an image of that size is after `applyTo`.
    QRect place(const QRect& part, const QSize& size) const;

    bool operator==(const PictureLook&) const = default;
};

// A picture with the look that it has on the screen. No other copy is kept: where something is to be painted over it,
// the original is made of it.
struct ReadyPicture {
    QImage image;
    PictureLook look;

    QImage original() const { return PictureLook{look.turn.inverted(), look.isInverted}.applyTo(image); }
};
