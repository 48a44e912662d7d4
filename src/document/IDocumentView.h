#pragma once

#include <framework/Event.h>
#include <geometry/Rectangle2D.h>

// A view of a document that can point something out on its pages.
class IDocumentView {
public:
    virtual ~IDocumentView() = default;

    // The highlight stays as long as the handle.
    virtual Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) = 0;
};
