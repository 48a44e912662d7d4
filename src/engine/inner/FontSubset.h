#pragma once

#include <engine/inner/Document.h>

#include <map>

namespace rudu::inner {

// By their number in the font, with the text that each stands for.
using Glyphs = std::map<int, QString>;

// Embeds a font with nothing but these glyphs, which keep their numbers. The whole font may have 20 MB.
Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs);

} // namespace rudu::inner
