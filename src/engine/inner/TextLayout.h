#pragma once

#include <engine/TextExtractor.h>

namespace rudu::inner {

struct Letter {
    char32_t code = 0;
    TextQuad2D quad; // in page space
};

// Letters that were drawn one after the other on one baseline.
struct TextFragment {
    double angle = 0; // of the baseline, in degrees
    double fontSize = 0;
    Point2D start; // of the first letter, on its baseline
    Point2D end; // and of the last
    std::vector<Letter> letters; // spaces among them
};

// Files draw text in any order. This finds the one in which it is read: columns one after the other, a headline above
// its columns, the cells of a table row by row.
std::vector<TextLine> arrange(const std::vector<TextFragment>& fragments);

} // namespace rudu::inner
