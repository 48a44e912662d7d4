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
// There are four spaces, all but the first with y down. A page point is in the page's own coordinates. A canvas point
// lies on the arrangement at scale 1. A viewport point lies on it at the current scale: the space of scroll offsets. A
// doc-view point is counted from the top left corner of what is visible.
class IDocumentViewerLayout {
public:
    using Pages = std::vector<std::shared_ptr<IDocumentViewerPage>>;

    virtual ~IDocumentViewerLayout() = default;

    // Free rotation of the pages; `apply()` carries it out.
    Angle rotation;
    // For layouts that keep pages ready by their number. The present ones go by the distance from the view.
    int intermediateThreshold = 1;
    int disposalThreshold = 3;

    // With the visible area in viewport points, and the scale.
    Event<IDocumentViewerLayout&, const Rectangle2D&, double> viewportChanged;
    Event<> suspensionChanged;
    Event<> drawn; // all that is seen of the pages

    // What the viewer shows; it lives as long as the layout.
    virtual QQuickItem& view() = 0;
    // Scrolls, zooms and turns pages by the pointers that nobody else wanted.
    virtual PointerListener& navigation() = 0;
    // Ends all movement: somebody touches the pages. Answers whether one could see any.
    virtual bool stop() = 0;
    // Somebody draws: the pages are to stay where they are.
    virtual bool isSuspended() const = 0;

    virtual Rectangle2D viewport() const = 0;
    virtual Rectangle2D extent() const = 0; // in viewport points
    // The nearest offset that the layout can scroll to.
    virtual Point2D limit(const Point2D& scrollOffset) const = 0;
    // The offset one screen further down (1) or up (-1). A page that fits the screen is not torn; of a larger one, the
    // line that the edge cuts comes again.
    virtual Point2D nextScreen(int direction) const = 0;
    // A panel lies over the left of the view: pages can be scrolled out from under it.
    double covered() const { return _covered; }
    virtual void setCovered(double width) { _covered = width; }
    // The menu's strip lies over the left edge: pages that fit beside it keep clear of it.
    virtual void setMargin(double width) = 0;
    virtual ReadOnlySet<int> visiblePages() const = 0;
    virtual int currentPage() const = 0;
    virtual double scale() const = 0;
    virtual void setScale(double scale) = 0;
    virtual Range<double> scaleRange() const = 0;
    virtual void setScaleRange(const Range<double>& range) = 0;
    virtual PageFitMode fitMode() const = 0;
    virtual void setFitMode(PageFitMode mode) = 0; // fits the current page, also when the mode is the same
    virtual bool isFitted() const = 0; // nobody has zoomed since
    // Before there is a view: the scale that it begins with came of fitting, maybe into a window of another size.
    virtual void beginFitted() = 0;

    // Takes the pages; those of an earlier call that are still among them stay as they are.
    virtual void apply(Pages pages, PageFitMode mode) = 0;
    // Places the same pages anew.
    virtual void apply() = 0;
    // Draws the visible pages anew, without delay.
    virtual void update() = 0;

    // One screen up or down.
    virtual void pageUp() = 0;
    virtual void pageDown() = 0;
    // For layouts of several screens: shows the screen that many further on, and whether one sees the pages turn.
    virtual void turn(int) { }
    virtual void setAnimatesTurns(bool) { }

    // Leads to the page as the current one is seen: at the zoom that the user chose, or fitted if this one is.
    virtual void showPage(int pageNumber, bool useAnimations) { goTo(pageNumber, fitMode(), useAnimations); }
    // Page numbers beyond the document lead to its end.
    virtual void goTo(int pageNumber, PageFitMode mode, bool useAnimations) = 0;
    virtual void goTo(const Point2D& scrollOffset, bool useAnimations) = 0; // a viewport point
    // Fills the view with a region of the page; a second call for the same region returns to the whole page.
    virtual void goTo(int pageNumber, const Rectangle2D& region, double padding, bool highlight) = 0;
    // Puts the page point at the top left corner of the view.
    virtual void goTo(int pageNumber, double scale, const Point2D& pagePoint, bool useAnimations) = 0;
    // The page point that is there, or would be if the page reached so far. During a jump, where that ends.
    virtual Point2D cornerOn(const IDocumentViewerPage& page) const = 0;
    // Zooms to the line of text under the finger, or towards the finger. In window coordinates.
    virtual void processDoubleTap(const PointerSample& tap) = 0;

    virtual Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const = 0;
    virtual Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const = 0;
    virtual std::shared_ptr<IDocumentViewerPage> getPageFromCanvasPoint(
        const Point2D& canvasPoint, bool isVisiblePagesOnly) const = 0;
    // Among the visible pages.
    virtual std::shared_ptr<IDocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const = 0;

private:
    double _covered = 0;
};
