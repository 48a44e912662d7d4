#pragma once

#include <engine/Image.h>
#include <engine/inner/Context.h>

namespace rudu::inner {

struct ImageAccess {
    static Image embed(PDFDoc& document, const QByteArray& file);
    static Image embed(PDFDoc& document, fz_image& image);
    // Embeds each page of an image file, such as a fax or a scan. Other image files have a single page.
    static std::vector<Image> embedPages(PDFDoc& document, const QByteArray& file);
    // Wraps an image that a content stream draws. `object` is null for an inline image.
    static Image make(fz_image* borrowed, const Obj& object);
    // Returns the object of the image in this document. Copies it if it belongs to another document.
    static Obj objectIn(PDFDoc& document, const Image& image);

    static fz_image* raw(const Image& image) { return static_cast<fz_image*>(image._image.get()); }
};

} // namespace rudu::inner
