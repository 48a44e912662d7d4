#pragma once

#include <engine/inner/Document.h>

#include <map>

namespace rudu::inner {

struct Glyph {
    QString text; // what it stands for
    double width = 0; // at a font size of 1
};
using Glyphs = std::map<int, Glyph>; // by their number in the font

// Embeds a font with nothing but these glyphs, which keep their numbers. The whole font may have 20 MB.
Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs, bool isSeen);

} // namespace rudu::inner
