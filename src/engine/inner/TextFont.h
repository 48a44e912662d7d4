#pragma once

#include <engine/inner/Document.h>
#include <geometry/TextQuad2D.h>

namespace rudu::inner {

// Part of a line in a single font, as character codes of that font.
struct TextRun {
    Obj font;
    QByteArray codes;
    Point2D offset; // distance from the end of the previous run, and height above the baseline; at a font size of 1
};

struct EncodedLine {
    std::vector<TextRun> runs;
    double width = 0; // at a font size of 1
    QString text; // for /ActualText; empty if viewers can derive it from the glyphs
};

// Encodes each line of the text in a substitute for the font family, and in fallback fonts for characters that it
// lacks. Embeds these fonts, so that the text looks the same everywhere.
std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family, bool isVisible);
double widthOfLine(const QString& line, const QString& family); // at a font size of 1
// Returns a rectangle as wide as the line, and as high as its glyphs extend above and below the baseline.
Rectangle2D boundsOfLine(const QString& line, const QString& family);

// Returns where the origin of aligned text is, as a fraction of the width of its line or text box: 0 is the left edge.
constexpr double leftFraction(CharacterAlignment alignment)
{
    return alignment == CharacterAlignment::Left ? 0 : alignment == CharacterAlignment::Center ? 0.5 : 1;
}

} // namespace rudu::inner
