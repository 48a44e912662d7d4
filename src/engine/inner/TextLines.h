#pragma once

#include <engine/inner/TextLayout.h>

#include <span>

namespace rudu::inner {

// A stretch along the baseline.
struct Span {
    double from = 0;
    double to = 0;
    double width() const { return to - from; }
    bool operator==(const Span&) const = default;
};

constexpr double cellGap = 0.8; // in letters' heights; what is narrower parts no columns and no cells of a table

// A fragment seen upright: its baseline runs to the right.
struct Piece {
    struct Glyph {
        const Letter* letter; // of the fragment
        Span place;
        double fontSize = 0;
        bool isBeforeBlank = false;
    };

    Rectangle2D box;
    double fontSize = 0;
    double firstBaseline = 0; // of the first letter that was drawn
    double lastBaseline = 0;
    std::vector<Glyph> glyphs; // all but the blanks
    bool isMixed = false; // some lie in the gaps of others
};
using Pieces = std::span<Piece>;

struct Line {
    Rectangle2D box;
    Span reach; // from where one begins to read it to its end
    double fontSize = 0;
    std::vector<TextWord> words;
    std::vector<Span> gaps; // as wide as between the cells of a table
};

// Of the values by their size; 0 without any.
double middle(std::vector<double> values);

// Nothing for a fragment without visible letters.
std::optional<Piece> makePiece(const TextFragment& fragment, double angle);

// Some programs draw all letters of a line that one font has, and then those of another into the gaps. These pieces
// become one.
void addPiece(std::vector<Piece>& pieces, Piece piece);

bool isRightToLeft(Pieces pieces);

// The lines of one column. Its pieces come from the top to the bottom.
std::vector<Line> joinLines(Pieces pieces);

} // namespace rudu::inner
