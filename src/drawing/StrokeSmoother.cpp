#include <drawing/StrokeSmoother.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

// Lengths are in view units, unless a comment says otherwise.
namespace {

constexpr double shortestStep = 0.5; // the direction of shorter steps is noise
constexpr double mouseError = 0.6; // device pixels
constexpr double penError = 0.4;
constexpr double slowPenStep = 1.5; // pen samples closer together than this are averaged, as they are mostly tremor
constexpr double quickStep = 4; // for longer steps, corrections are reduced, because the same error bends the line less
constexpr double unsettledLength = 12; // length of the part at the end of the line that new samples can still change
constexpr std::size_t minUnsettledNodes = 2;
constexpr int rounds = 8; // iterations of the smoothing after each sample
constexpr double cornerAngle = std::numbers::pi / 3; // sharper bends are kept as corners
constexpr double precision = 0.02; // maximum distance between a curve and the straight lines that approximate it

} // namespace

StrokeSmoother::StrokeSmoother(const PointerInput& first, double scale, double pixelRatio)
    : _scale(scale), _error(first.type == PointerType::Pen ? penError : mouseError / pixelRatio),
      _slowStep(first.type == PointerType::Pen ? slowPenStep : shortestStep), _nodes{{first, first.point}},
      _mergedPoints{first.point}
{
}

std::vector<PointerInput> StrokeSmoother::add(std::span<const PointerInput> samples)
{
    std::vector<PointerInput> line;
    for (const PointerInput& sample : samples) {
        append(sample);
        smooth();
        // The curve from node `_finished` to the next node also depends on the node after that. All three must be
        // settled.
        for (const std::size_t unsettled = firstUnsettled(); _finished + 2 < unsettled; ++_finished)
            addCurve(line, _finished);
        // The start of the next curve depends on the nodes before it, so the last finished nodes are kept.
        if (_finished > 2) {
            _nodes.erase(_nodes.begin(), _nodes.begin() + static_cast<std::ptrdiff_t>(_finished - 2));
            _finished = 2;
        }
    }
    return line;
}

std::vector<PointerInput> StrokeSmoother::provisionalEnd() const
{
    std::vector<PointerInput> line;
    for (std::size_t i = _finished; i + 1 < _nodes.size(); ++i)
        addCurve(line, i);
    return line;
}

// Adds a node for the sample, or merges the sample into the last node if the pointer is slow. The last node is always
// at the latest sample. When the pointer moves on, `endNode` moves this node to the average of its merged samples.
void StrokeSmoother::append(const PointerInput& sample)
{
    const std::size_t last = _nodes.size() - 1;
    const auto distance = [&](const Point2D& a, const Point2D& b) { return (a - b).length() * _scale; };
    const bool isSlow = last > 0 && distance(_mergedPoints.front(), _nodes[last - 1].sample.point) < quickStep;
    if (isSlow && distance(sample.point, _mergedPoints.front()) < _slowStep) {
        const float pressure = std::max<float>(sample.pressure, _nodes[last].sample.pressure);
        _nodes[last] = {sample, sample.point};
        _nodes[last].sample.pressure = pressure;
        _mergedPoints.push_back(sample.point);
        return;
    }
    if (last > 0)
        endNode();
    _nodes.push_back({sample, sample.point});
    _mergedPoints = {sample.point};
}

void StrokeSmoother::endNode()
{
    Node& node = _nodes.back();
    node.position = node.sample.point =
        std::accumulate(_mergedPoints.begin(), _mergedPoints.end(), Point2D()) / double(_mergedPoints.size());
    const Node& previous = _nodes[_nodes.size() - 2];
    if ((node.position - previous.sample.point).length() * _scale < shortestStep)
        _nodes.pop_back(); // the pointer has hardly moved since the previous node
}

void StrokeSmoother::smooth()
{
    const std::size_t last = _nodes.size() - 1;
    const std::size_t first = std::max<std::size_t>(_finished > 0 ? _finished + 2 : 1, firstUnsettled());
    for (int round = 0; round < rounds; ++round) {
        for (std::size_t i = first; i < last; ++i) {
            const auto position = [&](std::size_t index) { return _nodes[index].position; };
            const Point2D midpoint = (position(i - 1) + position(i + 1)) / 2;
            const bool hasTwoNeighbors = i > 1 && i + 1 < last;
            const Point2D ideal = hasTwoNeighbors ? (midpoint * 8 - position(i - 2) - position(i + 2)) / 6 : midpoint;
            const Point2D sample = _nodes[i].sample.point;
            const double longest = std::max(step(i - 1), step(i)) * _scale;
            const double maxCorrection = _error * std::min(1.0, quickStep / longest) / _scale;
            const Point2D correction = ideal - sample;
            _nodes[i].position =
                sample + correction * std::min(1.0, maxCorrection / std::max(correction.length(), maxCorrection));
        }
    }
}

std::size_t StrokeSmoother::firstUnsettled() const
{
    std::size_t first = _nodes.size() - 1;
    for (double length = 0; first > 0 && (length < unsettledLength || _nodes.size() - first < minUnsettledNodes);
        --first)
        length += (_nodes[first].sample.point - _nodes[first - 1].sample.point).length() * _scale;
    return first;
}

// Returns the change of direction at a node, or nothing at corners and at both ends of the line.
std::optional<double> StrokeSmoother::bend(std::size_t index) const
{
    if (index == 0 || index + 1 == _nodes.size())
        return std::nullopt;
    const Point2D before = _nodes[index].position - _nodes[index - 1].position;
    const Point2D after = _nodes[index + 1].position - _nodes[index].position;
    const double bend = std::atan2(before.cross(after), before.dot(after));
    return std::abs(bend) < cornerAngle ? std::optional(bend) : std::nullopt;
}

// Adds a Hermite curve between two nodes. The change of direction at a node is divided between the adjacent steps in
// proportion to their lengths, as on a circular arc.
void StrokeSmoother::addCurve(std::vector<PointerInput>& line, std::size_t from) const
{
    const Node& start = _nodes[from];
    const Node& end = _nodes[from + 1];
    const Point2D chord = end.position - start.position;
    const double length = chord.length();
    if (length == 0) {
        line.push_back(end.sample);
        return;
    }
    const auto before = bend(from);
    const auto after = bend(from + 1);
    const double first = before ? *before * length / (step(from - 1) + length) : 0;
    const double second = after ? *after * length / (length + step(from + 1)) : 0;
    const double startAngle = before ? first : second;
    const double endAngle = after ? second : first;

    const Point2D startTangent = chord.rotate(-startAngle);
    const Point2D endTangent = chord.rotate(endAngle);
    const double height = std::max(std::abs(startAngle), std::abs(endAngle)) * length / 4;
    const int steps = std::max(1, static_cast<int>(std::ceil(std::sqrt(height * _scale / precision))));
    for (int i = 1; i <= steps; ++i) {
        const double t = i / double(steps);
        PointerInput& point = line.emplace_back(end.sample);
        point.point = start.position + chord * (t * t * (3 - 2 * t)) + startTangent * (t * (1 - t) * (1 - t))
            - endTangent * (t * t * (1 - t));
        point.pressure = std::lerp(start.sample.pressure, end.sample.pressure, static_cast<float>(t));
    }
}
