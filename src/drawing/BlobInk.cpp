#include <drawing/BlobInk.h>

#include <drawing/Conversions.h>

#include <numbers>

namespace {

constexpr float smallestPressure = 0.25F;
constexpr double pi = std::numbers::pi;

// The outer tangents of two consecutive circles. `left` and `right` are the directions from the center to the points of
// contact, which are the same for both circles.
struct Link {
    double left;
    double right;
    double length;
};

// Returns nothing if one circle contains the other, because then they have no outer tangents.
std::optional<Link> linkBetween(const Circle2D& from, const Circle2D& to)
{
    const Point2D offset = to.center - from.center;
    const double length = offset.length();
    if (length <= std::abs(from.radius - to.radius))
        return std::nullopt;
    const double heading = std::atan2(offset.y, offset.x);
    const double opening = std::acos((from.radius - to.radius) / length);
    return Link{heading + opening, heading - opening, length};
}

// Returns the angle of the arc from `from` to `to`, between 0 and 2 pi. Arcs run in the direction of decreasing angles,
// like the outline.
double sweepBetween(double from, double to)
{
    const double sweep = std::fmod(from - to, 2 * pi);
    return sweep < 0 ? sweep + 2 * pi : sweep;
}

// Traces a chain of linked circles as one closed contour: along the left side, around the last circle, back along the
// right side and around the first circle.
//
// On the outer side of a bend the contour follows the circle. On the inner side, where the two links overlap, it passes
// through the circle's center. This keeps the winding number of every covered point positive, however the stroke bends,
// so the nonzero rule fills the stroke completely without computing a union of polygons.
class Outline {
public:
    Outline(QPainterPath& path, double tolerance) : _path(path), _tolerance(tolerance) { }

    // If `hasFirstCap` is false, the contour passes through the center of the first circle instead of around it,
    // because an earlier piece has drawn this circle.
    void add(std::span<const Circle2D> circles, std::span<const Link> links, bool hasFirstCap)
    {
        const Circle2D& first = circles.front();
        if (links.empty()) {
            _path.moveTo(pointOn(first, 0));
            follow(first, 0, 2 * pi);
            _path.closeSubpath();
            return;
        }

        _path.moveTo(pointOn(first, links.front().left));
        for (std::size_t i = 1; i < links.size(); ++i)
            join(circles[i], links[i - 1].left, links[i].left, bendAt(links, i).isLeftOuter, reach(links, i));
        follow(circles.back(), links.back().left, sweepBetween(links.back().left, links.back().right));
        for (std::size_t i = links.size() - 1; i > 0; --i)
            join(circles[i], links[i].right, links[i - 1].right, bendAt(links, i).isRightOuter, reach(links, i));
        if (hasFirstCap) {
            follow(first, links.front().right, sweepBetween(links.front().right, links.front().left));
        } else {
            _path.lineTo(pointOn(first, links.front().right));
            _path.lineTo(toQt(first.center));
        }
        _path.closeSubpath();
    }

private:
    struct Bend {
        bool isLeftOuter;
        bool isRightOuter;
    };

    static QPointF pointOn(const Circle2D& circle, double direction)
    {
        return toQt(circle.center + Point2D(std::cos(direction), std::sin(direction)) * circle.radius);
    }

    // Finds the outer sides of a bend. There, the two links do not overlap, and the contour follows the circle. The
    // three angles below add up to one full turn, plus one for each side with an overlap. If only one side has an
    // overlap, it is the one with the longer arc.
    static Bend bendAt(std::span<const Link> links, std::size_t index)
    {
        const Link& before = links[index - 1];
        const Link& after = links[index];
        const double left = sweepBetween(before.left, after.left);
        const double right = sweepBetween(after.right, before.right);
        const double covered = sweepBetween(after.left, after.right) + 2 * pi - sweepBetween(before.left, before.right);
        const int turns = qRound((left + right + covered) / (2 * pi));
        return {turns == 1 || (turns == 2 && left <= right), turns == 1 || (turns == 2 && left > right)};
    }

    static double reach(std::span<const Link> links, std::size_t index)
    {
        return std::min(links[index - 1].length, links[index].length) / 2;
    }

    void join(const Circle2D& circle, double from, double to, bool isOuter, double reach)
    {
        const double sweep = sweepBetween(from, to);
        if (isOuter) {
            follow(circle, from, sweep);
            return;
        }
        _path.lineTo(pointOn(circle, from));
        // In a slight bend, the links themselves cover the area between both points on the circle, so the contour need
        // not pass through the center.
        const double gap = circle.radius * (2 * pi - sweep);
        if (gap > reach)
            _path.lineTo(toQt(circle.center));
        if (gap > std::min(reach, _tolerance))
            _path.lineTo(pointOn(circle, to));
    }

    void follow(const Circle2D& circle, double from, double sweep)
    {
        _path.lineTo(pointOn(circle, from));
        if (circle.radius * sweep <= _tolerance)
            return;
        if (sweep < pi && circle.radius * (1 - std::cos(sweep / 2)) <= _tolerance) {
            _path.lineTo(pointOn(circle, from - sweep));
            return;
        }
        const double diameter = 2 * circle.radius;
        const QRectF box(circle.center.x - circle.radius, circle.center.y - circle.radius, diameter, diameter);
        // Qt flattens small curves to a single line, so a dot made of four arcs would be a square.
        constexpr double longest = pi / 6;
        const double steps = std::ceil(sweep / longest);
        // The signs are reversed, because QPainterPath::arcTo measures angles counterclockwise.
        for (int i = 0; i < steps; ++i)
            _path.arcTo(box, Angle::toDegrees(i * sweep / steps - from), Angle::toDegrees(sweep / steps));
    }

    QPainterPath& _path;
    double _tolerance;
};

bool isInside(const Circle2D& inner, const Circle2D& outer)
{
    return inner.center.distanceTo(outer.center) <= outer.radius - inner.radius;
}

// Returns the outline of a stroke. Where one of two consecutive circles contains the other, the contour ends, and a new
// one starts at the second circle.
QPainterPath outlineOf(std::span<const Circle2D> circles, double tolerance, bool hasFirstCap)
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    Outline outline(path, tolerance);

    std::vector<Link> links;
    std::size_t start = 0;
    for (std::size_t i = 1; i <= circles.size(); ++i) {
        const auto link = i < circles.size() ? linkBetween(circles[i - 1], circles[i]) : std::nullopt;
        if (link) {
            links.push_back(*link);
            continue;
        }
        const bool wasDrawn = links.empty() && start == 0 && !hasFirstCap;
        const bool isHidden = links.empty()
            && ((start > 0 && isInside(circles[start], circles[start - 1]))
                || (i < circles.size() && circles[start].radius < circles[i].radius));
        if (!wasDrawn && !isHidden)
            outline.add(circles.subspan(start, i - start), links, hasFirstCap || start > 0);
        links.clear();
        start = i;
    }
    return path;
}

} // namespace

Circle2D BlobInk::createVertex(const PointerInput& input) const
{
    const float widthFactor = enablePressure ? std::max<float>(smallestPressure, input.pressure) : 1;
    return {input.point.transform(transform), strokeThickness / 2 * widthFactor};
}

QPainterPath BlobInk::start(const PointerInput& input)
{
    _vertices = {createVertex(input)};
    _polyline = PathFigure2D(_vertices.front().center);
    return outlineOf(_vertices, flatteningTolerance, true);
}

QPainterPath BlobInk::apply(std::span<const PointerInput> inputs)
{
    Guard::isValid(isDrawing(), QStringLiteral("Start a stroke before applying samples."));
    if (inputs.empty())
        return {};
    const std::size_t first = overlapStart();
    for (const PointerInput& input : inputs) {
        _vertices.push_back(createVertex(input));
        _polyline.appendLine(_vertices.back().center);
    }
    return outlineOf(std::span(_vertices).subspan(first), flatteningTolerance, first == 0 && overlap > 0);
}

QPainterPath BlobInk::preview(std::span<const PointerInput> inputs) const
{
    if (inputs.empty())
        return {};
    const std::size_t first = overlapStart();
    std::vector<Circle2D> piece(_vertices.begin() + static_cast<std::ptrdiff_t>(first), _vertices.end());
    for (const PointerInput& input : inputs)
        piece.push_back(createVertex(input));
    return outlineOf(piece, flatteningTolerance, first == 0 && overlap > 0);
}

// Index of the vertex where the next piece starts, `overlap` before the end of the stroke.
std::size_t BlobInk::overlapStart() const
{
    constexpr std::size_t maxCount = 32; // limits the cost while the pen rests in one place
    const std::size_t last = _vertices.size() - 1;
    std::size_t first = last;
    while (first > 0 && last - first < maxCount && _vertices[first].center.distanceTo(_vertices[last].center) < overlap)
        --first;
    return first;
}

QPainterPath BlobInk::end()
{
    Guard::isValid(isDrawing(), QStringLiteral("Start a stroke before ending it."));
    return outlineOf(std::exchange(_vertices, {}), flatteningTolerance, true);
}
