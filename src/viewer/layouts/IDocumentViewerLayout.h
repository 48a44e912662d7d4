#pragma once

#include <document/DocumentEnums.h>
#include <framework/Event.h>
#include <framework/Range.h>
#include <framework/ReadOnlySet.h>
#include <geometry/Matrix2D.h>
#include <geometry/Rectangle2D.h>
#include <toolkit/PointerHub.h>

class IDocumentViewerPage;

// Arranges the pages of a document on a surface that scrolls and zooms, and knows what is visible.
//
// There are four coordinate systems. In all but the first, y points down.
//     page point      the page's own coordinates
//     canvas point    position in the layout at scale 1
//     viewport point  position in the layout at the current scale, also used for scroll offsets
//     doc-view point  position relative to the top left corner of the visible area
class IDocumentViewerLayout {
public:
    using Pages = std::vector<std::shared_ptr<IDocumentViewerPage>>;

    virtual ~IDocumentViewerLayout() = default;

    // Rotation of all pages by any angle. Takes effect with `apply()`.
    Angle rotation;
    // For layouts that decide by page number which pages to prepare. The current layouts ignore both thresholds, and
    // decide by the distance from the view.
    int intermediateThreshold = 1;
    int disposalThreshold = 3;

    // Emitted after scrolling and zooming, with the visible area in viewport points and the scale.
    Event<IDocumentViewerLayout&, const Rectangle2D&, double> viewportChanged;
    Event<> suspensionChanged;
    Event<> drawn; // all visible parts of the pages are drawn

    // The item that shows the pages. Exists as long as the layout.
    virtual QQuickItem& view() = 0;
    // Scrolls, zooms and turns pages. Receives the pointers that no handler has consumed.
    virtual PointerListener& navigation() = 0;
    // Stops all movement. Returns whether there was any visible movement.
    virtual bool stop() = 0;
    // Whether scrolling and zooming are suspended, because the user is drawing.
    virtual bool isSuspended() const = 0;

    virtual Rectangle2D viewport() const = 0;
    virtual Rectangle2D extent() const = 0; // area that can be scrolled, in viewport points
    // The nearest offset that the layout can scroll to.
    virtual Point2D limit(const Point2D& scrollOffset) const = 0;
    // Returns the offset one screen further down (1) or up (-1). Does not split a page that fits the view. On a larger
    // page, consecutive screens overlap by about a line of text, because the edge may cut through a line.
    virtual Point2D nextScreen(int direction) const = 0;
    // Width of a panel that covers the left part of the view. Pages can be scrolled out from under it.
    virtual void setCoveredWidth(double width) = 0;
    // Width of the menu that covers the left edge. Pages that fit next to the menu are not placed under it.
    virtual void setMargin(double width) = 0;
    virtual ReadOnlySet<int> visiblePages() const = 0;
    virtual int currentPage() const = 0;
    virtual double scale() const = 0;
    virtual void setScale(double scale) = 0;
    virtual Range<double> scaleRange() const = 0;
    virtual void setScaleRange(const Range<double>& range) = 0;
    virtual PageFitMode fitMode() const = 0;
    virtual void setFitMode(PageFitMode mode) = 0; // fits the current page, also when the mode is the same
    virtual bool isFitted() const = 0; // false after the user has zoomed
    // Whether the user is typing on a page, or has just stopped and the on-screen keyboard is still open.
    virtual bool isTypedOn() const = 0;
    // Marks the initial scale as the result of fitting the page. When the view is loaded, the page is then fitted
    // again, because the window may have another size. Does nothing after that.
    virtual void beginFitted() = 0;

    // Replaces the pages. The new ones may include pages of an earlier call.
    virtual void apply(Pages pages, PageFitMode mode) = 0;
    // Positions the existing pages again, for example after a change of `rotation`.
    virtual void apply() = 0;
    // Renders the visible pages without the usual delay.
    virtual void update() = 0;

    // Scroll by the height of the view.
    void pageUp() { goTo(viewport().start() - Point2D(0, viewport().height()), true); }
    void pageDown() { goTo(viewport().start() + Point2D(0, viewport().height()), true); }
    // Goes forward by this number of screens, or back if it is negative. Does nothing in layouts that show all pages on
    // one canvas.
    virtual void turnPages(int) { }
    virtual void setAnimatesTurns(bool) { } // enables the animation of `turnPages`

    // Goes to a page. Keeps the zoom that the user has chosen, or fits the page if the current one is fitted.
    virtual void showPage(int pageNumber, bool useAnimations) = 0;
    // Goes to a page and fits it.
    virtual void goTo(int pageNumber, PageFitMode mode, bool useAnimations) = 0;
    virtual void goTo(const Point2D& scrollOffset, bool useAnimations) = 0; // a viewport point
    // Zooms to a region of a page. If the view already has that scale, returns to the whole page.
    virtual void goTo(int pageNumber, const Rectangle2D& region, double padding, bool highlight) = 0;
    // Moves a page point to the top left corner of the view.
    virtual void goTo(int pageNumber, double scale, const Point2D& pagePoint, bool useAnimations) = 0;
    // Returns the page point at the top left corner of the view, which may lie outside of the page. During a jump, the
    // point at its destination.
    virtual Point2D cornerOn(const IDocumentViewerPage& page) const = 0;
    // Zooms to the line of text under the finger, or around the finger if there is no text. `tap` is in window
    // coordinates.
    virtual void processDoubleTap(const PointerSample& tap) = 0;

    virtual Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const = 0;
    virtual Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const = 0;
    virtual std::shared_ptr<IDocumentViewerPage> getPageFromCanvasPoint(
        const Point2D& canvasPoint, bool isVisiblePagesOnly) const = 0;
    // Searches the visible pages only.
    virtual std::shared_ptr<IDocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const = 0;
};
