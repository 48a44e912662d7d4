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
using BlobHold = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using FaceHold = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;

// One letter as it is drawn. Fonts that help out belong to MuPDF, which keeps them.
struct DrawnLetter {
    fz_font* font = nullptr;
    int glyph = 0;
    QString text; // what it stands for; empty for a part of the letter beside it
    double width = 0; // at a font size of 1, up to the next one
    Point2D shift; // from where it would stand by itself: marks lie above and below other letters
};

// The letters of a line from left to right, each from the font or from one that has it, in the forms and at the places
// that they have beside each other. Those that nobody sees stay as they are, for readers find them best so.
std::vector<DrawnLetter> lettersOf(const QString& line, fz_font* font, bool isSeen = true);

// Null for fonts that are no OpenType files.
FaceHold openFace(fz_font* font);
// The letters that the font has, by their glyphs. Empty for fonts that are no OpenType files.
std::unordered_map<int, char32_t> lettersIn(fz_font* font);

} // namespace rudu::inner
