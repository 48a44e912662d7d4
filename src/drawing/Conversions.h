#pragma once

#include <geometry/IVectorElement2D.h>

#include <QColor>
#include <QPainter>
#include <QPainterPath>
#include <QPen>
#include <QTransform>

// Our geometry as Qt's, and back. The numbers pass unchanged: no other unit, no rounding, no turned y axis.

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

// Painters have no mode for hue, saturation, colour and luminosity; they paint those over the page as usual.
QPainter::CompositionMode toQt(BlendMode2D blendMode);

enum class Figures { All, Filled };

// What is stroked are all figures, what is filled only the filled ones.
QPainterPath toQt(const PathGeometry2D& geometry, const Matrix2D& transform = {}, Figures figures = Figures::All);
// A subpath that ends where it began is a closed figure; all are filled.
PathGeometry2D toPortable(const QPainterPath& path);

// The outlines of the letters in the text's own coordinates, y up, as its transform expects them: the baseline is at 0,
// that of the last line if there are several.
QPainterPath toQt(const Text2D& text);

// No pen at all for an element without a visible stroke.
QPen strokePen(const VectorElementBase2D& element);
// What the stroke covers, before the element's transform: for hit tests on paths without a fill.
QPainterPath strokeOutline(const Path2D& path);

// Fills and strokes the element where its transform puts it. The caller sets the blend mode and opacity.
void draw(QPainter& painter, const IVectorElement2D& element);
