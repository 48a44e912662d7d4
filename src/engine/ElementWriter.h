#pragma once

#include <engine/Element.h>
#include <engine/Page.h>

namespace rudu {

// Collects elements, in the order in which they are painted, and makes a form object or a part of a page of them.
class ElementWriter {
public:
    enum class Layer { Below, Above };

    explicit ElementWriter(PDFDoc& document);
    ~ElementWriter();
    ElementWriter(const ElementWriter&) = delete;
    ElementWriter& operator=(const ElementWriter&) = delete;

    // The element's state is its own: nothing of it reaches the next one.
    void write(const Element& element);

    // Both end the writing.
    Obj finishForm(const Rectangle2D& bounds, const Matrix2D& matrix = {});
    void finishOn(const Page& page, Layer layer = Layer::Above);

private:
    struct Content;
    std::unique_ptr<Content> _content;
};

} // namespace rudu
