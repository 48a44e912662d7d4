#pragma once

#include <engine/Page.h>

namespace rudu {

struct TextWord {
    QString text; // ligatures are one character
    std::vector<TextQuad2D> quads; // one for each character, in page space
};

struct TextLine {
    // Lines that follow each other in one column share a flow; within it, those of one paragraph share that.
    int flowId = 0;
    int paragraphId = 0;
    std::vector<TextWord> words;
};

// The text that is to be seen on a page, in the order in which one reads it. Annotations and form fields are not part
// of it.
class TextExtractor {
public:
    explicit TextExtractor(const Page& page);

    const std::vector<TextLine>& lines() const { return _lines; }

private:
    std::vector<TextLine> _lines;
};

} // namespace rudu
