#include <geometry/Rectangle2D.h>

#include <framework/Numbers.h>
#include <geometry/LocalNumbers.h>
#include <geometry/Polygon2D.h>
#include <geometry/TextQuad2D.h>

namespace {

bool overlaps(double min1, double max1, double min2, double max2, double tolerance)
{
    return lessThanOrEqualTo(min1, max2, tolerance) && lessThanOrEqualTo(min2, max1, tolerance);
}

bool covers(double outerMin, double outerMax, double min, double max, double tolerance)
{
    return lessThanOrEqualTo(outerMin, min, tolerance) && lessThanOrEqualTo(max, outerMax, tolerance);
}

// The part of the rectangle around the anchor that is left after cutting off the obstacle and everything beyond it.
Rectangle2D cutAway(const Rectangle2D& rectangle, const Rectangle2D& obstacle, const Point2D& anchor)
{
    Guard::isTrue(
        rectangle.contains(anchor), QStringLiteral("The anchor must be within this rectangle's bounds."), "anchor");
    const Rectangle2D overlap = rectangle.intersect(obstacle);
    if (overlap.isEmpty())
        return rectangle;

    const bool isRight = overlap.minX() > anchor.x;
    const bool isLeft = overlap.maxX() < anchor.x;
    const bool isAbove = overlap.minY() > anchor.y;
    const bool isBelow = overlap.maxY() < anchor.y;
    if (!isRight && !isLeft && !isAbove && !isBelow)
        return {};
    return {isLeft ? overlap.maxX() : rectangle.minX(), isBelow ? overlap.maxY() : rectangle.minY(),
        isRight ? overlap.minX() : rectangle.maxX(), isAbove ? overlap.minY() : rectangle.maxY()};
}

} // namespace

Rectangle2D::Rectangle2D(const Line2D& line) : Rectangle2D(line.point1, line.point2) { }

Rectangle2D Rectangle2D::from(std::span<const Point2D> points)
{
    if (points.empty())
        return {};
    Point2D min = points.front();
    Point2D max = min;
    for (const Point2D& point : points) {
        min = Point2D::min(min, point);
        max = Point2D::max(max, point);
    }
    return {min, max};
}

Rectangle2D Rectangle2D::fromCorner(Corner corner, const Point2D& cornerPoint, UDouble width, UDouble height)
{
    return from(cornerPoint - toPoint(corner) * Dimensions(width, height), width, height);
}

Rectangle2D Rectangle2D::fromUnion(std::span<const Rectangle2D> rectangles)
{
    Rectangle2D bounds;
    for (const Rectangle2D& rectangle : rectangles)
        bounds = bounds.unite(rectangle);
    return bounds;
}

Point2D Rectangle2D::getPoint(RelativePoint location) const
{
    const std::array points = {topLeft(), topCenter(), topRight(), centerLeft(), center(), centerRight(), bottomLeft(),
        bottomCenter(), bottomRight()}; // in the order of RelativePoint
    const int index = static_cast<int>(location);
    Guard::isBetween(index, 0, 8, "location");
    return points[index];
}

Point2D Rectangle2D::getScreenPoint(RelativePoint location) const
{
    const Point2D point = getPoint(location);
    if (point.y == _maxY)
        return point.withY(_minY);
    return point.y == _minY ? point.withY(_maxY) : point;
}

Point2D Rectangle2D::getCorner(Corner corner) const
{
    const Point2D fraction = toPoint(corner);
    return {fraction.x == 0 ? _minX : _maxX, fraction.y == 0 ? _minY : _maxY};
}

std::array<Point2D, 4> Rectangle2D::enumeratePoints(RotationDirection direction) const
{
    if (direction == RotationDirection::Clockwise)
        return {bottomLeft(), topLeft(), topRight(), bottomRight()};
    return {bottomLeft(), bottomRight(), topRight(), topLeft()};
}

Line2D Rectangle2D::bottomSide() const
{
    return {bottomLeft(), bottomRight()};
}

Line2D Rectangle2D::rightSide() const
{
    return {bottomRight(), topRight()};
}

Line2D Rectangle2D::topSide() const
{
    return {topRight(), topLeft()};
}

Line2D Rectangle2D::leftSide() const
{
    return {topLeft(), bottomLeft()};
}

bool Rectangle2D::contains(const Point2D& point, double tolerance) const
{
    return isBetween(point.x, _minX, _maxX, tolerance) && isBetween(point.y, _minY, _maxY, tolerance);
}

bool Rectangle2D::contains(const Rectangle2D& rectangle, double tolerance) const
{
    return contains(rectangle.bottomLeft(), tolerance) && contains(rectangle.topRight(), tolerance);
}

bool Rectangle2D::contains(const Line2D& line, double tolerance) const
{
    return contains(line.point1, tolerance) && contains(line.point2, tolerance);
}

bool Rectangle2D::intersectsWith(const Rectangle2D& rectangle, double tolerance) const
{
    return overlaps(_minX, _maxX, rectangle._minX, rectangle._maxX, tolerance)
        && overlaps(_minY, _maxY, rectangle._minY, rectangle._maxY, tolerance);
}

bool Rectangle2D::intersectsWith(const Line2D& line, double tolerance) const
{
    return contains(line.point1, tolerance) || contains(line.point2, tolerance) || line.intersectsWith(leftSide())
        || line.intersectsWith(bottomSide()) || line.intersectsWith(rightSide()) || line.intersectsWith(topSide());
}

bool Rectangle2D::wrapsHorizontally(const Rectangle2D& rectangle, double tolerance) const
{
    return covers(_minX, _maxX, rectangle._minX, rectangle._maxX, tolerance)
        && overlaps(_minY, _maxY, rectangle._minY, rectangle._maxY, tolerance);
}

bool Rectangle2D::wrapsVertically(const Rectangle2D& rectangle, double tolerance) const
{
    return covers(_minY, _maxY, rectangle._minY, rectangle._maxY, tolerance)
        && overlaps(_minX, _maxX, rectangle._minX, rectangle._maxX, tolerance);
}

Rectangle2D Rectangle2D::intersect(const Rectangle2D& rectangle) const
{
    const Point2D min = Point2D::max(bottomLeft(), rectangle.bottomLeft());
    const Point2D max = Point2D::min(topRight(), rectangle.topRight());
    return min.x < max.x && min.y < max.y ? Rectangle2D(min, max) : Rectangle2D();
}

Rectangle2D Rectangle2D::unite(const Rectangle2D& rectangle) const
{
    if (isEmpty())
        return rectangle;
    if (rectangle.isEmpty())
        return *this;
    return {Point2D::min(bottomLeft(), rectangle.bottomLeft()), Point2D::max(topRight(), rectangle.topRight())};
}

Rectangle2D Rectangle2D::unite(const Point2D& point) const
{
    if (isEmpty())
        return {point, point};
    return {Point2D::min(bottomLeft(), point), Point2D::max(topRight(), point)};
}

Rectangle2D Rectangle2D::unite(const TextQuad2D& quad) const
{
    return unite(quad.bounds());
}

Rectangle2D Rectangle2D::scale(double scaleX, double scaleY) const
{
    Guard::isTrue(!std::isnan(scaleX) && !std::isnan(scaleY), QStringLiteral("A scale must be a number."), "value");
    return {_minX * scaleX, _minY * scaleY, _maxX * scaleX, _maxY * scaleY};
}

Rectangle2D Rectangle2D::convert(LengthUnit fromUnit, LengthUnit toUnit) const
{
    return {bottomLeft().convert(fromUnit, toUnit), topRight().convert(fromUnit, toUnit)};
}

Rectangle2D Rectangle2D::fitInside(const Rectangle2D& bounds) const
{
    const double scale = std::min(bounds.width() / width(), bounds.height() / height());
    return {bounds.center(), width() * scale, height() * scale};
}

Rectangle2D Rectangle2D::fitInside(double width, double height, double* scale) const
{
    if (width / this->width() <= height / this->height())
        return fitToWidth(width, scale);
    return fitToHeight(height, scale);
}

Rectangle2D Rectangle2D::fitToWidth(double width, double* scale) const
{
    const double factor = width / this->width();
    if (scale)
        *scale = factor;
    return this->scale(factor);
}

Rectangle2D Rectangle2D::fitToHeight(double height, double* scale) const
{
    const double factor = height / this->height();
    if (scale)
        *scale = factor;
    return this->scale(factor);
}

Rectangle2D Rectangle2D::fitBetween(
    const Rectangle2D& bounds, std::span<const Rectangle2D> obstacles, const Point2D& anchor)
{
    Rectangle2D remaining = bounds;
    for (const Rectangle2D& obstacle : obstacles) {
        remaining = cutAway(remaining, obstacle, anchor);
        if (remaining.isEmpty())
            break;
    }
    return remaining;
}

Rectangle2D Rectangle2D::resize(
    const Point2D& cornerOffset, Corner corner, bool preserveRatio, bool allowInversion) const
{
    const Point2D anchor = getCorner(opposite(corner));
    Rectangle2D resized = withCorner(getCorner(corner) + cornerOffset, corner);
    if (!allowInversion && resized.getCorner(opposite(corner)) != anchor)
        resized = resized.withCorner(anchor, opposite(corner));
    if (!preserveRatio || !hasDimensions())
        return resized;
    return scale(std::min(resized.width() / width(), resized.height() / height()), anchor);
}

std::vector<Rectangle2D> Rectangle2D::divide(int rows, int columns) const
{
    std::vector<Rectangle2D> cells;
    for (const auto& row : divideGrid(rows, columns))
        cells.insert(cells.end(), row.begin(), row.end());
    return cells;
}

std::vector<std::vector<Rectangle2D>> Rectangle2D::divideGrid(int rows, int columns) const
{
    const double cellWidth = width() / columns;
    const double cellHeight = height() / rows;
    std::vector<std::vector<Rectangle2D>> grid;
    for (int row = 0; row < rows; ++row) {
        auto& cells = grid.emplace_back();
        for (int column = 0; column < columns; ++column)
            cells.push_back(from(_minX + column * cellWidth, _minY + row * cellHeight, cellWidth, cellHeight));
    }
    return grid;
}

Rectangle2D Rectangle2D::alignWith(const Rectangle2D& other, RelativePoint relative) const
{
    return from(other.getPoint(relative) - getRelativePoint(relative), width(), height());
}

Matrix2D Rectangle2D::computeTransformation(const Rectangle2D& destination) const
{
    // A side without a length cannot be scaled, and is only moved.
    const double scaleX = width() > 0 ? destination.width() / width() : 1;
    const double scaleY = height() > 0 ? destination.height() / height() : 1;
    return Matrix2D::createTranslation(destination.bottomLeft() - bottomLeft())
        * Matrix2D::createScale(scaleX, scaleY, destination.bottomLeft());
}

Matrix2D Rectangle2D::computeTransformation(const Rectangle2D& destination, const Matrix2D& transform) const
{
    return this->transform(transform).bounds().computeTransformation(destination);
}

Polygon2D Rectangle2D::toPolygon() const
{
    return Polygon2D(*this);
}

Polygon2D Rectangle2D::transform(const Matrix2D& matrix) const
{
    return toPolygon().transform(matrix);
}

Polygon2D Rectangle2D::rotate(Angle angle, const Point2D& center) const
{
    return toPolygon().rotate(angle, center);
}

TextQuad2D Rectangle2D::toQuadrilateral() const
{
    return {bottomLeft(), bottomRight(), topRight(), topLeft()};
}

QString Rectangle2D::toString(int precision) const
{
    const auto number = [&](double value) { return localNumber(value, precision); };
    return QStringLiteral("L=%1  T=%2  R=%3  B=%4  S=%5 x %6")
        .arg(number(_minX), number(_minY), number(_maxX), number(_maxY), number(width()), number(height()));
}
