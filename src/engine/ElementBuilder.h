#pragma once

#include <engine/Element.h>

namespace rudu {

// Makes the elements that an `ElementWriter` writes. State and paint are set on the element afterwards.
class ElementBuilder {
public:
    explicit ElementBuilder(PDFDoc& document);

    Element createPath(PathGeometry2D path) const;
    // `file` is a picture in any usual format. It enters the document once, however often the element is written, and
    // covers the box.
    Element createImage(const QByteArray& file, const Rectangle2D& box) const;
    // The same with its lower left corner at (0, 0) and one point for each pixel.
    Element createImage(const QByteArray& file) const;
    // Each page of a fax or a scan, or the one picture, as large as on paper.
    std::vector<Element> createSheets(const QByteArray& file) const;
    Element createText(const QString& text, const QString& fontFamily, double fontSize) const;

private:
    std::shared_ptr<PDFDoc> _document;
};

} // namespace rudu
