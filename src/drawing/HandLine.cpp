#include <drawing/HandLine.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

// All lengths here are in view units.
namespace {

constexpr double shortestStep = 0.5; // shorter ones have no direction
constexpr double mouseError = 0.6; // pixels
constexpr double penError = 0.4;
constexpr double slowPenStep = 1.5; // a slow pen trembles more than it moves from one reading to the next
constexpr double quickStep = 4; // along longer ones an error is a smaller turn, and is left
constexpr double looseLength = 12; // of the end that new readings still move
constexpr std::size_t fewestLoose = 2;
constexpr int rounds = 8;
constexpr double corner = std::numbers::pi / 3; // a sharper turn is no part of a curve
constexpr double precision = 0.02;

} // namespace

HandLine::HandLine(const PointerInput& first, double scale, double pixelRatio)
    : _scale(scale), _error(first.type == PointerType::Pen ? penError : mouseError / pixelRatio),
      _slowStep(first.type == PointerType::Pen ? slowPenStep : shortestStep), _nodes{{first, first.point}},
      _gathered{first.point}
{
}

std::vector<PointerInput> HandLine::add(std::span<const PointerInput> readings)
{
    std::vector<PointerInput> line;
    for (const PointerInput& reading : readings) {
        append(reading);
        smooth();
        for (const std::size_t loose = firstLoose(); _drawn + 2 < loose; ++_drawn) // the curve looks one node ahead
            addCurve(line, _drawn);
        if (_drawn > 2) { // the curve looks one node back, smoothing two
            _nodes.erase(_nodes.begin(), _nodes.begin() + static_cast<std::ptrdiff_t>(_drawn - 2));
            _drawn = 2;
        }
    }
    return line;
}

std::vector<PointerInput> HandLine::rest() const
{
    std::vector<PointerInput> line;
    for (std::size_t i = _drawn; i + 1 < _nodes.size(); ++i)
        addCurve(line, i);
    return line;
}

// The line ends at the last reading. Once the hand has gone on, the node moves to the middle of all that it stands for.
void HandLine::append(const PointerInput& reading)
{
    const std::size_t last = _nodes.size() - 1;
    const auto distance = [&](const Point2D& a, const Point2D& b) { return (a - b).length() * _scale; };
    const bool isSlow = last > 0 && distance(_gathered.front(), _nodes[last - 1].reading.point) < quickStep;
    if (isSlow && distance(reading.point, _gathered.front()) < _slowStep) {
        const float pressure = std::max<float>(reading.pressure, _nodes[last].reading.pressure);
        _nodes[last] = {reading, reading.point};
        _nodes[last].reading.pressure = pressure;
        _gathered.push_back(reading.point);
        return;
    }
    if (last > 0)
        endNode();
    _nodes.push_back({reading, reading.point});
    _gathered = {reading.point};
}

void HandLine::endNode()
{
    Node& node = _nodes.back();
    node.place = node.reading.point =
        std::accumulate(_gathered.begin(), _gathered.end(), Point2D()) / double(_gathered.size());
    const Node& previous = _nodes[_nodes.size() - 2];
    if ((node.place - previous.reading.point).length() * _scale < shortestStep)
        _nodes.pop_back(); // it has led nowhere
}

void HandLine::smooth()
{
    const std::size_t last = _nodes.size() - 1;
    const std::size_t first = std::max<std::size_t>(_drawn > 0 ? _drawn + 2 : 1, firstLoose());
    for (int round = 0; round < rounds; ++round) {
        for (std::size_t i = first; i < last; ++i) {
            const auto place = [&](std::size_t index) { return _nodes[index].place; };
            const Point2D between = (place(i - 1) + place(i + 1)) / 2;
            const bool hasTwoBeside = i > 1 && i + 1 < last;
            const Point2D ideal = hasTwoBeside ? (between * 8 - place(i - 2) - place(i + 2)) / 6 : between;
            const Point2D reading = _nodes[i].reading.point;
            const double longest = std::max(step(i - 1), step(i)) * _scale;
            const double most = _error * std::min(1.0, quickStep / longest) / _scale;
            const Point2D way = ideal - reading;
            _nodes[i].place = reading + way * std::min(1.0, most / std::max(way.length(), most));
        }
    }
}

std::size_t HandLine::firstLoose() const
{
    std::size_t first = _nodes.size() - 1;
    for (double length = 0; first > 0 && (length < looseLength || _nodes.size() - first < fewestLoose); --first)
        length += (_nodes[first].reading.point - _nodes[first - 1].reading.point).length() * _scale;
    return first;
}

// Nothing at a corner, and at both ends.
std::optional<double> HandLine::turn(std::size_t index) const
{
    if (index == 0 || index + 1 == _nodes.size())
        return std::nullopt;
    const Point2D before = _nodes[index].place - _nodes[index - 1].place;
    const Point2D after = _nodes[index + 1].place - _nodes[index].place;
    const double turn = std::atan2(before.cross(after), before.dot(after));
    return std::abs(turn) < corner ? std::optional(turn) : std::nullopt;
}

// Two steps share the turn between them by their lengths, as on a circle.
void HandLine::addCurve(std::vector<PointerInput>& line, std::size_t from) const
{
    const Node& start = _nodes[from];
    const Node& end = _nodes[from + 1];
    const Point2D way = end.place - start.place;
    const double length = way.length();
    if (length == 0) {
        line.push_back(end.reading);
        return;
    }
    const auto before = turn(from);
    const auto after = turn(from + 1);
    const double first = before ? *before * length / (step(from - 1) + length) : 0;
    const double second = after ? *after * length / (length + step(from + 1)) : 0;
    const double startLean = before ? first : second;
    const double endLean = after ? second : first;

    const Point2D out = way.rotate(-startLean);
    const Point2D in = way.rotate(endLean);
    const double height = std::max(std::abs(startLean), std::abs(endLean)) * length / 4;
    const int steps = std::max(1, static_cast<int>(std::ceil(std::sqrt(height * _scale / precision))));
    for (int i = 1; i <= steps; ++i) {
        const double t = i / double(steps);
        PointerInput& point = line.emplace_back(end.reading);
        point.point =
            start.place + way * (t * t * (3 - 2 * t)) + out * (t * (1 - t) * (1 - t)) - in * (t * t * (1 - t));
        point.pressure = std::lerp(start.reading.pressure, end.reading.pressure, static_cast<float>(t));
    }
}
