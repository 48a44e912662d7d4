#pragma once

#include <engine/Element.h>
#include <engine/Page.h>

namespace rudu {

// Parses the content stream of a page, or of a form XObject such as an appearance stream, into elements in painting
// order. A nested form is a single element. The constructor reads everything, so later changes of the document have no
// effect.
class ElementReader {
public:
    explicit ElementReader(const Obj& form);
    explicit ElementReader(const Page& page);

    const std::vector<Element>& elements() const { return _elements; }
    // The reason why parsing stopped early, such as damaged content. Empty if there was no error.
    const QString& failure() const { return _failure; }

private:
    std::vector<Element> _elements;
    QString _failure;
};

} // namespace rudu
