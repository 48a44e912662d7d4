#pragma once

#include <document/IPdfObject.h>
#include <geometry/Point2D.h>

#include <vector>

class IPdfMeasure;

// What changed on a page: the elements, and the area to draw again. An `Update` with an empty region means the whole
// page.
class ElementChangeArgs {
public:
    explicit ElementChangeArgs(PageElementAction action) : _action(action) { }

    PageElementAction action() const { return _action; }
    const std::vector<std::shared_ptr<IPdfElement>>& elements() const { return _elements; }
    const Rectangle2D& region() const { return _region; }

    void setRegion(const Rectangle2D& region) { _region = region; }
    void addElement(std::shared_ptr<IPdfElement> element);
    void addElements(const std::vector<std::shared_ptr<IPdfElement>>& elements);
    // Where something was before it changed belongs to the region too.
    void addRegion(const Rectangle2D& region) { _region = _region.unite(region); }

private:
    PageElementAction _action;
    std::vector<std::shared_ptr<IPdfElement>> _elements;
    Rectangle2D _region;
};

struct ElementMoveRequest {
    std::shared_ptr<IPdfElement> element;
    quint32 targetPage;
    Point2D offset; // behind the turn that keeps it upright on a page that is turned otherwise
    int targetIndex; // a negative one puts it on top
    std::shared_ptr<const IPdfMeasure> measure = nullptr; // that it had there before; none: another page's own scale
};
