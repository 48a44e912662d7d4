#include <drawing/BlobInk.h>

#include <drawing/Conversions.h>

#include <numbers>

namespace {

constexpr float smallestPressure = 0.25F;
constexpr double pi = std::numbers::pi;

// The straight part of the outline between two circles. Its sides touch both circles where their radii point along
// `left` and `right`.
struct Link {
    double left;
    double right;
    double length;
};

// Nothing when one circle lies inside the other: then there is no outline between them.
std::optional<Link> linkBetween(const Circle2D& from, const Circle2D& to)
{
    const Point2D way = to.center - from.center;
    const double length = way.length();
    if (length <= std::abs(from.radius - to.radius))
        return std::nullopt;
    const double heading = std::atan2(way.y, way.x);
    const double opening = std::acos((from.radius - to.radius) / length);
    return Link{heading + opening, heading - opening, length};
}

// How far it is from one direction to the other, always turning the way in which the outline runs.
double sweepBetween(double from, double to)
{
    const double sweep = std::fmod(from - to, 2 * pi);
    return sweep < 0 ? sweep + 2 * pi : sweep;
}

// Draws the outline around a row of linked circles as one closed line: along the left side, around the last circle,
// back along the right side, around the first.
//
// At a bend the line follows the circle on the outer side. On the inner side the two links overlap; there it runs
// through the circle's centre, so that every part of the stroke is surrounded in the same direction, however the pen
// turned. That is why the winding rule fills all of it, and why no union is needed.
class Outline {
public:
    Outline(QPainterPath& path, double tolerance) : _path(path), _tolerance(tolerance) { }

    // Without its first cap the outline starts at the centre of the first circle, which has been drawn before.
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

    // The two links and the two joins between them go around the circle once, twice or three times: one turn more for
    // each side on which the links overlap. If only one side does, it is the one with the longer way around.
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
        // A slight bend needs no way through the centre: both links cover what lies between their corners.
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
        // Qt counts angles the other way round.
        const double diameter = 2 * circle.radius;
        const QRectF box(circle.center.x - circle.radius, circle.center.y - circle.radius, diameter, diameter);
        // Drawn small, a curve may become one straight line: a dot of four would be a square.
        constexpr double longest = pi / 6;
        const double steps = std::ceil(sweep / longest);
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

// The outline of a stroke through the circles. Where one lies inside its neighbour the line breaks off and begins anew.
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
    const float share = enablePressure ? std::max<float>(smallestPressure, input.pressure) : 1;
    return {input.point.transform(transform), strokeThickness / 2 * share};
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

// The vertex at which the next piece begins.
std::size_t BlobInk::overlapStart() const
{
    constexpr std::size_t most = 32; // of a pen that rests
    const std::size_t last = _vertices.size() - 1;
    std::size_t first = last;
    while (first > 0 && last - first < most && _vertices[first].center.distanceTo(_vertices[last].center) < overlap)
        --first;
    return first;
}

QPainterPath BlobInk::end()
{
    Guard::isValid(isDrawing(), QStringLiteral("Start a stroke before ending it."));
    return outlineOf(std::exchange(_vertices, {}), flatteningTolerance, true);
}
