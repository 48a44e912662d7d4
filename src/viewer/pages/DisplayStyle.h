#pragma once

#include <QImage>
#include <QTransform>

// Orientation and colors in which images of a page are shown on the screen.
struct DisplayStyle {
    // Rotation by multiples of 90°, and mirroring. The identity if the page is rotated by another angle.
    QTransform orientation;
    bool isInverted = false; // colors are inverted, for night mode

    // Returns the image as it is shown on the screen. The scene graph does not transform the images, because that takes
    // longer, and Qt's software renderer sometimes loses a row of pixels. The result may share the memory of the image.
    QImage applyTo(const QImage& image) const;
    // Returns the position of a part after `applyTo`. `size` is that of the whole image.
    QRect place(const QRect& part, const QSize& size) const;

    bool operator==(const DisplayStyle&) const = default;
};

// An image to which a display style was applied. To save memory, the original is not kept, but restored when something
// is painted over it.
struct PreparedImage {
    QImage image;
    DisplayStyle style;

    QImage original() const { return DisplayStyle{style.orientation.inverted(), style.isInverted}.applyTo(image); }
};
