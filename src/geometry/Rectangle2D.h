#pragma once

#include <geometry/Point2D.h>

#include <array>

class Polygon2D;
struct Line2D;

// An axis-aligned rectangle with minX <= maxX and minY <= maxY. y points up, so that the top is the larger y. In
// functions with "Screen" in their name, y points down.
class Rectangle2D {
public:
    // The empty rectangle, which `unite` ignores. A rectangle of size 0 only counts as empty if it is at the origin.
    constexpr Rectangle2D() = default;
    constexpr Rectangle2D(double x1, double y1, double x2, double y2) : _minX(x1), _minY(y1), _maxX(x2), _maxY(y2)
    {
        sort(_minX, _maxX);
        sort(_minY, _maxY);
    }
    constexpr Rectangle2D(const Point2D& point1, const Point2D& point2)
        : Rectangle2D(point1.x, point1.y, point2.x, point2.y)
    {
    }
    constexpr Rectangle2D(const Point2D& center, double width, double height)
        : Rectangle2D(center.x - width / 2, center.y - height / 2, center.x + width / 2, center.y + height / 2)
    {
    }
    explicit Rectangle2D(const Line2D& line);

    static constexpr Rectangle2D from(double x, double y, UDouble width, UDouble height)
    {
        return {x, y, x + width, y + height};
    }
    static constexpr Rectangle2D from(const Point2D& startPoint, UDouble width, UDouble height)
    {
        return from(startPoint.x, startPoint.y, width, height);
    }
    // The bounds of the points; empty without any.
    static Rectangle2D from(std::span<const Point2D> points);
    static constexpr Rectangle2D fromCenter(const Point2D& center, UDouble width, UDouble height)
    {
        return {center, width, height};
    }
    // The rectangle of this size with the given corner at `cornerPoint`.
    static Rectangle2D fromCorner(Corner corner, const Point2D& cornerPoint, UDouble width, UDouble height);
    static constexpr Rectangle2D fromEllipse(const Point2D& center, double radiusX, double radiusY)
    {
        return {center.x - radiusX, center.y - radiusY, center.x + radiusX, center.y + radiusY};
    }
    static constexpr Rectangle2D fromEllipse(const Point2D& center, double uniformRadius)
    {
        return fromEllipse(center, uniformRadius, uniformRadius);
    }
    static constexpr Rectangle2D fromSquare(const Point2D& startPoint, UDouble size)
    {
        return from(startPoint, size, size);
    }
    static Rectangle2D fromUnion(std::span<const Rectangle2D> rectangles);

    constexpr double minX() const { return _minX; }
    constexpr double minY() const { return _minY; }
    constexpr double maxX() const { return _maxX; }
    constexpr double maxY() const { return _maxY; }
    constexpr double width() const { return _maxX - _minX; }
    constexpr double height() const { return _maxY - _minY; }
    constexpr double area() const { return width() * height(); }
    constexpr double shortestSide() const { return std::min(width(), height()); }
    constexpr double longestSide() const { return std::max(width(), height()); }
    constexpr bool isEmpty() const { return _minX == 0 && _minY == 0 && _maxX == 0 && _maxY == 0; }
    constexpr bool hasDimensions() const { return width() > 0 && height() > 0; }

    constexpr Point2D topLeft() const { return {_minX, _maxY}; }
    constexpr Point2D topCenter() const { return {_minX + width() / 2, _maxY}; }
    constexpr Point2D topRight() const { return {_maxX, _maxY}; }
    constexpr Point2D centerLeft() const { return {_minX, _minY + height() / 2}; }
    constexpr Point2D center() const { return {_minX + width() / 2, _minY + height() / 2}; }
    constexpr Point2D centerRight() const { return {_maxX, _minY + height() / 2}; }
    constexpr Point2D bottomLeft() const { return {_minX, _minY}; }
    constexpr Point2D bottomCenter() const { return {_minX + width() / 2, _minY}; }
    constexpr Point2D bottomRight() const { return {_maxX, _minY}; }
    // The corner with the smaller coordinates: the upper left one on the screen, where y points down.
    constexpr Point2D start() const { return {_minX, _minY}; }
    constexpr Point2D relativeCenter() const { return {width() / 2, height() / 2}; }

    Point2D getPoint(RelativePoint location) const;
    Point2D getScreenPoint(RelativePoint location) const;
    // These functions return the same points relative to (minX, minY).
    Point2D getRelativePoint(RelativePoint location) const { return movedToOrigin().getPoint(location); }
    Point2D getScreenRelativePoint(RelativePoint location) const { return movedToOrigin().getScreenPoint(location); }
    Point2D getCorner(Corner corner) const;
    Point2D getRelativeCorner(Corner corner) const { return movedToOrigin().getCorner(corner); }
    // The corners, clockwise or counterclockwise from (minX, minY).
    std::array<Point2D, 4> enumeratePoints(RotationDirection direction) const;

    // The sides run counterclockwise around the rectangle.
    Line2D bottomSide() const;
    Line2D rightSide() const;
    Line2D topSide() const;
    Line2D leftSide() const;

    // The edges are part of the rectangle. The tolerance applies to each comparison.
    bool contains(const Point2D& point, double tolerance = 0) const;
    bool contains(const Rectangle2D& rectangle, double tolerance = 0) const;
    bool contains(const Line2D& line, double tolerance = 0) const;
    bool intersectsWith(const Rectangle2D& rectangle, double tolerance = 0) const;
    bool intersectsWith(const Line2D& line, double tolerance = 0) const;
    // Whether this rectangle overlaps the other one, and covers its full width (or height).
    bool wrapsHorizontally(const Rectangle2D& rectangle, double tolerance = 0) const;
    bool wrapsVertically(const Rectangle2D& rectangle, double tolerance = 0) const;

    // Returns an empty rectangle if the rectangles only touch or are apart.
    Rectangle2D intersect(const Rectangle2D& rectangle) const;
    Rectangle2D unite(const Rectangle2D& rectangle) const;
    Rectangle2D unite(const Point2D& point) const;
    Rectangle2D unite(const TextQuad2D& quad) const;
    friend Rectangle2D operator+(const Rectangle2D& a, const Rectangle2D& b) { return a.unite(b); }
    friend Rectangle2D operator+(const Rectangle2D& a, const TextQuad2D& b) { return a.unite(b); }

    constexpr Rectangle2D translate(const Point2D& offset) const
    {
        return {_minX + offset.x, _minY + offset.y, _maxX + offset.x, _maxY + offset.y};
    }
    friend constexpr Rectangle2D operator+(const Rectangle2D& a, const Point2D& b) { return a.translate(b); }
    friend constexpr Rectangle2D operator-(const Rectangle2D& a, const Point2D& b) { return a.translate(-b); }
    constexpr Rectangle2D moveCenter(const Point2D& center) const { return {center, width(), height()}; }
    Rectangle2D moveCorner(Corner corner, const Point2D& cornerPoint) const
    {
        return fromCorner(corner, cornerPoint, width(), height());
    }

    // Scales about the origin or another point. A negative factor mirrors.
    Rectangle2D scale(double scaleX, double scaleY) const;
    Rectangle2D scale(double uniformScale) const { return scale(uniformScale, uniformScale); }
    Rectangle2D scale(double scaleX, double scaleY, const Point2D& center) const
    {
        return translate(-center).scale(scaleX, scaleY).translate(center);
    }
    Rectangle2D scale(double uniformScale, const Point2D& center) const
    {
        return scale(uniformScale, uniformScale, center);
    }
    Rectangle2D scale(double uniformScale, RelativePoint point) const { return scale(uniformScale, getPoint(point)); }

    // Grows the width and the height by these amounts, half on each side.
    constexpr Rectangle2D inflate(double value) const { return inflate(value, value); }
    constexpr Rectangle2D inflate(double width, double height) const { return pad(width / 2, height / 2); }
    // Moves each edge out by the padding.
    constexpr Rectangle2D pad(double uniformPadding) const { return pad(uniformPadding, uniformPadding); }
    constexpr Rectangle2D pad(double paddingX, double paddingY) const
    {
        return pad(paddingX, paddingY, paddingX, paddingY);
    }
    constexpr Rectangle2D pad(double left, double top, double right, double bottom) const
    {
        return {_minX - left, _minY - bottom, _maxX + right, _maxY + top};
    }

    Rectangle2D convert(LengthUnit fromUnit, LengthUnit toUnit) const;

    constexpr Rectangle2D withMinX(double value) const { return {value, _minY, _maxX, _maxY}; }
    constexpr Rectangle2D withMinY(double value) const { return {_minX, value, _maxX, _maxY}; }
    constexpr Rectangle2D withMaxX(double value) const { return {_minX, _minY, value, _maxY}; }
    constexpr Rectangle2D withMaxY(double value) const { return {_minX, _minY, _maxX, value}; }
    constexpr Rectangle2D withHorizontalExtent(double left, double right) const { return {left, _minY, right, _maxY}; }
    constexpr Rectangle2D withVerticalExtent(double top, double bottom) const { return {_minX, top, _maxX, bottom}; }
    constexpr Rectangle2D withBottomLeft(const Point2D& point) const { return {point, topRight()}; }
    constexpr Rectangle2D withBottomRight(const Point2D& point) const { return {point, topLeft()}; }
    constexpr Rectangle2D withTopLeft(const Point2D& point) const { return {point, bottomRight()}; }
    constexpr Rectangle2D withTopRight(const Point2D& point) const { return {point, bottomLeft()}; }
    // Moves a corner to `point`, and keeps the opposite corner. `point` may also be beyond the opposite corner.
    Rectangle2D withCorner(const Point2D& point, Corner corner) const { return {point, getCorner(opposite(corner))}; }
    constexpr Rectangle2D withWidth(UDouble width) const { return withDimensions(width, height()); }
    constexpr Rectangle2D withHeight(UDouble height) const { return withDimensions(width(), height); }
    constexpr Rectangle2D withDimensions(UDouble width, UDouble height) const
    {
        return from(_minX, _minY, width, height);
    }

    // Scales the rectangle to the largest size that fits into the bounds, and centers it there.
    Rectangle2D fitInside(const Rectangle2D& bounds) const;
    // These functions multiply all coordinates by the scale, so that the position changes as well.
    Rectangle2D fitInside(double width, double height, double* scale = nullptr) const;
    Rectangle2D fitToWidth(double width, double* scale = nullptr) const;
    Rectangle2D fitToHeight(double height, double* scale = nullptr) const;
    // The part of the bounds around the anchor that is left after cutting off all obstacles. Empty if one of them
    // covers the anchor.
    static Rectangle2D fitBetween(
        const Rectangle2D& bounds, std::span<const Rectangle2D> obstacles, const Point2D& anchor);

    // Moves a corner. Without `allowInversion`, the corner stops at the opposite one.
    Rectangle2D resize(const Point2D& cornerOffset, Corner corner, bool preserveRatio, bool allowInversion) const;

    // Divide the rectangle into equal parts, ordered from left to right, and by rows from the bottom up.
    std::vector<Rectangle2D> divideHorizontally(int count) const { return divide(1, count); }
    std::vector<Rectangle2D> divideVertically(int count) const { return divide(count, 1); }
    std::vector<Rectangle2D> divide(int rows, int columns) const;
    std::vector<std::vector<Rectangle2D>> divideGrid(int rows, int columns) const;

    // Moves the rectangle to the given position inside the other one.
    Rectangle2D alignWith(const Rectangle2D& other, RelativePoint relative) const;

    // The matrix that maps this rectangle to the destination, with separate scales for both axes.
    Matrix2D computeTransformation(const Rectangle2D& destination) const;
    // First applies `transform` to this rectangle, and returns the matrix that maps the resulting bounds to the
    // destination. The returned matrix does not include `transform`.
    Matrix2D computeTransformation(const Rectangle2D& destination, const Matrix2D& transform) const;

    Polygon2D toPolygon() const;
    Polygon2D transform(const Matrix2D& matrix) const;
    Polygon2D rotate(Angle angle, const Point2D& center) const;
    TextQuad2D toQuadrilateral() const;

    bool operator==(const Rectangle2D& other) const
    {
        return bottomLeft() == other.bottomLeft() && topRight() == other.topRight();
    }
    bool equals(const Rectangle2D& other, double tolerance) const
    {
        return bottomLeft().equalTo(other.bottomLeft(), tolerance) && topRight().equalTo(other.topRight(), tolerance);
    }
    constexpr bool areDimensionsEqualTo(const Rectangle2D& other) const
    {
        return width() == other.width() && height() == other.height();
    }

    QString toString(int precision = 3) const;

private:
    constexpr Rectangle2D movedToOrigin() const { return {0, 0, width(), height()}; }

    // A NaN makes both edges NaN, so that all comparisons with them are false.
    static constexpr void sort(double& min, double& max)
    {
        if (max < min)
            std::swap(min, max);
        else if (!(min <= max))
            min = max = std::numeric_limits<double>::quiet_NaN();
    }

    double _minX = 0;
    double _minY = 0;
    double _maxX = 0;
    double _maxY = 0;
};
