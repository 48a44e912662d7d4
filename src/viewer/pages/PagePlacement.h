#pragma once

#include <document/IPdfPage.h>
#include <geometry/Polygon2D.h>

// Position and rotation of a page on the canvas.
struct PagePlacement {
    Matrix2D screenMatrix; // from page units to the rotated page
    Matrix2D layoutMatrix; // from page units to the canvas
    Rectangle2D screenBounds; // bounds on the canvas, in layout units

    PagePlacement() = default;
    // `corner` is the position of the rotated page's top left corner.
    PagePlacement(const IPdfPage& page, const Point2D& corner, Angle rotation)
    {
        const Rectangle2D crop = page.cropBounds();
        const Matrix2D upright = page.defaultMatrix();
        screenMatrix = upright;
        if (rotation != Angle())
            screenMatrix = upright * Matrix2D::createRotation(rotation, crop.center().transform(upright));
        screenBounds = crop.transform(screenMatrix).bounds();
        layoutMatrix = screenMatrix;
        moveTo(corner);
    }

    void moveTo(const Point2D& corner)
    {
        const Point2D offset = corner - screenBounds.start();
        layoutMatrix = layoutMatrix * Matrix2D::createTranslation(offset);
        screenBounds = screenBounds + offset;
    }
};
