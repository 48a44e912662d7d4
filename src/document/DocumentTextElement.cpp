#include <document/DocumentTextElement.h>

#include <document/DocumentExtensions.h>
#include <document/TextSelector.h>
#include <framework/Texts.h>

#include <cmath>
#include <limits>

namespace {

TextElementType levelBelow(TextElementType type)
{
    return static_cast<TextElementType>(static_cast<int>(type) + 1);
}

// Returns the point at half the height of the quad, and at the fraction `part` of its width in reading direction.
Point2D centerLinePoint(const TextQuad2D& quad, double part)
{
    return quad.point1.interpolate(quad.point4, 0.5).interpolate(quad.point2.interpolate(quad.point3, 0.5), part);
}

// Returns the distance to a node. For lines, the horizontal distance hardly counts, so that a drag that begins or ends
// in the margin selects the line at that height, even if it is short or indented.
double distanceTo(const DocumentTextElement& node, const Point2D& point)
{
    if (node.type() != TextElementType::Line)
        return point.distanceTo(node.quad());
    constexpr double horizontalWeight = 0.005;
    const auto [rectangle, matrix] = node.quad().normalize();
    const Point2D upright = point.transform(matrix);
    const Point2D offset = upright - upright.fitIn(rectangle);
    return std::hypot(horizontalWeight * offset.x, offset.y);
}

struct Nearest {
    std::shared_ptr<const DocumentTextElement> node;
    double distance; // used to compare nodes; ignores most of the horizontal distance to a line
    double distanceToText; // real distance to the nearest text that was searched, which may belong to another node

    // Returns how far the point lies above or below the middle of the line.
    double distanceFromCenterLine(const Point2D& point) const
    {
        const TextQuad2D quad = node->quad();
        const Point2D up = (quad.point4 - quad.point1).normalized();
        return std::abs((point - centerLinePoint(quad, 0)).dot(up));
    }
};

// Returns the first node in reading order, unless a later one is nearer by more than the tolerance. If the point lies
// in the boxes of several lines, which may overlap, returns the line whose middle is nearest.
Nearest findNearest(const std::shared_ptr<const DocumentTextElement>& node, const Point2D& point,
    TextElementType granularity, double tolerance)
{
    if (node->type() == granularity || node->children().empty())
        return {node, distanceTo(*node, point), point.distanceTo(node->quad())};

    constexpr double farthest = std::numeric_limits<double>::max();
    Nearest best{node, farthest, farthest};
    double distanceToText = farthest;
    for (const auto& child : node->children()) {
        Nearest candidate = findNearest(child, point, granularity, tolerance);
        distanceToText = std::min(distanceToText, candidate.distanceToText);
        const bool isInBoth = best.distance == 0 && candidate.distance == 0;
        if (isInBoth ? best.distanceFromCenterLine(point) - candidate.distanceFromCenterLine(point) > tolerance
                     : best.distance - candidate.distance > tolerance)
            best = std::move(candidate);
    }
    best.distanceToText = distanceToText;
    // Compares columns by the real distance to their text. Otherwise, a line at the same height in another column could
    // win, because the horizontal distance to a line hardly counts.
    if (node->type() == TextElementType::Flow)
        best.distance = distanceToText;
    return best;
}

// Removes punctuation marks from a word, such as a comma after it or quotation marks around it. A whole line of Chinese
// or Japanese text may be one word, because it has no spaces. In this case, returns the part around the point, up to
// the next punctuation marks.
std::shared_ptr<const DocumentTextElement> withoutPunctuation(
    const std::shared_ptr<const DocumentTextElement>& word, const Point2D& point)
{
    if (word->type() != TextElementType::Word)
        return word;
    const auto& characters = word->children();
    const auto isPunctuation = [](const auto& character) {
        return std::ranges::any_of(character->toString(), [](QChar c) { return c.isPunct(); });
    };
    auto first = std::ranges::find_if_not(characters, isPunctuation);
    auto end = std::find_if_not(characters.rbegin(), characters.rend(), isPunctuation).base();
    if (first == characters.end())
        return word;
    const auto distance = [&](const auto& character) { return point.distanceTo(character->quad()); };
    const auto nearest = std::min_element(
        first, end, [&](const auto& one, const auto& other) { return distance(one) < distance(other); });
    if (!isPunctuation(*nearest) && lineBreakAfter((*nearest)->toString()) == LineBreak::WithoutSpace) {
        first = std::find_if(std::make_reverse_iterator(nearest), characters.rend(), isPunctuation).base();
        end = std::find_if(nearest, characters.end(), isPunctuation);
    }
    if (first == characters.begin() && end == characters.end())
        return word;
    return DocumentTextElement::createPart(word->page(), word->type(), {first, end});
}

} // namespace

DocumentTextElement::DocumentTextElement(std::shared_ptr<IPdfPage> page, const Ptr& parent, TextElementType type)
    : _page(std::move(page)), _parent(parent), _type(type)
{
}

DocumentTextElement::Ptr DocumentTextElement::createPage(std::shared_ptr<IPdfPage> page)
{
    return Ptr(new DocumentTextElement(std::move(page), nullptr, TextElementType::Page));
}

DocumentTextElement::Ptr DocumentTextElement::createUnder(const Ptr& parent)
{
    return Ptr(new DocumentTextElement(parent->_page, parent, levelBelow(parent->_type)));
}

DocumentTextElement::Ptr DocumentTextElement::createCharacter(const Ptr& parent, const TextQuad2D& quad, char32_t value)
{
    auto character = createUnder(parent);
    character->_quad = quad;
    character->_value = value;
    return character;
}

DocumentTextElement::Ptr DocumentTextElement::createSpace(
    const Ptr& parent, const DocumentTextElement& text1, const DocumentTextElement& text2)
{
    auto word = createUnder(parent);
    word->addChild(createCharacter(word, TextQuad2D::createSpace(text1._quad, text2._quad), U' '));
    word->updateBounds();
    return word;
}

DocumentTextElement::Ptr DocumentTextElement::createPart(
    std::shared_ptr<IPdfPage> page, TextElementType type, Children children)
{
    Ptr part(new DocumentTextElement(std::move(page), nullptr, type));
    part->_children = std::move(children);
    part->updateBounds();
    return part;
}

// The carets lie slightly inside the first and the last character, so that a selection between them includes both. They
// lie at half of the height, because the boxes of adjacent lines may overlap.
Point2D DocumentTextElement::caretStart() const
{
    return _children.empty() ? centerLinePoint(_quad, 0.01) : _children.front()->caretStart();
}

Point2D DocumentTextElement::caretEnd() const
{
    return _children.empty() ? centerLinePoint(_quad, 0.99) : _children.back()->caretEnd();
}

QString DocumentTextElement::toString() const
{
    if (_type == TextElementType::Character)
        return QChar::requiresSurrogates(_value) ? QString::fromUcs4(&_value, 1) : expandLigature(QChar(_value));
    QString text;
    for (size_t i = 0; i < _children.size(); ++i) {
        const QString next = _children[i]->toString();
        if (i > 0)
            pad(text, levelBelow(_type), next);
        text += next;
    }
    return text;
}

void DocumentTextElement::updateBounds()
{
    if (_type == TextElementType::Character)
        return;
    _quad = _children.empty() ? TextQuad2D() : _children.front()->_quad;
    for (size_t i = 1; i < _children.size(); ++i)
        _quad = _quad.unite(_children[i]->_quad);
}

std::shared_ptr<const IPdfTextElement> DocumentTextElement::findElementAt(
    const Point2D& point, TextElementType granularity, double tolerance) const
{
    if (_type == granularity)
        return shared_from_this();
    for (const auto& child : _children)
        if (child->bounds().contains(point, tolerance))
            return child->findElementAt(point, granularity, tolerance);
    return nullptr;
}

std::shared_ptr<const IPdfTextElement> DocumentTextElement::findNearestElement(
    const Point2D& point, TextElementType granularity, double tolerance) const
{
    const auto line =
        findNearest(shared_from_this(), point, std::min(granularity, TextElementType::Line), tolerance).node;
    return findNearest(line, point, granularity, tolerance).node; // only searches the nearest line
}

TextSelectionArgs DocumentTextElement::createSelection(
    const Line2D& selectionLine, TextElementType mode, TextElementType granularity) const
{
    return selectText(shared_from_this(), selectionLine, mode, granularity);
}

TextSelectionArgs DocumentTextElement::selectSingle(const Line2D& selectionLine, TextElementType granularity) const
{
    TextSelectionArgs selection = createSelection(selectionLine, granularity, granularity);
    if (selection.isEmpty())
        return selection;
    const auto selectOnly = [&](const std::shared_ptr<const DocumentTextElement>& element) -> TextSelectionArgs {
        const auto trimmed = withoutPunctuation(element, selectionLine.midPoint());
        return {shared_from_this(), granularity, granularity, {trimmed->caretStart(), trimmed->caretEnd()}, {trimmed}};
    };
    for (const auto& element : selection.elements())
        if (!element->toString().trimmed().isEmpty())
            return selectOnly(element);
    // The point is between two words. Returns the nearer one, because a finger is not precise enough to avoid the gap.
    const auto gap = selection.elements().front();
    const Point2D point = selectionLine.midPoint();
    std::shared_ptr<const DocumentTextElement> nearest;
    for (const auto& word : gap->parent() ? gap->parent()->children() : Children())
        if (word->type() == granularity && !word->toString().trimmed().isEmpty()
            && (!nearest || point.distanceTo(word->quad()) < point.distanceTo(nearest->quad())))
            nearest = word;
    return nearest ? selectOnly(nearest) : selection;
}
