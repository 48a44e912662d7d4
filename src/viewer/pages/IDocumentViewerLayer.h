#pragma once

#include <framework/Event.h>
#include <geometry/Rectangle2D.h>

class QPainter;

// A layer that is painted over the tiles of a page: ink under the pen, a shape that is being drawn, or the lines of
// ruled paper. Uses page coordinates.
class IDocumentViewerLayer {
public:
    virtual ~IDocumentViewerLayer() = default;

    const Rectangle2D& bounds() const { return _bounds; }

    // Updates a region on the screen, by default the whole layer.
    virtual void apply(const Rectangle2D& region = {}) { invalidated(*this, region); }
    // Marks the drawing as final. If `annotationId` is the id of an annotation that is about to be added, the layer
    // stays until the page is drawn with that annotation, or until the annotation is removed. Without an id, the layer
    // stays until the page is drawn after its next change.
    void commit(const QString& annotationId = {}) { committed(*this, annotationId); }
    // Removes the drawing. Also possible after `commit`, if the annotation could not be added.
    void clear() { cleared(*this); }

    // Paints the layer inside `targetBounds`, over the page that was already painted. The painter uses page
    // coordinates. `targetScale` is the number of pixels per page unit.
    virtual void drawTo(QPainter& painter, const Rectangle2D& targetBounds, double targetScale) = 0;

    Event<IDocumentViewerLayer&, const Rectangle2D&> invalidated;
    Event<IDocumentViewerLayer&, const QString&> committed;
    Event<IDocumentViewerLayer&> cleared;
    // Emitted with the old bounds and the new ones.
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
