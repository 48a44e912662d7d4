#pragma once

#include <document/DocumentTextElement.h>

#include <optional>

// Makes the text tree of one page from the lines that the engine finds, in reading order: for each line `beginLine`,
// for each of its words `beginWord`, `commitCharacter` …, `commitWord`, then `commitLine`; at the end `extractRoot`.
class PageTextLayoutBuilder {
public:
    explicit PageTextLayoutBuilder(std::shared_ptr<IPdfPage> page)
        : _root(DocumentTextElement::createPage(std::move(page)))
    {
    }

    // A line with other ids than the one before begins a new flow or paragraph.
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
    DocumentTextElement::Ptr _previousWord; // of the same line
    int _flowId = 0;
    int _paragraphId = 0;
};
