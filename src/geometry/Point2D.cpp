#include <geometry/Point2D.h>

#include <framework/Errors.h>
#include <geometry/LocalNumbers.h>
#include <geometry/Rectangle2D.h>
#include <geometry/TextQuad2D.h>

Point2D Point2D::parse(QStringView text)
{
    if (text.isNull())
        throw MissingArgumentError(QStringLiteral("s"));
    if (const auto point = tryParse(text))
        return *point;
    throw FormatError(QStringLiteral("'%1' is not a valid point string.").arg(text));
}

std::optional<Point2D> Point2D::tryParse(QStringView text)
{
    const auto pieces = text.split(u',', Qt::SkipEmptyParts);
    if (pieces.size() != 2)
        return std::nullopt;
    bool isX = false;
    bool isY = false;
    const Point2D point(pieces[0].trimmed().toDouble(&isX), pieces[1].trimmed().toDouble(&isY));
    const bool isPoint = isX && isY && std::isfinite(point.x) && std::isfinite(point.y);
    return isPoint ? std::optional(point) : std::nullopt;
}

QString Point2D::abbreviation() const
{
    return QString::number(x, 'f', 2) + u',' + QString::number(y, 'f', 2);
}

Point2D Point2D::rotate(Angle angle) const
{
    const Point2D unit = angle.unitPoint();
    return {x * unit.x - y * unit.y, y * unit.x + x * unit.y};
}

Point2D Point2D::convert(LengthUnit fromUnit, LengthUnit toUnit) const
{
    return {Length::convert(x, fromUnit, toUnit), Length::convert(y, fromUnit, toUnit)};
}

Point2D Point2D::fitIn(const Rectangle2D& rectangle) const
{
    Guard::isTrue(rectangle.hasDimensions(), QStringLiteral("Cannot fit in empty rectangle."), "rectangle");
    return clamp(*this, rectangle.bottomLeft(), rectangle.topRight());
}

double Point2D::distanceTo(const Rectangle2D& rectangle) const
{
    return distanceTo(fitIn(rectangle));
}

double Point2D::distanceTo(const TextQuad2D& quad) const
{
    const auto [rectangle, matrix] = quad.normalize();
    return rectangle.hasDimensions() ? transform(matrix).distanceTo(rectangle) : std::numeric_limits<double>::max();
}

std::vector<Point2D> Point2D::reduce(std::span<const Point2D> points, double tolerance)
{
    std::vector<Point2D> kept;
    for (const Point2D& point : points)
        if (kept.empty() || kept.back().distanceTo(point) >= tolerance)
            kept.push_back(point);
    if (!kept.empty() && kept.back() != points.back())
        kept.push_back(points.back());
    return kept;
}

QString Point2D::toString() const
{
    return QStringLiteral("Point2D (%1, %2)").arg(localNumber(x), localNumber(y));
}
