#include <drawing/CanvasService.h>

#include <drawing/Conversions.h>
#include <drawing/PathMarkup.h>
#include <drawing/TextLayout.h>
#include <geometry/Circle2D.h>

Rectangle2D CanvasService::computeBounds(const PathGeometry2D& geometry, UFloat strokeThickness) const
{
    Path2D path(geometry);
    path.strokeThickness = strokeThickness;
    return computeBounds(path);
}

Rectangle2D CanvasService::computeBounds(const Path2D& path) const
{
    const QPainterPath outline = path.strokeThickness > 0 ? strokeOutline(path) : toQt(path.data);
    return toPortable(toQt(path.transform).map(outline).boundingRect());
}

Rectangle2D CanvasService::computeBounds(const Text2D& text) const
{
    const TextLayout layout(text);
    return Rectangle2D(0, 0, layout.width(), layout.height()).transform(text.transform).bounds();
}

PathGeometry2D CanvasService::createCircle(const Point2D& center, double radius) const
{
    return PathGeometry2D(PathFigure2D::createEllipse(Circle2D(center, radius), true));
}

PathGeometry2D CanvasService::createText(const QString& text, const QString& fontFamily, double fontSize,
    const Dimensions& dimensions, const Matrix2D& transform) const
{
    const double line = lineHeight * fontSize;
    const TextLayout layout(text, {fontFamily, fontSize, line, 0.8 * line}, dimensions);
    return toPortable(toQt(transform).map(layout.outline()));
}

PathGeometry2D CanvasService::parseGeometry(const QString& data) const
{
    return parsePathMarkup(data);
}
