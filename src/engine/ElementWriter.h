#pragma once

#include <engine/Element.h>
#include <engine/Page.h>

namespace rudu {

// Writes elements in painting order, and creates a form XObject or page content from them.
class ElementWriter {
public:
    explicit ElementWriter(PDFDoc& document);
    ~ElementWriter();
    ElementWriter(const ElementWriter&) = delete;
    ElementWriter& operator=(const ElementWriter&) = delete;

    // The element's graphics state does not affect the following elements.
    void write(const Element& element);

    // Call one of these functions after writing all elements.
    Obj finishForm(const Rectangle2D& bounds, const Matrix2D& matrix = {});
    void finishOn(const Page& page); // above the existing content

private:
    struct Content;
    std::unique_ptr<Content> _content;
};

} // namespace rudu
