#include <geometry/Polygon2D.h>

#include <geometry/Matrix2D.h>

#include <algorithm>

Polygon2D::Polygon2D(const Rectangle2D& rectangle)
    : _points{rectangle.bottomLeft(), rectangle.bottomRight(), rectangle.topRight(), rectangle.topLeft()}
{
}

Polygon2D Polygon2D::createFromLineStroke(const Point2D& point1, const Point2D& point2, UFloat thickness)
{
    const Point2D side = Angle::fromLine(point1, point2).unitPoint().normal2() * (thickness / 2);
    return Polygon2D({point1 - side, point2 - side, point2 + side, point1 + side});
}

Polygon2D Polygon2D::createConvexHull(std::vector<Point2D> points)
{
    std::erase_if(points, [](const Point2D& point) { return std::isnan(point.x) || std::isnan(point.y); });
    std::ranges::sort(points, {}, [](const Point2D& point) { return std::pair(point.x, point.y); });
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.size() < 3)
        return Polygon2D(std::move(points));

    std::vector<Point2D> hull;
    const auto appendChain = [&](auto point, auto end) {
        const size_t start = hull.size();
        for (; point != end; ++point) {
            while (hull.size() >= start + 2 && (hull.back() - hull[hull.size() - 2]).cross(*point - hull.back()) >= 0)
                hull.pop_back();
            hull.push_back(*point);
        }
        hull.pop_back(); // the last point, because the other chain begins with it
    };
    appendChain(points.begin(), points.end());
    appendChain(points.rbegin(), points.rend());
    return Polygon2D(std::move(hull));
}

float Polygon2D::perimeter() const
{
    if (_points.empty())
        return 0;
    double length = _points.back().distanceTo(_points.front());
    for (size_t i = 1; i < _points.size(); ++i)
        length += _points[i - 1].distanceTo(_points[i]);
    return static_cast<float>(length);
}

float Polygon2D::computeSimpleArea() const
{
    if (_points.empty())
        return 0;
    double doubleArea = _points.back().cross(_points.front());
    for (size_t i = 1; i < _points.size(); ++i)
        doubleArea += _points[i - 1].cross(_points[i]);
    return static_cast<float>(std::abs(doubleArea / 2));
}

bool Polygon2D::contains(const Point2D& point) const
{
    if (_points.empty() || !bounds().contains(point))
        return false;
    bool isInside = false;
    const Point2D* from = &_points.back();
    for (const Point2D& to : _points) {
        const bool isAcross = (to.y > point.y) != (from->y > point.y);
        if (isAcross && point.x < (from->x - to.x) * (point.y - to.y) / (from->y - to.y) + to.x)
            isInside = !isInside;
        from = &to;
    }
    return isInside;
}

Polygon2D Polygon2D::transform(const Matrix2D& matrix) const
{
    std::vector<Point2D> points = _points;
    for (Point2D& point : points)
        point = point.transform(matrix);
    return Polygon2D(std::move(points));
}

Polygon2D Polygon2D::translate(const Point2D& offset) const
{
    return transform(Matrix2D::createTranslation(offset));
}

Polygon2D Polygon2D::rotate(Angle rotation, const Point2D& center) const
{
    return transform(Matrix2D::createRotation(rotation, center));
}
