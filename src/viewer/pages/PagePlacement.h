#pragma once

#include <document/IPdfPage.h>
#include <geometry/Polygon2D.h>

// Where a page lies on the canvas.
struct PagePlacement {
    Matrix2D screenMatrix; // from page units to the turned page
    Matrix2D layoutMatrix; // and to its place
    Rectangle2D screenBounds; // its place, in layout units

    PagePlacement() = default;
    // Puts the upper left corner of the turned page there.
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
