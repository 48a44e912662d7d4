#pragma once

#include <engine/TextExtractor.h>

namespace rudu::inner {

struct Character {
    char32_t code = 0;
    TextQuad2D quad; // in page space
};

// Characters that were drawn one after the other on one baseline.
struct TextFragment {
    double angle = 0; // angle of the baseline, in degrees
    double fontSize = 0;
    Point2D start; // origin of the first character, on the baseline
    Point2D end; // origin of the last character
    std::vector<Character> characters; // including spaces
};

// Arranges text in reading order: column by column, headlines before their columns, and tables row by row. In the file,
// the text may be in any order.
std::vector<TextLine> arrange(const std::vector<TextFragment>& fragments);

} // namespace rudu::inner
