#pragma once

#include <geometry/IVectorElement2D.h>

#include <QColor>
#include <QPainter>
#include <QPainterPath>
#include <QPen>
#include <QTransform>

// Conversions between the types of the `geometry` module and those of Qt. Values are not scaled, rounded or flipped.

inline QPointF toQt(const Point2D& point)
{
    return {point.x, point.y};
}
inline Point2D toPortable(const QPointF& point)
{
    return {point.x(), point.y()};
}

inline QRectF toQt(const Rectangle2D& rectangle)
{
    return {rectangle.minX(), rectangle.minY(), rectangle.width(), rectangle.height()};
}
inline Rectangle2D toPortable(const QRectF& rectangle)
{
    return {
        rectangle.left(), rectangle.top(), rectangle.left() + rectangle.width(), rectangle.top() + rectangle.height()};
}

inline QTransform toQt(const Matrix2D& matrix)
{
    return {matrix.m11, matrix.m12, matrix.m21, matrix.m22, matrix.m31, matrix.m32};
}
inline Matrix2D toPortable(const QTransform& transform)
{
    return {transform.m11(), transform.m12(), transform.m21(), transform.m22(), transform.dx(), transform.dy()};
}

inline QColor toQt(ColorComponents color)
{
    return QColor::fromRgba(color.value);
}
inline ColorComponents toPortable(const QColor& color)
{
    return color.rgba();
}

// Hue, Saturation, Color and Luminosity become source-over, because QPainter does not support them.
QPainter::CompositionMode toQt(BlendMode2D blendMode);

enum class Figures { All, Filled };

// Pass `Figures::Filled` to fill the path, and `Figures::All` to stroke it. Figures without `isFilled` are only
// stroked.
QPainterPath toQt(const PathGeometry2D& geometry, const Matrix2D& transform = {}, Figures figures = Figures::All);
// Subpaths that end at their start point become closed figures. All figures are marked as filled.
PathGeometry2D toPortable(const QPainterPath& path);

// Glyph outlines in the coordinates that the text's transform expects: y points up, and the baseline of the last line
// is at 0.
QPainterPath toQt(const Text2D& text);

// Returns Qt::NoPen for an element without a visible stroke.
QPen strokePen(const VectorElementBase2D& element);
// Returns the area that the stroke covers, without the element's transform.
QPainterPath strokeOutline(const Path2D& path);

// Fills and strokes the element with its transform. The caller sets blend mode and opacity.
void draw(QPainter& painter, const IVectorElement2D& element);
