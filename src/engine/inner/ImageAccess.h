#pragma once

#include <engine/Image.h>
#include <engine/inner/Context.h>

namespace rudu::inner {

struct ImageAccess {
    static Image embed(PDFDoc& document, const QByteArray& file);
    static Image embed(PDFDoc& document, fz_image& image);
    // Embeds each page of a TIFF file, or the single image of other formats.
    static std::vector<Image> embedPages(PDFDoc& document, const QByteArray& file);
    // Wraps an image that a content stream draws. `object` is null for an inline image.
    static Image make(fz_image* borrowed, const Obj& object);
    // Returns the object of the image in this document. Adds the image first if it is inline or belongs to another
    // document.
    static Obj objectIn(PDFDoc& document, const Image& image);

    static fz_image* raw(const Image& image) { return static_cast<fz_image*>(image._image.get()); }
};

} // namespace rudu::inner
