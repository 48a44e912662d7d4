#include <document/ElementChangeArgs.h>

void ElementChangeArgs::addElement(std::shared_ptr<IPdfElement> element)
{
    addRegion(element->bounds());
    _elements.push_back(std::move(element));
}

void ElementChangeArgs::addElements(const std::vector<std::shared_ptr<IPdfElement>>& elements)
{
    for (const auto& element : elements)
        addElement(element);
}
