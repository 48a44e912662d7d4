#pragma once

#include <engine/inner/ReadingOrder.h>

#include <span>

namespace rudu::inner {

// A range along the baseline.
struct Span {
    double from = 0;
    double to = 0;
    double width() const { return to - from; }
    bool operator==(const Span&) const = default;
};

constexpr double cellGap = 0.8; // minimum distance between columns or table cells, in font sizes

// A TextFragment, rotated so that its baseline is horizontal.
struct Piece {
    struct Glyph {
        const Character* character; // owned by the fragment
        Span range;
        double fontSize = 0;
        bool isBeforeSpace = false;
    };

    Rectangle2D box;
    double fontSize = 0;
    double firstBaseline = 0; // baseline of the character that was drawn first
    double lastBaseline = 0;
    std::vector<Glyph> glyphs; // without spaces
    bool isInterleaved = false; // some glyphs were drawn into gaps between others
};
using Pieces = std::span<Piece>;

struct Line {
    Rectangle2D box;
    Span extent; // from start to end in reading direction; negative for right-to-left text
    double fontSize = 0;
    std::vector<TextWord> words;
    std::vector<Span> gaps; // wide enough to separate table cells
};

bool isRightToLeftLetter(char32_t code);

// Returns the median; 0 if there are no values.
double median(std::vector<double> values);

// Returns nothing if the fragment has no visible characters.
std::optional<Piece> makePiece(const TextFragment& fragment, double angle);

// Adds a piece, and merges it with others on the same line if necessary. Some software first draws all characters in
// one font, and then those in another font into the gaps.
void addPiece(std::vector<Piece>& pieces, Piece piece);

bool isRightToLeft(Pieces pieces);

// Returns the lines of a column. The pieces must be sorted from top to bottom.
std::vector<Line> joinLines(Pieces pieces);

} // namespace rudu::inner
