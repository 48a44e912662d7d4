#include <geometry/LineArrow.h>

#include <geometry/Circle2D.h>

#include <numbers>

namespace {

constexpr Angle headAngle = std::numbers::pi / 6;
constexpr Angle reversedHeadAngle = std::numbers::pi - headAngle.radians;
constexpr Angle slashAngle = 2 * std::numbers::pi / 7;

double majorLength(const Line2D& line, UFloat thickness)
{
    return std::min(8.0 * thickness, 0.4 * line.length());
}

double minorLength(const Line2D& line, UFloat thickness)
{
    return majorLength(line, thickness) / 2 + 2 * thickness;
}

// Shortens the line by the stroke thickness, because the mitered tip of an arrow head would extend that far beyond the
// end of the line.
Line2D withoutTip(const Line2D& line, UFloat thickness)
{
    return line.cutEnd(std::min<float>(thickness, line.length()));
}

bool cutsTip(LineEndStyle style)
{
    return style == LineEndStyle::ArrowOpen || style == LineEndStyle::ArrowClosed;
}

PathFigure2D createSquare(const Point2D& center, double side, Angle rotation)
{
    return PathFigure2D::createPolygon(Rectangle2D::fromCenter(center, side, side).rotate(rotation, center), true);
}

PathFigure2D createCrossLine(const Line2D& line, double length, Angle angle)
{
    return PathFigure2D::createLine(Line2D::fromCenter(line.point2, length, line.angle() + angle));
}

PathFigure2D closed(PathFigure2D figure)
{
    figure.isClosed = true;
    figure.isFilled = true;
    return figure;
}

PathFigure2D createArrow(const Line2D& line, UFloat thickness)
{
    const Line2D shortened = withoutTip(line, thickness);
    return LineArrow::createOpenArrow(shortened, majorLength(shortened, thickness), headAngle);
}

PathFigure2D createReversedArrow(const Line2D& line, UFloat thickness)
{
    return LineArrow::createOpenArrow(line, majorLength(line, thickness), reversedHeadAngle);
}

// The shape at the line's second point.
std::optional<PathFigure2D> createEnd(const Line2D& line, UFloat thickness, LineEndStyle style, const char* name)
{
    const double major = majorLength(line, thickness);
    const double minor = minorLength(line, thickness);
    switch (style) {
    case LineEndStyle::None:
        return std::nullopt;
    case LineEndStyle::Square:
        return createSquare(line.point2, major, line.angle());
    case LineEndStyle::Circle:
        return PathFigure2D::createEllipse(Circle2D(line.point2, minor / 2), true);
    case LineEndStyle::Diamond:
        return createSquare(line.point2, minor, line.angle() - std::numbers::pi / 4);
    case LineEndStyle::ArrowOpen:
        return createArrow(line, thickness);
    case LineEndStyle::ArrowOpenReversed:
        return createReversedArrow(line, thickness);
    case LineEndStyle::ArrowClosed:
        return closed(createArrow(line, thickness));
    case LineEndStyle::ArrowClosedReversed:
        return closed(createReversedArrow(line, thickness));
    case LineEndStyle::Butt:
        return createCrossLine(line, minor, std::numbers::pi / 2);
    case LineEndStyle::Slash:
        return createCrossLine(line, minor, slashAngle);
    }
    throw ArgumentOutOfRangeError(
        QString::fromUtf8(name), QStringLiteral("There is no such line end."), QString::number(int(style)));
}

} // namespace

std::vector<IVectorElement2D> LineArrow::draw() const
{
    if (labelText.isEmpty())
        return {createPath()};
    return {createPath(), createLabel()};
}

Path2D LineArrow::create(const Line2D& line, LineEndStyle startStyle, LineEndStyle endStyle, UFloat thickness,
    ColorComponents stroke, ColorComponents fill)
{
    LineArrow arrow;
    arrow.line = line;
    arrow.startStyle = startStyle;
    arrow.endStyle = endStyle;
    arrow.thickness = thickness;
    arrow.strokeColor = stroke;
    arrow.fillColor = fill;
    return arrow.createPath();
}

PathFigure2D LineArrow::createOpenArrow(const Line2D& line, double arrowLength, Angle angle)
{
    if (!(line.length() > 0))
        return PathFigure2D(line.point1);

    const Proportion headStart = 1 - arrowLength / line.length();
    const Point2D base = line.point1.interpolate(line.point2, headStart);
    const Point2D tip = line.point2;
    PathFigure2D figure(base.rotate(angle, tip));
    figure.appendLine(tip);
    figure.appendLine(base.rotate(-angle, tip));
    return figure;
}

Path2D LineArrow::createPath() const
{
    Path2D path;
    path.strokeThickness = thickness;
    path.stroke = strokeColor;
    path.fill = fillColor;

    auto& figures = path.data.figures;
    if (const auto start = createEnd(line.reverse(), thickness, startStyle, "startStyle"))
        figures.push_back(*start);
    if (const auto end = createEnd(line, thickness, endStyle, "endStyle"))
        figures.push_back(*end);

    Line2D mainLine = line;
    if (cutsTip(startStyle))
        mainLine = withoutTip(mainLine.reverse(), thickness).reverse();
    if (cutsTip(endStyle))
        mainLine = withoutTip(mainLine, thickness);
    figures.push_back(PathFigure2D::createLine(mainLine));

    if (includeMeasurementButts)
        for (const Line2D& towardsEnd : {line.reverse(), line})
            figures.push_back(
                createCrossLine(towardsEnd, thickness + majorLength(line, thickness), std::numbers::pi / 2));
    return path;
}

Text2D LineArrow::createLabel() const
{
    Text2D label;
    label.setText(labelText);
    label.fontSize = labelSize;
    label.lineHeight = labelSize;
    label.fill = labelColor;
    label.fontFamily = labelFontFamily;

    const Point2D displayedVector = line.asVector().transform(Matrix2D::createRotation(targetRotation));
    const Line2D readingLine = displayedVector.x < 0 ? line.reverse() : line;

    // Positions the label as if the line were horizontal, then rotates it to the angle of the line.
    const Rectangle2D box = label.computeBounds();
    const Point2D corner = readingLine.point1.translate((readingLine.length() - box.width()) / 2, 4 * thickness);
    label.transform =
        Matrix2D::createTranslation(corner) * Matrix2D::createRotation(readingLine.angle(), readingLine.point1);
    return label;
}
