#pragma once

#include <engine/inner/Document.h>

#include <map>

namespace rudu::inner {

struct Glyph {
    QString text; // the characters that it represents
    double width = 0; // at a font size of 1
};
using Glyphs = std::map<int, Glyph>; // by glyph index

// Embeds a subset of the font with only these glyphs, which keep their indices. The complete font may have 20 MB. If
// the text is invisible (not `isVisible`), the glyphs have no outlines.
Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs, bool isVisible);

} // namespace rudu::inner
