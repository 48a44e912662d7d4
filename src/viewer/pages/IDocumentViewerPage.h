#pragma once

#include <document/IPdfPage.h>
#include <geometry/Polygon2D.h>

class QQuickItem;
class ViewerCanvas;

// How near a page is to what the viewer shows: nothing of it is kept, only its picture in the small, its tiles are made
// ahead, or it is on the screen.
enum class PageRenderMode { OutOfRange = 0, Virtualized = 1, InRange = 2, Visible = 3 };

// A page as layouts arrange it. Layout units are canvas points, with y down; scaled units are those times the scale.
class IDocumentViewerPage {
public:
    virtual ~IDocumentViewerPage() = default;

    virtual int pageNumber() const = 0;
    virtual const std::shared_ptr<IPdfPage>& page() const = 0; // null for the blank place beside a page
    virtual Rectangle2D cropBounds() const = 0; // page units

    // From page units to the turned page, and to its place on the canvas.
    virtual const Matrix2D& screenMatrix() const = 0;
    virtual const Matrix2D& layoutMatrix() const = 0;
    virtual const Rectangle2D& screenBounds() const = 0; // layout units
    virtual Polygon2D pagePolygon() const = 0; // its corners, in layout units

    virtual PageRenderMode state() const = 0;
    virtual Rectangle2D visiblePage() const = 0; // page units; empty unless it is visible
    // The page's item on the canvas, in page units; null while the page is far from the view. A page that a tool draws
    // on keeps it.
    virtual QQuickItem* container() const = 0;

    // Puts the upper left corner of the turned page there.
    virtual void updatePosition(double offsetX, double offsetY, Angle rotation) = 0;
    virtual void moveTo(const Point2D& corner) = 0; // the same for a page that was turned already
    // Makes, moves or removes the item, as position and state ask for.
    virtual void updateContainer(ViewerCanvas& canvas) = 0;
    // Finds the state. All ranges are in scaled units, the first one is what is visible. A page that stays out of range
    // is not told.
    virtual void updateView(
        const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange, double scale) = 0;

    // Draw what is missing of the page at the present scale, inside a region in scaled units. The tasks end when the
    // pictures are there, or with a CanceledError when they are no longer wanted.
    virtual Task<> render(Rectangle2D region, bool isVisible) = 0;
    virtual Task<> renderBackground() = 0;
    // Drops pictures of other scales.
    virtual void disposeObsoleteSegments(double scale) = 0;
    // Drops all pictures; without `includeBackground` the small one of the whole page stays.
    virtual void disposeBitmaps(bool includeBackground) = 0;
};
