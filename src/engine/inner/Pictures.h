#pragma once

#include <engine/Image.h>
#include <engine/inner/Context.h>

namespace rudu::inner {

struct Pictures {
    // Takes a picture file into the document.
    static Image embed(PDFDoc& document, const QByteArray& file);
    static Image embed(PDFDoc& document, fz_image& image);
    // All pages of a fax or a scan. Any other picture is one.
    static std::vector<Image> embedPages(PDFDoc& document, const QByteArray& file);
    // One that a content stream paints; the object is null when the picture stands in the stream itself.
    static Image make(fz_image* borrowed, const Obj& object);
    // Its object in this document, a copy if it comes from elsewhere.
    static Obj objectIn(PDFDoc& document, const Image& image);

    static fz_image* raw(const Image& image) { return static_cast<fz_image*>(image._image.get()); }
};

} // namespace rudu::inner
