#pragma once

#include <framework/Task.h>
#include <viewer/layouts/IDocumentViewerLayout.h>
#include <viewer/layouts/PageRendering.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/surface/ViewerScroller.h>

#include <QTimer>

// A layout whose pages scroll. It follows the view, tells the pages how near they are, and has them drawn. Subclasses
// say where each page lies.
class DocumentViewerScrollBase : public IDocumentViewerLayout {
public:
    ~DocumentViewerScrollBase() override;

    ViewerScroller& scroller() { return _scroller; }
    // For a layout that shows one screen among others: the place of its view beside the screen that is shown. Fits its
    // pages anew.
    void updateOffset(const Rectangle2D& viewport, PageFitMode mode, bool useAnimation);
    // Begins at the top, at the scale and in the column of the screen that was read before.
    void readOn(double scale, double column) { changeView({column, 0}, scale, false); }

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
    void setCovered(double width) override;
    void setMargin(double width) override;
    Point2D limit(const Point2D& scrollOffset) const override { return _scroller.limit(scrollOffset, _scale); }
    Point2D nextScreen(int direction) const override;
    PageFitMode fitMode() const override { return _fitMode; }
    void setFitMode(PageFitMode mode) override;
    bool isFitted() const override;
    void beginFitted() override;

    void apply(Pages pages, PageFitMode mode) override;
    void apply() override;
    void update() override;
    void pageUp() override;
    void pageDown() override;
    // To a page by its place in this layout. That is its number, but for a layout that shows one screen among others.
    void showPage(int place, bool useAnimations) override;
    void goTo(int place, PageFitMode mode, bool useAnimations) override;
    void goTo(const Point2D& scrollOffset, bool useAnimations) override;
    void goTo(int place, const Rectangle2D& region, double padding, bool highlight) override;
    void goTo(int place, double scale, const Point2D& pagePoint, bool useAnimations) override;
    Point2D cornerOn(const IDocumentViewerPage& page) const override;
    void processDoubleTap(const PointerSample& tap) override;

    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const override;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromCanvasPoint(
        const Point2D& canvasPoint, bool isVisiblePagesOnly) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const override;

protected:
    explicit DocumentViewerScrollBase(bool isChild);

    // Places every page, and answers the size of the canvas at scale 1.
    virtual Dimensions applyLayout(const Pages& pages) = 0;
    // The pages that are fitted into the view together with this one.
    virtual std::vector<int> findPageIndicesInRow(int pageIndex) const = 0;
    virtual bool hasColumns() const { return false; } // pages stand side by side, but for a cover and a last one

private:
    struct View {
        Point2D offset;
        std::optional<double> scale;
        bool isFitted = false;
        std::optional<int> place = {}; // of the page that was gone to
    };

    void leave(IDocumentViewerPage& page);
    void changeView(const Point2D& offset, std::optional<double> scale, bool useAnimations,
        std::optional<int> place = std::nullopt);
    void onLoaded();
    void restore(const View& view);
    void onResized();
    bool keepsScale();
    bool isLow(const Rectangle2D& view) const;
    void fitAfterTyping();
    // Shows the page from its top on, or from another height of the canvas.
    void fit(int pageIndex, std::optional<double> top, bool useAnimations);
    void onViewChanged(const Rectangle2D& view, double scale);
    void updatePages(const Rectangle2D& viewport, double scale);
    void publish(const Rectangle2D& viewport, double scale, int ringsAhead);
    void reach(double scale);
    View fitPage(int pageIndex, const Rectangle2D& viewport, PageFitMode mode) const;
    void zoomTo(const Point2D& canvasPoint, double scale);
    void zoomInto(const Point2D& canvasPoint);
    void zoomToRegion(const IDocumentViewerPage& page, const Rectangle2D& region, double padding, bool highlight);
    Task<> zoomToLine(std::shared_ptr<IDocumentViewerPage> page, Point2D canvasPoint);
    void noteNear(double scaleBefore);

    int indexOf(int place) const; // of the nearest page that there is; the places start at 1
    const std::shared_ptr<IDocumentViewerPage>& pageOf(int pageNumber) const;
    Point2D canvasFromDocView(const Point2D& docViewPoint) const;

    const bool _isChild;
    ViewerScroller _scroller;
    PageRendering _rendering{_scroller.canvas()};
    std::vector<Subscription> _subscriptions;
    Pages _pages;

    Rectangle2D _currentView; // as the scroller has it
    bool _isUnderWay = false; // an animated jump was announced, and has not arrived
    Rectangle2D _viewport; // as last published
    Point2D _offset; // of a child among its neighbours
    double _scale = 1;
    double _smallestScale = 0.2; // to which one can zoom
    PageFitMode _fitMode = PageFitMode::FitWidth;
    ReadOnlySet<int> _visiblePages;
    int _currentPage = 0;
    // The row that was gone to, and where that has led: the current page lies there until somebody scrolls up or down,
    // or zooms while not all rows fit on the screen.
    struct Goal {
        std::vector<int> pageNumbers;
        double top = 0;
        double scale = 0;
        bool contains(int pageNumber) const { return std::ranges::find(pageNumbers, pageNumber) != pageNumbers.end(); }
    };
    Goal _goal;

    // What was asked for before there was a view: a page to fit, or an offset with a scale.
    std::optional<int> _startPage;
    std::optional<View> _startView;
    // What was last fitted, and the view that came of it.
    struct Fitted {
        int pageIndex;
        std::optional<double> top;
        Rectangle2D view;
        double scale;
    };
    std::optional<Fitted> _fitted;
    QTimer _typingPause; // since the keys were last on their way, after a page has kept its scale

    // The view that a double tap led to, and the scale that it came from.
    std::optional<std::pair<Rectangle2D, double>> _near;

    Pages _nearPages; // those that are not out of range
    bool _isScaleFinal = false; // a jump knows where it ends
    std::stop_source _life;
};
