#pragma once

#include <engine/inner/Context.h>

#include <harfbuzz/hb.h>
#include <QString>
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
    QString text; // what it stands for
    double width = 0; // at a font size of 1
};

// The letters of a line from left to right, each from the font or from one that has it. Arabic ones are joined.
std::vector<DrawnLetter> lettersOf(const QString& line, fz_font* font);

// Null for fonts that are no OpenType files.
FaceHold openFace(fz_font* font);

} // namespace rudu::inner
