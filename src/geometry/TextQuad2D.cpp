#include <geometry/TextQuad2D.h>

Angle TextQuad2D::rotation() const
{
    return isLeftToRight() ? (point2 - point1).angle() : -(point1 - point2).angle();
}

UprightQuad TextQuad2D::normalize() const
{
    Matrix2D matrix;
    if (!isLeftToRight())
        matrix = Matrix2D::createFlipX();
    if (rotation() != 0)
        matrix = matrix * Matrix2D::createRotation(-rotation());
    return {transform(matrix).bounds(), matrix};
}

TextQuad2D TextQuad2D::transform(const Matrix2D& matrix) const
{
    return {point1.transform(matrix), point2.transform(matrix), point3.transform(matrix), point4.transform(matrix)};
}

bool TextQuad2D::contains(const Point2D& point, double tolerance) const
{
    const auto [rectangle, matrix] = normalize();
    return rectangle.contains(point.transform(matrix), tolerance);
}

bool TextQuad2D::intersectsWith(const Line2D& line, double tolerance) const
{
    const auto [rectangle, matrix] = normalize();
    return rectangle.intersectsWith(line.transform(matrix), tolerance);
}

TextQuad2D TextQuad2D::unite(const TextQuad2D& other) const
{
    const auto [rectangle, matrix] = normalize();
    return rectangle.unite(other.transform(matrix)).toQuadrilateral().transform(matrix.inverse());
}

bool TextQuad2D::isSameFlow(const TextQuad2D& other, double tolerance) const
{
    return isLeftToRight() == other.isLeftToRight()
        && Angle::fromShortest(rotation(), other.rotation()).equalTo(0, tolerance);
}

bool TextQuad2D::isOpposing(const Line2D& selectionLine, bool asSingular) const
{
    const Quadrant direction = selectionLine.rotate(-(point2 - point1).angle()).direction();
    return asSingular ? isEast(direction) : isSouth(direction);
}

TextQuad2D TextQuad2D::createSpace(const TextQuad2D& quad1, const TextQuad2D& quad2)
{
    // The second quad may be on either side of the first one, because a line can contain scripts with different
    // directions.
    const auto [box1, matrix] = quad1.normalize();
    const Rectangle2D box2 = quad2.transform(matrix).bounds();
    const double left = std::min(box1.maxX(), box2.maxX());
    const double right = std::max(box1.minX(), box2.minX());
    const double bottom = std::min(box1.minY(), box2.minY());
    const double top = std::max(box1.maxY(), box2.maxY());
    return TextQuad2D{{left, bottom}, {right, bottom}, {right, top}, {left, top}}.transform(matrix.inverse());
}
