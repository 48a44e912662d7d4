#pragma once

#include <geometry/IVectorElement2D.h>

// Operations that require a graphics library, such as calculating the outlines of strokes and text. Thread-safe.
class ICanvasService {
public:
    virtual ~ICanvasService() = default;

    // The bounds of the geometry, or of its stroke if there is a thickness.
    virtual Rectangle2D computeBounds(const PathGeometry2D& geometry, UFloat strokeThickness) const = 0;
    // The bounds of the path as drawn, including its stroke and transform. Empty without a geometry.
    virtual Rectangle2D computeBounds(const Path2D& path) const = 0;
    // The bounds of the text without line wrapping, including its transform.
    virtual Rectangle2D computeBounds(const Text2D& text) const = 0;

    // Line spacing, relative to the font size.
    static constexpr double lineHeight = 1.1;

    virtual PathGeometry2D createCircle(const Point2D& center, double radius) const = 0;
    // Glyph outlines of the text in a box. Wraps lines at the width of the box, and omits those below its lower edge.
    // The baseline is at 80 % of the height of each line.
    virtual PathGeometry2D createText(const QString& text, const QString& fontFamily, double fontSize,
        const Dimensions& dimensions, const Matrix2D& transform) const = 0;
    // Parses SVG path data, optionally with a fill rule (F0 or F1) before it.
    virtual PathGeometry2D parseGeometry(const QString& data) const = 0;
};
