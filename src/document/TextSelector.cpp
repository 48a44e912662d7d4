#include <document/TextSelector.h>

#include <document/IPdfPage.h>
#include <framework/Logger.h>

#include <array>
#include <limits>

namespace {

using Node = DocumentTextElement;
using Nodes = DocumentTextElement::Children;

constexpr double nearness = 0.01;

QString levelName(TextElementType type)
{
    constexpr std::array names = {"Page", "Flow", "Paragraph", "Line", "Word", "Character", "None"};
    return QString::fromLatin1(names.at(static_cast<size_t>(type)));
}

Point2D fitIn(const Point2D& point, const UprightQuad& region)
{
    return point.transform(region.matrix).fitIn(region.rectangle).transform(region.matrix.inverse());
}

// A drag touches a node that it crosses, and one of which it frames at least half.
bool touches(const Line2D& line, const Node& node)
{
    const auto [rectangle, matrix] = node.quad().normalize();
    const Line2D upright = line.transform(matrix);
    return rectangle.intersectsWith(upright)
        || upright.toRectangle().intersect(rectangle).area() / rectangle.area() >= 0.5;
}

int findFirst(const Nodes& nodes, const Line2D& line)
{
    const auto found = std::ranges::find_if(nodes, [&](const auto& node) { return touches(line, *node); });
    return found == nodes.end() ? -1 : static_cast<int>(found - nodes.begin());
}

int findLast(const Nodes& nodes, const Line2D& line)
{
    for (int i = static_cast<int>(nodes.size()) - 1; i >= 0; --i)
        if (touches(line, *nodes[i]))
            return i;
    return -1;
}

double distanceToNearestLine(const Node& node, const Point2D& point)
{
    if (node.type() == TextElementType::Line)
        return point.distanceTo(node.quad());
    double best = std::numeric_limits<double>::max();
    for (const auto& child : node.children())
        best = std::min(best, distanceToNearestLine(*child, point));
    return best;
}

int findNearest(const Nodes& nodes, const Point2D& point)
{
    int index = -1;
    double best = std::numeric_limits<double>::max();
    for (size_t i = 0; i < nodes.size(); ++i) {
        const double distance = distanceToNearestLine(*nodes[i], point);
        if (best - distance > nearness) {
            best = distance;
            index = static_cast<int>(i);
        }
    }
    return index;
}

// Collects nodes of one level. A node that is only partly selected is collected by a selection of its own, one level
// finer, down to the granularity, where a node is in or out.
//
// On the way down the line is pulled onto the text, so that the next level follows the text and not the pointer.
class Selection {
public:
    Selection(TextElementType mode, TextElementType granularity, const Line2D& line)
        : _mode(mode), _granularity(granularity), _line(line)
    {
    }

    // From the node where the drag begins to the one where it ends, which may come first.
    void selectBetween(const Nodes& nodes, int index1, int index2)
    {
        const auto [first, last] = std::minmax(index1, index2);
        correctLine(*nodes[first], *nodes[last]);
        if (first == last) {
            select(*nodes[first]);
            return;
        }
        selectOut(*nodes[first]);
        for (int i = first + 1; i < last; ++i)
            selectAll(*nodes[i]);
        selectIn(*nodes[last]);
    }

    TextSelectionArgs complete(std::shared_ptr<const DocumentTextElement> root) &&
    {
        if (!_elements.empty()) {
            _line = {_elements.front()->caretStart(), _elements.back()->caretEnd()};
            if (_isInverted)
                _line = _line.reverse();
        }
        return {std::move(root), _mode, _granularity, _line, std::move(_elements)};
    }

private:
    bool isFinest(const Node& node) const { return node.type() == _mode && node.type() == _granularity; }

    void select(const Node& node)
    {
        if (isFinest(node)) {
            const auto [rectangle, matrix] = node.quad().normalize();
            if (rectangle.contains(_line.transform(matrix)))
                add(node);
            return;
        }
        const bool isStart = node.quad().contains(_line.point1, nearness);
        const bool isEnd = node.quad().contains(_line.point2, nearness);
        if (isStart && isEnd)
            selectInside(node);
        else if (isStart)
            selectOut(node);
        else if (isEnd)
            selectIn(node);
        else
            selectAll(node);
    }

    void selectInside(const Node& node)
    {
        const int first = findFirst(node.children(), _line);
        if (first < 0)
            return;
        const int last = findLast(node.children(), _line);
        collect(node, [&](Selection& part) { part.selectBetween(node.children(), first, last); });
    }

    // The selection begins in the node and goes on behind it.
    void selectOut(const Node& node)
    {
        const auto [rectangle, matrix] = node.quad().normalize();
        const Point2D start = _line.point1.transform(matrix);
        if (isFinest(node)) {
            if (start.x <= rectangle.center().x)
                add(node);
            return;
        }
        const int first =
            findFirst(node.children(), Line2D(start, rectangle.bottomRight()).transform(matrix.inverse()));
        if (first < 0)
            return;
        _line.point1 = pullOnto(*node.children()[first], _line.point1);
        collect(node, [&](Selection& part) {
            part.selectOut(*node.children()[first]);
            for (size_t i = first + 1; i < node.children().size(); ++i)
                part.selectAll(*node.children()[i]);
        });
    }

    // The selection comes from before the node and ends in it.
    void selectIn(const Node& node)
    {
        const auto [rectangle, matrix] = node.quad().normalize();
        const Point2D end = _line.point2.transform(matrix);
        if (isFinest(node)) {
            if (end.x >= rectangle.center().x)
                add(node);
            return;
        }
        const int last = findLast(node.children(), Line2D(rectangle.topLeft(), end).transform(matrix.inverse()));
        if (last < 0)
            return;
        _line.point2 = pullOnto(*node.children()[last], _line.point2);
        collect(node, [&](Selection& part) {
            for (int i = 0; i < last; ++i)
                part.selectAll(*node.children()[i]);
            part.selectIn(*node.children()[last]);
        });
    }

    void selectAll(const Node& node)
    {
        if (node.type() > _mode)
            throw ArgumentError(QStringLiteral("Mode cannot be larger than %1").arg(levelName(node.type())));
        if (node.type() == _granularity || node.type() == _mode) {
            add(node);
            return;
        }
        for (const auto& child : node.children())
            selectAll(*child);
    }

    template <class F> void collect(const Node& node, F select)
    {
        if (node.type() != _mode) {
            select(*this);
            return;
        }
        Selection part(static_cast<TextElementType>(static_cast<int>(_mode) + 1), _granularity, _line);
        select(part);
        _isInverted |= part._isInverted;
        auto element = DocumentTextElement::createPart(node.page(), _mode, std::move(part._elements));
        if (element->bounds().hasDimensions())
            _elements.push_back(std::move(element));
    }

    void add(const Node& node)
    {
        if (node.type() != _mode)
            throw ArgumentError(QStringLiteral("Invalid mode."), QStringLiteral("element"));
        _elements.push_back(node.shared_from_this());
    }

    static Point2D pullOnto(const Node& node, const Point2D& point)
    {
        const UprightQuad region = node.quad().normalize();
        return region.rectangle.hasDimensions() ? fitIn(point, region) : point;
    }

    // Puts each end of the line into the node that it is nearer to, and turns a line round that runs backwards.
    void correctLine(const Node& first, const Node& last)
    {
        const UprightQuad region1 = first.quad().normalize();
        const UprightQuad region2 = last.quad().normalize();
        if (!region1.rectangle.hasDimensions() || !region2.rectangle.hasDimensions()) {
            Logger::write(SeverityLevel::Warning,
                QStringLiteral("Region%1 is empty when correcting line.")
                    .arg(region1.rectangle.hasDimensions() ? 2 : 1));
            return;
        }
        const bool isBackwards =
            &first != &last && _line.point1.distanceTo(last.quad()) < _line.point1.distanceTo(first.quad());
        if (isBackwards) {
            _line = _line.reverse();
            _isInverted = true;
        }
        _line = {fitIn(_line.point1, region1), fitIn(_line.point2, region2)};
    }

    TextElementType _mode;
    TextElementType _granularity;
    Line2D _line;
    bool _isInverted = false;
    Nodes _elements;
};

} // namespace

TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity)
{
    const Nodes& nodes = root->children();
    const int first = findNearest(nodes, selectionLine.point1);
    const int last = findNearest(nodes, selectionLine.point2);
    Selection selection(mode, granularity, selectionLine);
    if (first >= 0 && last >= 0)
        selection.selectBetween(nodes, first, last);
    return std::move(selection).complete(std::move(root));
}

Point2D placeOnText(const IPdfTextElement& text, const Point2D& point)
{
    const Matrix2D upright = Matrix2D::createRotation(text.page()->rotation());
    const Rectangle2D bounds = text.page()->cropBounds().transform(upright).bounds();
    const double y = point.transform(upright).y;
    return y < bounds.minY() ? text.caretEnd() : y > bounds.maxY() ? text.caretStart() : point;
}
