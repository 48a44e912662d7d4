#include <document/PageTextLayoutBuilder.h>

namespace {

void checkClosed(const DocumentTextElement::Ptr& node, const char* problem, const char* closingOperation)
{
    if (node)
        throw InvalidOperationError(QStringLiteral("%1 You must call %2() first.")
                .arg(QLatin1String(problem), QLatin1String(closingOperation)));
}

double height(const DocumentTextElement& line)
{
    return line.quad().normalize().rectangle.height();
}

// Returns the distance between the bottom of a line and the top of the next one, measured upright.
double gap(const DocumentTextElement& line, const DocumentTextElement& next)
{
    return std::abs(line.quad().normalize().rectangle.minY() - next.quad().normalize().rectangle.maxY());
}

// Splits a paragraph at gaps of more than twice the line height, because the engine may combine several paragraphs into
// one.
std::vector<DocumentTextElement::Children> splitLines(const DocumentTextElement::Children& lines)
{
    double highest = 0;
    for (const auto& line : lines)
        highest = std::max(highest, height(*line));

    std::vector<DocumentTextElement::Children> parts(1);
    for (const auto& line : lines) {
        if (!parts.back().empty() && gap(*parts.back().back(), *line) > 2 * highest)
            parts.emplace_back();
        parts.back().push_back(line);
    }
    return parts;
}

} // namespace

void PageTextLayoutBuilder::beginLine(int flowId, int paragraphId)
{
    checkClosed(_line, "A line is already active.", "commitLine");
    const bool isSameFlow = _flow && flowId == _flowId;
    if (_paragraph && !(isSameFlow && paragraphId == _paragraphId))
        commitParagraph();
    if (_flow && !isSameFlow)
        commitFlow();

    if (!_flow)
        _flow = DocumentTextElement::createUnder(_root);
    if (!_paragraph)
        _paragraph = DocumentTextElement::createUnder(_flow);
    _line = DocumentTextElement::createUnder(_paragraph);
    _flowId = flowId;
    _paragraphId = paragraphId;
}

void PageTextLayoutBuilder::beginWord()
{
    checkClosed(_word, "A word is already active.", "commitWord");
    _word = DocumentTextElement::createUnder(_line);
}

void PageTextLayoutBuilder::commitCharacter(const TextQuad2D& quad, char32_t value)
{
    _word->addChild(DocumentTextElement::createCharacter(_word, quad, value));
}

void PageTextLayoutBuilder::commitWord()
{
    _word->updateBounds();
    if (_previousWord)
        _line->addChild(DocumentTextElement::createSpace(_line, *_previousWord, *_word));
    _line->addChild(_word);
    _previousWord = std::exchange(_word, nullptr);
}

void PageTextLayoutBuilder::commitLine()
{
    checkClosed(_word, "A word is currently active.", "commitWord");
    _line->updateBounds();
    _paragraph->addChild(_line);
    _line = _previousWord = nullptr;
}

std::shared_ptr<const DocumentTextElement> PageTextLayoutBuilder::extractRoot()
{
    checkClosed(_line, "A line is currently active.", "commitLine");
    if (_paragraph) {
        commitParagraph();
        commitFlow();
    }
    _root->updateBounds();
    return _root;
}

void PageTextLayoutBuilder::commitParagraph()
{
    auto parts = splitLines(_paragraph->children());
    // The original node becomes the last part. It remains the `parent` of the lines in all parts.
    _paragraph->setChildren(std::move(parts.back()));
    parts.pop_back();
    for (auto& lines : parts) {
        auto paragraph = DocumentTextElement::createUnder(_flow);
        paragraph->setChildren(std::move(lines));
        paragraph->updateBounds();
        _flow->addChild(std::move(paragraph));
    }
    _paragraph->updateBounds();
    _flow->addChild(std::exchange(_paragraph, nullptr));
}

void PageTextLayoutBuilder::commitFlow()
{
    _flow->updateBounds();
    _root->addChild(std::exchange(_flow, nullptr));
}
