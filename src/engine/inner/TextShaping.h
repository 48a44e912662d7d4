#pragma once

#include <engine/inner/Context.h>
#include <geometry/Point2D.h>

#include <harfbuzz/hb.h>
#include <QString>
#include <unordered_map>
#include <vector>

namespace rudu::inner {

template <auto destroy> struct Destroy {
    void operator()(auto* object) const { destroy(object); }
};
using BlobPtr = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using FacePtr = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;

// A glyph of a line of text. Fallback fonts are owned by MuPDF.
struct ShapedGlyph {
    fz_font* font = nullptr;
    int glyph = 0;
    QString text; // characters that the glyph represents; empty if the glyph next to it represents them
    double width = 0; // advance width at a font size of 1
    Point2D offset; // offset from the normal position, for example of combining marks
};

// Returns the glyphs of a line from left to right, with contextual forms and positions. Characters that the font lacks
// come from fallback fonts. Invisible text (not `isVisible`) keeps its default glyphs, because viewers can search it
// best that way.
std::vector<ShapedGlyph> shapeLine(const QString& line, fz_font* font, bool isVisible = true);

// Returns null if the font is not an OpenType file.
FacePtr openFace(fz_font* font);
// Returns the characters of the font by glyph index. Empty if the font is not an OpenType file.
std::unordered_map<int, char32_t> charactersByGlyph(fz_font* font);

} // namespace rudu::inner
