#pragma once

#include <document/PageDestination.h>
#include <framework/Event.h>
#include <framework/Task.h>
#include <geometry/Rectangle2D.h>

// A view of a document: points something out on its pages, and holds what somebody is typing there.
class IDocumentView {
public:
    virtual ~IDocumentView() = default;

    // The highlight stays as long as the handle.
    virtual Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) = 0;

    // Scrolls to that place of a page if it does not show it yet; the zoom stays.
    virtual void showRegion(quint32 pageNumber, const Rectangle2D& region) = 0;

    // Whether any of it shows.
    virtual bool isInSight(quint32 /*pageNumber*/, const Rectangle2D& /*region*/) const { return true; }

    // What of the document is in the upper left corner. Page 0: nothing is shown yet.
    virtual PageDestination place() const { return {}; }

    // Somebody writes there, and has not lifted the pen yet.
    virtual bool isInStroke() const { return false; }

    // Ends what somebody is in the middle of drawing from point to point, or dragging. False when there is nothing.
    virtual bool breakOff() { return false; }

    // What is being typed or drawn goes into the document, as if the reader had ended it. Done when it is there; a
    // failure leaves the editor open. A view in which nobody types has nothing to do.
    virtual Task<> finishOpenEditors() { return completedTask(); }
    // The same, but the reader types on.
    virtual Task<> storeOpenEditors() { return finishOpenEditors(); }
};
