#include <drawing/Conversions.h>

#include <drawing/TextLayout.h>
#include <geometry/Arc2D.h>

namespace {

void addSegment(QPainterPath& path, const LineSegment2D& line)
{
    // QPainterPath drops zero-length lines, but with round caps such a line has to appear as a dot.
    const bool isDot = path.elementAt(path.elementCount() - 1).isMoveTo() && path.currentPosition() == toQt(line.point);
    path.lineTo(toQt(line.point) + QPointF(isDot ? 1e-6 : 0, 0));
}

void addSegment(QPainterPath& path, const BezierSegment2D& curve)
{
    path.cubicTo(toQt(curve.controlPoint1), toQt(curve.controlPoint2), toQt(curve.point));
}

void addSegment(QPainterPath& path, const QuadraticBezierSegment2D& curve)
{
    path.quadTo(toQt(curve.controlPoint), toQt(curve.point));
}

void addSegment(QPainterPath& path, const ArcSegment2D& arc)
{
    for (const Curve2D& curve : arc.toArc(toPortable(path.currentPosition())).toCurves())
        path.cubicTo(toQt(curve.control1), toQt(curve.control2), toQt(curve.end));
}

Qt::PenCapStyle toQt(CapStyle cap)
{
    switch (cap) {
    case CapStyle::Flat:
        return Qt::FlatCap;
    case CapStyle::Square:
        return Qt::SquareCap;
    case CapStyle::Round:
    case CapStyle::Triangle: // not supported by QPen
        return Qt::RoundCap;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("capStyle"), QStringLiteral("Unknown cap style."));
}

Qt::PenJoinStyle toQt(LineJoin join)
{
    switch (join) {
    case LineJoin::Miter:
        return Qt::SvgMiterJoin; // becomes a bevel beyond the miter limit, as in PDF
    case LineJoin::Bevel:
        return Qt::BevelJoin;
    case LineJoin::Round:
        return Qt::RoundJoin;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("lineJoin"), QStringLiteral("Unknown line join."));
}

QPen penOf(const VectorElementBase2D& element)
{
    QPen pen(
        toQt(element.stroke), element.strokeThickness, Qt::SolidLine, toQt(element.startCap), toQt(element.lineJoin));
    pen.setMiterLimit(element.miterLimit());
    return pen;
}

void drawElement(QPainter& painter, const Path2D& path)
{
    if (!path.fill.isTransparent())
        painter.fillPath(toQt(path.data, path.transform, Figures::Filled), toQt(path.fill));
    if (const QPen pen = strokePen(path); pen.style() != Qt::NoPen)
        painter.strokePath(toQt(path.data, path.transform), pen);
}

void drawElement(QPainter& painter, const Text2D& text)
{
    const QPen pen = strokePen(text);
    if (text.fill.isTransparent() && pen.style() == Qt::NoPen)
        return;
    const QPainterPath outline = toQt(text);
    const QTransform before = painter.transform();
    painter.setTransform(toQt(text.transform), true);
    if (!text.fill.isTransparent())
        painter.fillPath(outline, toQt(text.fill));
    if (pen.style() != Qt::NoPen)
        painter.strokePath(outline, pen);
    painter.setTransform(before);
}

} // namespace

QPainter::CompositionMode toQt(BlendMode2D blendMode)
{
    switch (blendMode) {
    case BlendMode2D::Multiply:
        return QPainter::CompositionMode_Multiply;
    case BlendMode2D::Screen:
        return QPainter::CompositionMode_Screen;
    case BlendMode2D::Difference:
        return QPainter::CompositionMode_Difference;
    case BlendMode2D::Darken:
        return QPainter::CompositionMode_Darken;
    case BlendMode2D::Lighten:
        return QPainter::CompositionMode_Lighten;
    case BlendMode2D::ColorDodge:
        return QPainter::CompositionMode_ColorDodge;
    case BlendMode2D::ColorBurn:
        return QPainter::CompositionMode_ColorBurn;
    case BlendMode2D::Exclusion:
        return QPainter::CompositionMode_Exclusion;
    case BlendMode2D::HardLight:
        return QPainter::CompositionMode_HardLight;
    case BlendMode2D::Overlay:
        return QPainter::CompositionMode_Overlay;
    case BlendMode2D::SoftLight:
        return QPainter::CompositionMode_SoftLight;
    case BlendMode2D::Normal:
    case BlendMode2D::Luminosity:
    case BlendMode2D::Hue:
    case BlendMode2D::Saturation:
    case BlendMode2D::Color:
        return QPainter::CompositionMode_SourceOver;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("blendMode"), QStringLiteral("Unknown blend mode."));
}

QPainterPath toQt(const PathGeometry2D& geometry, const Matrix2D& transform, Figures figures)
{
    QPainterPath path;
    path.setFillRule(geometry.fillRule == FillRule2D::EvenOdd ? Qt::OddEvenFill : Qt::WindingFill);
    for (const PathFigure2D& figure : geometry.figures) {
        if (figures == Figures::Filled && !figure.isFilled)
            continue;
        path.moveTo(toQt(figure.startPoint));
        for (const PathSegment2D& segment : figure.segments)
            std::visit([&](const auto& kind) { addSegment(path, kind); }, segment);
        if (figure.isClosed)
            path.closeSubpath();
    }
    return transform.isIdentity() ? path : toQt(transform).map(path);
}

PathGeometry2D toPortable(const QPainterPath& path)
{
    PathGeometry2D geometry;
    geometry.fillRule = path.fillRule() == Qt::OddEvenFill ? FillRule2D::EvenOdd : FillRule2D::Nonzero;
    const auto point = [&](int index) { return toPortable(QPointF(path.elementAt(index))); };
    for (int i = 0; i < path.elementCount(); ++i) {
        switch (path.elementAt(i).type) {
        case QPainterPath::MoveToElement:
            geometry.figures.emplace_back(point(i)).isFilled = true;
            break;
        case QPainterPath::LineToElement:
            geometry.figures.back().appendLine(point(i));
            break;
        case QPainterPath::CurveToElement:
            geometry.figures.back().appendBezier(point(i + 2), point(i), point(i + 1));
            i += 2;
            break;
        case QPainterPath::CurveToDataElement:
            break;
        }
    }

    std::erase_if(geometry.figures, [](const PathFigure2D& figure) { return figure.segments.empty(); });
    for (PathFigure2D& figure : geometry.figures) {
        figure.isClosed = figure.endPoint() == figure.startPoint;
        if (figure.isClosed && figure.segments.back().type() == PathSegmentType::Line)
            figure.segments.pop_back(); // implied by `isClosed`
    }
    return geometry;
}

QPainterPath toQt(const Text2D& text)
{
    const TextLayout layout(text);
    // Flips the y axis. The lower edge of the text is at 0.
    return QTransform(1, 0, 0, -1, 0, layout.height()).map(layout.outline());
}

QPen strokePen(const VectorElementBase2D& element)
{
    return element.strokeThickness > 0 && !element.stroke.isTransparent() ? penOf(element) : QPen(Qt::NoPen);
}

QPainterPath strokeOutline(const Path2D& path)
{
    if (path.strokeThickness <= 0)
        return {};
    return QPainterPathStroker(penOf(path)).createStroke(toQt(path.data));
}

void draw(QPainter& painter, const IVectorElement2D& element)
{
    std::visit([&](const auto& kind) { drawElement(painter, kind); }, element);
}
