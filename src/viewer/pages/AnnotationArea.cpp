#include <viewer/pages/AnnotationArea.h>

#include <document/IPdfDocument.h>
#include <drawing/Conversions.h>

std::vector<QPainterPath> outlinesOf(IPdfDocument& document, const IPdfAnnotation& annotation)
{
    std::vector<QPainterPath> outlines;
    const auto appearance = annotation.appearance();
    if (!appearance || appearance->imageCount() > 0)
        return outlines;
    const Matrix2D toPage = appearance->computeAppearanceSpaceToAnnotSpaceTransform().value_or(Matrix2D());
    for (const Path2D& path : document.getPaths(appearance)) {
        const QPainterPath area = path.hasFill() ? toQt(path.data, {}, Figures::Filled) : strokeOutline(path);
        if (!area.isEmpty())
            outlines.push_back(toQt(path.transform * toPage).map(area));
    }
    return outlines;
}

namespace {

constexpr double detail = 0.5; // page units; finer details do not matter for touch

double distance(const Point2D& point, const Point2D& start, const Point2D& end)
{
    const Point2D side = end - start;
    const double length = side.dot(side);
    const double part = length > 0 ? std::clamp((point - start).dot(side) / length, 0.0, 1.0) : 0;
    return point.distanceTo(start + side * part);
}

int windingNumber(const std::vector<Point2D>& ring, const Point2D& point)
{
    int turns = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Point2D& start = ring[i];
        const Point2D& end = ring[(i + 1) % ring.size()];
        const double side = (end - start).cross(point - start);
        if (start.y <= point.y && end.y > point.y && side > 0)
            ++turns;
        else if (start.y > point.y && end.y <= point.y && side < 0)
            --turns;
    }
    return turns;
}

} // namespace

AnnotationArea::AnnotationArea(const std::vector<QPainterPath>& outlines)
{
    for (const QPainterPath& outline : outlines) {
        Shape shape{outline.fillRule(), toPortable(outline.boundingRect()), {}};
        for (const QPolygonF& polygon : outline.toSubpathPolygons()) {
            Ring ring;
            for (const QPointF& corner : polygon)
                if (ring.empty() || ring.back().distanceTo(toPortable(corner)) >= detail)
                    ring.push_back(toPortable(corner));
            if (!ring.empty())
                shape.rings.push_back(std::move(ring));
        }
        _shapes.push_back(std::move(shape));
    }
}

Rectangle2D AnnotationArea::bounds() const
{
    Rectangle2D bounds;
    for (const Shape& shape : _shapes)
        bounds = bounds.unite(shape.bounds);
    return bounds;
}

bool AnnotationArea::isTouchedBy(const Circle2D& circle) const
{
    const auto isNear = [&](const Ring& ring) {
        for (std::size_t i = 0; i < ring.size(); ++i)
            if (distance(circle.center, ring[i], ring[(i + 1) % ring.size()]) <= circle.radius)
                return true;
        return false;
    };
    return std::ranges::any_of(_shapes, [&](const Shape& shape) {
        if (!shape.bounds.pad(circle.radius).contains(circle.center))
            return false;
        return shape.contains(circle.center) || std::ranges::any_of(shape.rings, isNear);
    });
}

bool AnnotationArea::isCrossedBy(const Line2D& line) const
{
    const auto isCrossed = [&](const Ring& ring) {
        for (std::size_t i = 0; i < ring.size(); ++i)
            if (line.intersectsWith({ring[i], ring[(i + 1) % ring.size()]}))
                return true;
        return false;
    };
    return std::ranges::any_of(_shapes, [&](const Shape& shape) {
        return shape.bounds.intersectsWith(line)
            && (shape.contains(line.point1) || std::ranges::any_of(shape.rings, isCrossed));
    });
}

bool AnnotationArea::Shape::contains(const Point2D& point) const
{
    int turns = 0;
    for (const Ring& ring : rings)
        turns += windingNumber(ring, point);
    return fillRule == Qt::WindingFill ? turns != 0 : turns % 2 != 0;
}
