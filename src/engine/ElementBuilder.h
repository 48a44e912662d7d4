#pragma once

#include <engine/Element.h>

namespace rudu {

// Creates elements for an `ElementWriter`. Set their graphics state, fill and stroke afterwards.
class ElementBuilder {
public:
    explicit ElementBuilder(PDFDoc& document);

    Element createPath(PathGeometry2D path) const;
    // `file` is an image file in any common format. The element has its lower left corner at (0, 0), and a size of one
    // point per pixel. The document stores the image once, even if the element is written several times.
    Element createImage(const QByteArray& file) const;
    // Returns an element for each page of a TIFF file, or a single one for other formats. Their size is
    // `Image::sizeOnPaper`.
    std::vector<Element> createImagePages(const QByteArray& file) const;
    Element createText(const QString& text, const QString& fontFamily, double fontSize) const;

private:
    std::shared_ptr<PDFDoc> _document;
};

} // namespace rudu
