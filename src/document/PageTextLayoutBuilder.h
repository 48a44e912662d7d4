#pragma once

#include <document/DocumentTextElement.h>

#include <optional>

// Builds the text tree of a page from the lines that the engine finds, in reading order. For each line, call
// `beginLine`; for each of its words `beginWord`, `commitCharacter` for each character, and `commitWord`; then
// `commitLine`. Finally, call `extractRoot`.
class PageTextLayoutBuilder {
public:
    explicit PageTextLayoutBuilder(std::shared_ptr<IPdfPage> page)
        : _root(DocumentTextElement::createPage(std::move(page)))
    {
    }

    // Begins a new flow or paragraph if its id differs from that of the previous line.
    void beginLine(int flowId, int paragraphId);
    void beginWord();
    void commitCharacter(const TextQuad2D& quad, char32_t value);
    void commitWord();
    void commitLine();
    std::shared_ptr<const DocumentTextElement> extractRoot();

private:
    void commitParagraph();
    void commitFlow();

    DocumentTextElement::Ptr _root;
    DocumentTextElement::Ptr _flow;
    DocumentTextElement::Ptr _paragraph;
    DocumentTextElement::Ptr _line;
    DocumentTextElement::Ptr _word;
    DocumentTextElement::Ptr _previousWord; // null at the start of a line
    int _flowId = 0;
    int _paragraphId = 0;
};
