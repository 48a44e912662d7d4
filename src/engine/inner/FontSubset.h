#pragma once

#include <engine/inner/Document.h>

#include <map>

namespace rudu::inner {

struct Glyph {
    QString text; // characters that the glyph represents
    double width = 0; // at a font size of 1
};
using Glyphs = std::map<int, Glyph>; // by glyph index

// Embeds a subset of the font with only these glyphs. Their indices in `glyphs` become the character codes. The
// complete font may have 20 MB. If the text is invisible (not `isVisible`), the glyphs have no outlines.
Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs, bool isVisible);

} // namespace rudu::inner
