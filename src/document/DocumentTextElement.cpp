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

// Half way up, where that part of the text has been read.
Point2D middleOf(const TextQuad2D& quad, double part)
{
    return quad.point1.interpolate(quad.point4, 0.5).interpolate(quad.point2.interpolate(quad.point3, 0.5), part);
}

// Who begins or ends in the margin means the line at that height, however far it is indented, or short.
double distanceTo(const DocumentTextElement& node, const Point2D& point)
{
    if (node.type() != TextElementType::Line)
        return point.distanceTo(node.quad());
    constexpr double sideways = 0.005;
    const auto [rectangle, matrix] = node.quad().normalize();
    const Point2D upright = point.transform(matrix);
    const Point2D away = upright - upright.fitIn(rectangle);
    return std::hypot(sideways * away.x, away.y);
}

struct Nearest {
    std::shared_ptr<const DocumentTextElement> node;
    double distance;
    double distanceToText; // to the nearest text, which may be another node

    // How far the point lies above or below the middle of the line.
    double offMiddle(const Point2D& point) const
    {
        const TextQuad2D quad = node->quad();
        const Point2D up = (quad.point4 - quad.point1).normalized();
        return std::abs((point - middleOf(quad, 0)).dot(up));
    }
};

// A later node must be nearer by more than the tolerance: of two that are about as near, the first in reading order
// wins. But where the boxes of tight lines overlap, the line counts whose middle is nearer.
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
        if (isInBoth ? best.offMiddle(point) - candidate.offMiddle(point) > tolerance
                     : best.distance - candidate.distance > tolerance)
            best = std::move(candidate);
    }
    best.distanceToText = distanceToText;
    if (node->type() == TextElementType::Flow) // the line at that height may stand in another column
        best.distance = distanceToText;
    return best;
}

// A comma behind a word, or quotation marks around it, belong to its sentence. Chinese and Japanese have no blanks:
// there, a line may be one word, of which the part between two signs is taken.
std::shared_ptr<const DocumentTextElement> withoutSigns(
    const std::shared_ptr<const DocumentTextElement>& word, const Point2D& point)
{
    if (word->type() != TextElementType::Word)
        return word;
    const auto& letters = word->children();
    const auto isSign = [](const auto& letter) {
        return std::ranges::any_of(letter->toString(), [](QChar sign) { return sign.isPunct(); });
    };
    auto first = std::ranges::find_if_not(letters, isSign);
    auto behind = std::find_if_not(letters.rbegin(), letters.rend(), isSign).base();
    if (first == letters.end())
        return word;
    const auto distance = [&](const auto& letter) { return point.distanceTo(letter->quad()); };
    const auto nearest = std::min_element(
        first, behind, [&](const auto& one, const auto& other) { return distance(one) < distance(other); });
    if (!isSign(*nearest) && breakBehind((*nearest)->toString()) == LineBreak::WithoutBlank) {
        first = std::find_if(std::make_reverse_iterator(nearest), letters.rend(), isSign).base();
        behind = std::find_if(nearest, letters.end(), isSign);
    }
    if (first == letters.begin() && behind == letters.end())
        return word;
    return DocumentTextElement::createPart(word->page(), word->type(), {first, behind});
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

// The carets lie a hair inside the first and the last character, so that a selection between them finds both, and in
// the middle of their height: the boxes of tight lines overlap.
Point2D DocumentTextElement::caretStart() const
{
    return _children.empty() ? middleOf(_quad, 0.01) : _children.front()->caretStart();
}

Point2D DocumentTextElement::caretEnd() const
{
    return _children.empty() ? middleOf(_quad, 0.99) : _children.back()->caretEnd();
}

QString DocumentTextElement::toString() const
{
    QString text;
    appendTo(text);
    return text;
}

void DocumentTextElement::appendTo(QString& text) const
{
    if (_type == TextElementType::Character)
        text += QChar::requiresSurrogates(_value) ? QString::fromUcs4(&_value, 1) : expandLigature(QChar(_value));
    for (size_t i = 0; i < _children.size(); ++i) {
        if (i > 0)
            pad(text, levelBelow(_type));
        _children[i]->appendTo(text);
    }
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
    return findNearest(line, point, granularity, tolerance).node; // only its letters are worth a look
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
    const auto only = [&](const std::shared_ptr<const DocumentTextElement>& element) -> TextSelectionArgs {
        const auto meant = withoutSigns(element, selectionLine.midPoint());
        return {shared_from_this(), granularity, granularity, {meant->caretStart(), meant->caretEnd()}, {meant}};
    };
    for (const auto& element : selection.elements())
        if (!element->toString().trimmed().isEmpty())
            return only(element);
    // The gap between two words is as wide as a finger's aim: the nearer one is meant.
    const auto gap = selection.elements().front();
    const Point2D point = selectionLine.midPoint();
    std::shared_ptr<const DocumentTextElement> nearest;
    for (const auto& word : gap->parent() ? gap->parent()->children() : Children())
        if (word->type() == granularity && !word->toString().trimmed().isEmpty()
            && (!nearest || point.distanceTo(word->quad()) < point.distanceTo(nearest->quad())))
            nearest = word;
    return nearest ? only(nearest) : selection;
}
