#pragma once

#include <engine/Element.h>
#include <engine/Page.h>

namespace rudu {

// The elements of a form object (an annotation's appearance) or a page, in the order in which they are painted. What
// stands in a form inside of it is not among them. They are read at once: later changes of the document do not show.
class ElementReader {
public:
    explicit ElementReader(const Obj& form);
    explicit ElementReader(const Page& page);

    const std::vector<Element>& elements() const { return _elements; }
    // A damaged place ends the reading: what stood before it is here, and this tells what was wrong.
    const QString& failure() const { return _failure; }

private:
    std::vector<Element> _elements;
    QString _failure;
};

} // namespace rudu
