#pragma once

#include <document/IPdfPage.h>
#include <geometry/Polygon2D.h>

class QQuickItem;
class ViewerCanvas;

// Distance of a page from the view, which determines its images: none, only one of low resolution, tiles that are drawn
// ahead, or visible tiles.
enum class PageRenderMode { OutOfRange = 0, Virtualized = 1, InRange = 2, Visible = 3 };

// A page, as the layouts use it. Layout units are canvas points, with y pointing down. Scaled units are layout units
// multiplied by the scale.
class IDocumentViewerPage {
public:
    virtual ~IDocumentViewerPage() = default;

    virtual int pageNumber() const = 0;
    virtual const std::shared_ptr<IPdfPage>& page() const = 0; // null for a placeholder next to a page
    virtual Rectangle2D cropBounds() const = 0; // page units

    virtual const Matrix2D& screenMatrix() const = 0; // from page units to the rotated page, without its position
    virtual const Matrix2D& layoutMatrix() const = 0; // from page units to canvas points
    virtual const Rectangle2D& screenBounds() const = 0; // layout units
    virtual Polygon2D pagePolygon() const = 0; // corners of the page, in layout units

    virtual PageRenderMode state() const = 0;
    virtual Rectangle2D visiblePage() const = 0; // visible part, in page units; may be empty
    // The page's item on the canvas, which uses page units. Null if the page is far from the view, unless a tool is
    // drawing on it.
    virtual QQuickItem* container() const = 0;

    // Rotates the page, and moves its top left corner to this point.
    virtual void updatePosition(double offsetX, double offsetY, Angle rotation) = 0;
    virtual void moveTo(const Point2D& corner) = 0; // keeps the rotation
    // Creates, moves or removes the `container`, depending on the position and the state of the page.
    virtual void updateContainer(ViewerCanvas& canvas) = 0;
    // Updates the state. `viewport` is the visible area. Other pages are `InRange` within `fieldRange`, and
    // `Virtualized` within `virtualRange`. All three are in scaled units. Not called for pages that stay out of range.
    virtual void updateView(
        const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange, double scale) = 0;

    // Draws the missing tiles in a region, which is in scaled units. The task finishes when they are complete, or fails
    // with a CanceledError if they are no longer needed.
    virtual Task<> render(Rectangle2D region, bool isVisible) = 0;
    // Draws the low-resolution image of the page. The task ends like that of `render`.
    virtual Task<> renderBackground() = 0;
    // Removes tiles of other scales.
    virtual void disposeObsoleteSegments(double scale) = 0;
    // Removes all tiles and, with `includeBackground`, the low-resolution image of the page.
    virtual void disposeBitmaps(bool includeBackground) = 0;
};
