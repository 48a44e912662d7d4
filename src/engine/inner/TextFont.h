#pragma once

#include <engine/inner/Document.h>
#include <geometry/TextQuad2D.h>

namespace rudu::inner {

// A piece of a line in one font of the document, as the codes of its letters there.
struct TextRun {
    Obj font;
    QByteArray codes;
    Point2D shift; // from the end of the run before it, and above the baseline; at a font size of 1
};

struct EncodedLine {
    std::vector<TextRun> runs;
    double width = 0; // at a font size of 1
    QString text; // only where readers could not tell it by the order and the places of the letters
};

// Each line of the text in the font that stands in for the family, and in those that help out with letters which it
// lacks. All are embedded, so that the text looks the same everywhere.
std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family, bool isSeen);
double widthOfLine(const QString& line, const QString& family); // at a font size of 1
// That wide, and as far above and below the line as its letters reach.
Rectangle2D boundsOfLine(const QString& line, const QString& family);

// How much of the free space stands before a line, or how much of the line before its origin.
constexpr double shareBefore(CharacterAlignment alignment)
{
    return alignment == CharacterAlignment::Left ? 0 : alignment == CharacterAlignment::Center ? 0.5 : 1;
}

} // namespace rudu::inner
