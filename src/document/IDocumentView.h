#pragma once

#include <document/PageDestination.h>
#include <framework/Event.h>
#include <framework/Task.h>
#include <geometry/Rectangle2D.h>

// A view of a document. Scrolls to regions and highlights them, and contains the editors in which the user types.
class IDocumentView {
public:
    virtual ~IDocumentView() = default;

    // Highlights a region of a page until the returned subscription is destroyed.
    virtual Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) = 0;

    // Scrolls to this region of a page, unless it is visible. Keeps the zoom that the user has chosen.
    virtual void showRegion(quint32 pageNumber, const Rectangle2D& region) = 0;

    // Whether any part of the region is visible.
    virtual bool isRegionVisible(quint32 /*pageNumber*/, const Rectangle2D& /*region*/) const { return true; }

    // Returns the part of a page that is in the view and not covered by a panel, in page coordinates. Empty if there is
    // no such part.
    virtual Rectangle2D visiblePart(quint32 /*pageNumber*/) const { return {}; }

    // Returns the document position that is in the upper left corner of the view. Its page number is 0 if nothing is
    // displayed yet.
    virtual PageDestination place() const { return {}; }

    virtual bool isInStroke() const { return false; }

    // Cancels a shape that the user is drawing point by point, or a drag. Returns false if there is neither.
    virtual bool cancelInteraction() { return false; }

    // Ends the current stroke, and writes it and the text of open form fields to the document. The form fields stay
    // open. Completes when everything is in the document. Views that cannot edit do not override this.
    virtual Task<> finishOpenEditors() { return completedTask(); }
    // Like `finishOpenEditors`, but must not interrupt a stroke. Views in which the user can draw override this.
    virtual Task<> commitOpenEditors() { return finishOpenEditors(); }
};
