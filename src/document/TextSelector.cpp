#include <document/TextSelector.h>

#include <document/IPdfPage.h>
#include <framework/Guard.h>

namespace {

using Node = DocumentTextElement;
using Nodes = DocumentTextElement::Children;

// One end of a drag, and the path to the nearest character in the text tree, as indices among siblings. The path leads
// to a character instead of a line, because the boxes of lines and table cells may overlap.
struct DragEnd {
    Point2D point;
    std::vector<size_t> path; // empty on a page without text

    DragEnd(const Node& page, const Point2D& dragPoint) : point(dragPoint)
    {
        constexpr double tolerance = 0.01;
        findPath(page.children(), page.findNearestElement(dragPoint, TextElementType::Character, tolerance).get());
    }

    // Returns how far the point lies after the middle of the node, in reading direction.
    double offsetFromCenter(const Node& node) const
    {
        const auto [rectangle, matrix] = node.quad().normalize();
        return point.transform(matrix).x - rectangle.center().x;
    }

private:
    // Searches from the top, because `parent` is not updated for a line that was moved to another paragraph.
    bool findPath(const Nodes& nodes, const IPdfTextElement* character)
    {
        for (size_t i = 0; i < nodes.size(); ++i) {
            path.push_back(i);
            if (nodes[i].get() == character || findPath(nodes[i]->children(), character))
                return true;
            path.pop_back();
        }
        return false;
    }
};

// Collects the nodes of type `mode` between the two ends of a drag. The first and the last one are cut between nodes of
// type `granularity`.
class Selection {
public:
    Selection(TextElementType mode, TextElementType granularity, const DragEnd& start, const DragEnd& end)
        : _mode(mode), _granularity(granularity), _start(start), _end(end)
    {
    }

    // Returns the selected children of `parent`. `begins` and `ends` tell whether the selection begins or ends among
    // them.
    Nodes collect(const Node& parent, bool begins, bool ends) const
    {
        const auto level = static_cast<size_t>(parent.type());
        const Nodes& nodes = parent.children();
        const size_t first = begins ? _start.path[level] : 0;
        const size_t end = ends ? _end.path[level] + 1 : nodes.size();
        Nodes collected;
        for (size_t i = first; i < end; ++i)
            add(collected, nodes[i], begins && i == first, ends && i + 1 == end);
        return collected;
    }

private:
    void add(Nodes& collected, const Nodes::value_type& node, bool begins, bool ends) const
    {
        if (node->type() < _mode) {
            std::ranges::copy(collect(*node, begins, ends), std::back_inserter(collected));
        } else if (node->type() == _granularity || !(begins || ends)) {
            const bool isExcluded =
                begins != ends && (begins ? _start.offsetFromCenter(*node) > 0 : _end.offsetFromCenter(*node) < 0);
            if (!isExcluded)
                collected.push_back(node);
        } else if (Nodes part = collect(*node, begins, ends); !part.empty()) {
            collected.push_back(Node::createPart(node->page(), node->type(), std::move(part)));
        }
    }

    TextElementType _mode;
    TextElementType _granularity;
    const DragEnd& _start;
    const DragEnd& _end;
};

} // namespace

TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity)
{
    Guard::isTrue(
        granularity >= mode, QStringLiteral("Nothing can be cut at larger parts than it has."), "granularity");
    DragEnd start(*root, selectionLine.point1);
    DragEnd end(*root, selectionLine.point2);
    const bool isBackwards = end.path < start.path;
    if (isBackwards)
        std::swap(start, end);
    Nodes nodes;
    if (!start.path.empty())
        nodes = Selection(mode, granularity, start, end).collect(*root, true, true);
    Line2D line = selectionLine;
    if (!nodes.empty()) {
        line = {nodes.front()->caretStart(), nodes.back()->caretEnd()};
        if (isBackwards)
            line = line.reverse();
    }
    return {std::move(root), mode, granularity, line, std::move(nodes)};
}

Point2D clampToText(const IPdfTextElement& text, const Point2D& point)
{
    const Matrix2D upright = Matrix2D::createRotation(text.page()->rotation());
    const Rectangle2D bounds = text.page()->cropBounds().transform(upright).bounds();
    const double y = point.transform(upright).y;
    return y < bounds.minY() ? text.caretEnd() : y > bounds.maxY() ? text.caretStart() : point;
}
