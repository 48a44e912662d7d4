#pragma once

#include <framework/Task.h>
#include <viewer/layouts/IDocumentViewerLayout.h>
#include <viewer/layouts/PageRendering.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/surface/ViewerScroller.h>

#include <QTimer>

// Base class of layouts that scroll. Tracks the visible area, updates the state of the pages near it, and has them
// drawn. Subclasses position the pages.
class DocumentViewerScrollBase : public IDocumentViewerLayout {
public:
    ~DocumentViewerScrollBase() override;

    ViewerScroller& scroller() { return _scroller; }
    // Sets the position of this screen relative to the selected one, and fits its pages. Only for child layouts, each
    // of which shows one screen.
    void updateOffset(const Rectangle2D& viewport, PageFitMode mode, bool useAnimation);
    // Scrolls to the top, at the scale and horizontal position of the previous screen.
    void continueAtTop(double scale, double column) { changeView({column, 0}, scale, false); }

    QQuickItem& view() override { return _scroller; }
    PointerListener& navigation() override { return _scroller; }
    bool stop() override { return _scroller.stop(); }
    bool isSuspended() const override { return _scroller.isSuspended(); }
    Rectangle2D viewport() const override { return _viewport; }
    Rectangle2D extent() const override;
    ReadOnlySet<int> visiblePages() const override { return _visiblePages; }
    int currentPage() const override { return _currentPage; }
    double scale() const override { return _scale; }
    void setScale(double scale) override;
    Range<double> scaleRange() const override { return _scroller.zoomRange(); }
    void setScaleRange(const Range<double>& range) override;
    void setCoveredWidth(double width) override { _scroller.setCoveredWidth(width); }
    void setMargin(double width) override;
    Point2D limit(const Point2D& scrollOffset) const override { return _scroller.limit(scrollOffset, _scale); }
    Point2D nextScreen(int direction) const override;
    PageFitMode fitMode() const override { return _fitMode; }
    void setFitMode(PageFitMode mode) override;
    bool isFitted() const override;
    bool isTypedOn() const override;
    void beginFitted() override;

    void apply(Pages pages, PageFitMode mode) override;
    void apply() override;
    void update() override;
    // `position` is the position of a page in this layout, starting at 1. It is the page number, except in child
    // layouts.
    void showPage(int position, bool useAnimations) override;
    void goTo(int position, PageFitMode mode, bool useAnimations) override;
    void goTo(const Point2D& scrollOffset, bool useAnimations) override;
    void goTo(int position, const Rectangle2D& region, double padding, bool highlight) override;
    void goTo(int position, double scale, const Point2D& pagePoint, bool useAnimations) override;
    Point2D cornerOn(const IDocumentViewerPage& page) const override;
    void processDoubleTap(const PointerSample& tap) override;

    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const override;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromCanvasPoint(
        const Point2D& canvasPoint, bool isVisiblePagesOnly) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const override;

protected:
    explicit DocumentViewerScrollBase(bool isChild);

    // Positions all pages, and returns the size of the canvas at scale 1.
    virtual Dimensions applyLayout(const Pages& pages) = 0;
    // Returns the indices of the pages that are side by side with this one, including itself. They are fitted into the
    // view together.
    virtual std::vector<int> findPageIndicesInRow(int pageIndex) const = 0;
    // Whether pages are side by side. A cover or the last page may still stand alone.
    virtual bool hasColumns() const { return false; }

private:
    struct View {
        Point2D offset;
        std::optional<double> scale;
        bool isFitted = false;
        std::optional<int> position = {}; // position of the requested page
    };

    void unloadPage(IDocumentViewerPage& page);
    void changeView(const Point2D& offset, std::optional<double> scale, bool useAnimations,
        std::optional<int> position = std::nullopt);
    void onLoaded();
    void restore(const View& view);
    void onResized();
    bool keepsScale();
    bool hasLostHeight(const Rectangle2D& view) const;
    void fitAfterTyping();
    // Fits a page into the view. `top` is the vertical canvas position of the view, by default the top of the page.
    void fit(int pageIndex, std::optional<double> top, bool useAnimations);
    void onViewChanged(const Rectangle2D& view, double scale);
    void updatePages(const Rectangle2D& viewport, double scale);
    void reportViewport(const Rectangle2D& viewport, double scale, int ringsAhead);
    void extendZoomRange(double scale);
    View fitPage(int pageIndex, const Rectangle2D& viewport, PageFitMode mode) const;
    void zoomTo(const Point2D& canvasPoint, double scale);
    void zoomInto(const Point2D& canvasPoint);
    void zoomToRegion(const IDocumentViewerPage& page, const Rectangle2D& region, double padding, bool highlight);
    Task<> zoomToLine(std::shared_ptr<IDocumentViewerPage> page, Point2D canvasPoint);
    void rememberDoubleTapZoom(double scaleBefore);

    int indexOf(int position) const; // clamps to the existing pages; `position` starts at 1
    const std::shared_ptr<IDocumentViewerPage>& pageOf(int pageNumber) const;
    Point2D canvasFromDocView(const Point2D& docViewPoint) const;

    const bool _isChild;
    ViewerScroller _scroller;
    PageRendering _rendering{_scroller.canvas()};
    std::vector<Subscription> _subscriptions;
    Pages _pages;

    Rectangle2D _currentView; // view of the scroller; during a jump, its destination
    bool _isJumpReported = false; // an animated jump was reported, and has not ended yet
    Rectangle2D _viewport; // as last reported by `viewportChanged`
    Point2D _offset; // position of a child layout, relative to the selected screen
    double _scale = 1;
    double _smallestScale = 0.2; // minimum zoom, except for fitted pages
    PageFitMode _fitMode = PageFitMode::FitWidth;
    ReadOnlySet<int> _visiblePages;
    int _currentPage = 0;
    // The row of pages that was last navigated to, and the resulting view. The current page is one of this row until
    // the user scrolls vertically or zooms. Zooming does not count while all rows fit into the view.
    struct NavigationTarget {
        std::vector<int> pageNumbers;
        double top = 0;
        double scale = 0;
        bool contains(int pageNumber) const { return std::ranges::find(pageNumbers, pageNumber) != pageNumbers.end(); }
    };
    NavigationTarget _navigationTarget;

    // Requests from before the scroller was loaded: a page to fit, or an offset with a scale.
    std::optional<int> _startPage;
    std::optional<View> _startView;
    // The page that was last fitted, and the resulting view.
    struct Fitted {
        int pageIndex;
        std::optional<double> top;
        Rectangle2D view;
        double scale;
    };
    std::optional<Fitted> _fitted;
    QTimer _typingPause; // calls `fitAfterTyping` some time after a text field on a page has lost the focus

    // The view after the last double tap, and the scale before it.
    std::optional<std::pair<Rectangle2D, double>> _doubleTapZoom;

    Pages _nearPages; // pages that are not out of range
    bool _isScaleFinal = false; // the scale is not an intermediate step of zooming
    std::stop_source _lifetime;
};
