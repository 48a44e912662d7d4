#pragma once

#include <framework/Event.h>
#include <geometry/Rectangle2D.h>

class QPainter;

// A drawing on one page of the viewer, painted into the page's tiles: ink under the pen, a shape being dragged, the
// lines of the paper. All coordinates are the page's.
class IDocumentViewerLayer {
public:
    virtual ~IDocumentViewerLayer() = default;

    const Rectangle2D& bounds() const { return _bounds; }

    // Shows what was changed in that region; an empty one stands for the whole layer.
    virtual void apply(const Rectangle2D& region = {}) { invalidated(*this, region); }
    // The drawing is final. With the id of an annotation that is about to be added it stays on the page until the page
    // has been drawn with that annotation, or the annotation is removed; without, until the page is drawn with its
    // next change.
    void commit(const QString& annotationId = {}) { committed(*this, annotationId); }
    // Takes the drawing back, also after `commit`: when the annotation could not be added.
    void clear() { cleared(*this); }

    // Paints what the layer shows inside `targetBounds`. The painter works in page coordinates, `targetScale` is the
    // size of a page unit in pixels, and what is painted already is the page below.
    virtual void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) = 0;

    Event<IDocumentViewerLayer&, const Rectangle2D&> invalidated;
    Event<IDocumentViewerLayer&, const QString&> committed;
    Event<IDocumentViewerLayer&> cleared;
    // With the old and the new bounds.
    Event<IDocumentViewerLayer&, const Rectangle2D&, const Rectangle2D&> boundsChanged;

protected:
    void setBounds(const Rectangle2D& bounds)
    {
        if (const auto old = std::exchange(_bounds, bounds); !(old == bounds))
            boundsChanged(*this, old, bounds);
    }

private:
    Rectangle2D _bounds;
};
