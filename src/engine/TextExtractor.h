#pragma once

#include <engine/Page.h>

namespace rudu {

struct TextWord {
    QString text; // ligatures are one character
    std::vector<TextQuad2D> quads; // one for each character, in page space
};

struct TextLine {
    // Consecutive lines of a column have the same `flowId`, and within it, those of a paragraph the same `paragraphId`.
    int flowId = 0;
    int paragraphId = 0;
    std::vector<TextWord> words;
};

// Extracts the text of a page in reading order. Excludes annotations, form fields, and text outside of the crop box.
class TextExtractor {
public:
    explicit TextExtractor(const Page& page);

    const std::vector<TextLine>& lines() const { return _lines; }

private:
    std::vector<TextLine> _lines;
};

} // namespace rudu
