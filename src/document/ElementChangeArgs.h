#pragma once

#include <document/IPdfObject.h>
#include <geometry/Point2D.h>

#include <vector>

class IPdfMeasure;

// The elements of a page that have changed, and the area to redraw. An `Update` with an empty region affects the whole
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
    // Extends the area to redraw. For an element that was moved or resized, add both the previous and the new bounds.
    void addRegion(const Rectangle2D& region) { _region = _region.unite(region); }

private:
    PageElementAction _action;
    std::vector<std::shared_ptr<IPdfElement>> _elements;
    Rectangle2D _region;
};

struct ElementMoveRequest {
    std::shared_ptr<IPdfElement> element;
    quint32 targetPage;
    // Distance by which the element is moved, after it was rotated to look the same on the target page.
    Point2D offset;
    int targetIndex; // z-order on the target page; negative for the top
    // Scale to restore when the move is undone. If it is null, a measured shape that moves to another page adopts the
    // scale at its new position, if the user has chosen one there.
    std::shared_ptr<const IPdfMeasure> measure = nullptr;
};
