#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// A piece of a line in one font of the document, as the codes of its letters there.
struct TextRun {
    Obj font;
    QByteArray codes;
};

// The font that stands in for a family, and those that help out with letters which it lacks. They are embedded, each
// once in a document, so that the text looks the same everywhere.
class TextFont {
public:
    TextFont(PDFDoc& document, const QString& family);

    std::vector<TextRun> encode(const QString& line) const;

private:
    PDFDoc& _document;
    std::unique_ptr<fz_font, Drop<fz_drop_font>> _font;
};

} // namespace rudu::inner
