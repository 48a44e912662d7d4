#pragma once

#include <geometry/IVectorElement2D.h>

// What only a drawing library knows: the outlines of strokes, circles and letters. Callable from any thread.
class ICanvasService {
public:
    virtual ~ICanvasService() = default;

    // Without a thickness the bounds of the filled geometry, otherwise those of its stroke.
    virtual Rectangle2D computeBounds(const PathGeometry2D& geometry, UFloat strokeThickness) const = 0;
    // As drawn: stroked with its caps, joins and miter limit, and mapped by its transform. Empty without a geometry.
    virtual Rectangle2D computeBounds(const Path2D& path) const = 0;
    // The layout without a limit of width or height, mapped by the text's transform.
    virtual Rectangle2D computeBounds(const Text2D& text) const = 0;

    // From one line of a text to the next, in font sizes.
    static constexpr double lineHeight = 1.1;

    virtual PathGeometry2D createCircle(const Point2D& center, double radius) const = 0;
    // The outlines of the letters, laid out in a box and cut at its foot. The baseline is at 0.8 of each line.
    virtual PathGeometry2D createText(const QString& text, const QString& fontFamily, double fontSize,
        const Dimensions& dimensions, const Matrix2D& transform) const = 0;
    // Reads path markup: the commands of SVG path data, with an optional fill rule (F0 or F1) before them.
    virtual PathGeometry2D parseGeometry(const QString& data) const = 0;
};
