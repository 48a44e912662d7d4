#pragma once

#include <document/ElementChangeArgs.h>
#include <framework/Range.h>
#include <framework/ScopedRelease.h>
#include <viewer/pages/DocumentViewerBitmapLayer.h>
#include <viewer/pages/DocumentViewerPageSegment.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/pages/PageContent.h>
#include <viewer/pages/PagePlacement.h>
#include <viewer/surface/ViewerCanvas.h>

#include <QPointer>

class PageItem;

// Shows a page in the viewer: its position, its tiles, and the layers on which tools draw. Exists for each page of the
// document. Pages far from the view have no tiles, to save memory.
//
// The tiles form a grid at the current scale. Until they are drawn, tiles of an older scale remain below them, and at
// the bottom a low-resolution image of the whole page.
class DocumentViewerPage : public IDocumentViewerPage, public std::enable_shared_from_this<DocumentViewerPage> {
public:
    // `resolution` is the device pixel ratio of the screen.
    DocumentViewerPage(std::shared_ptr<DocumentCache> cache, std::shared_ptr<IPdfPage> page, double resolution);
    ~DocumentViewerPage() override;

    // The layout scale at which the page is shown.
    double scale() const { return _scale; }
    double resolution() const { return _resolution; }
    void setResolution(double resolution) { _resolution = resolution; } // takes effect with the next `updateView`
    // Pixels per page unit. The minimum is the scale of the low-resolution image.
    const Range<double>& scaleRange() const { return _scaleRange; }
    void setScaleRange(const Range<double>& range) { _scaleRange = range; }

    // The annotations, measuring regions and text of the page. Loaded by the first call, or automatically when the page
    // has been visible for a moment.
    const std::shared_ptr<PageContent>& content();

    // How the page is drawn.
    void setIncludeAnnotations(bool include);
    void setHighlightForms(bool highlight);
    void setInvertColor(bool invert);
    void setOverlayMode(PageOverlayMode mode);

    // Whether tools can draw on the page, because it is near the view. Otherwise `activateSurface` and `activatePath`
    // throw.
    bool isDrawReady() const { return _container != nullptr; }
    bool hasActiveLayer() const { return _suspension.has_value(); }
    std::shared_ptr<DocumentViewerBitmapLayer> activateSurface(float opacity = 1, bool isHighlightMode = false);
    std::shared_ptr<DocumentViewerVectorLayer> activatePath();
    // Shows a layer until it is cleared, or until the page is drawn with the annotation that was created from it. While
    // a layer is active, the page neither scrolls nor zooms.
    void attach(std::shared_ptr<IDocumentViewerLayer> layer, bool isActive = true);
    void detach(const IDocumentViewerLayer& layer);
    // Makes a layer inactive, but keeps it visible.
    void release(const IDocumentViewerLayer& layer);
    // Shows an annotation that is about to be added, until the page is drawn with it.
    std::shared_ptr<IDocumentViewerLayer> preview(const DataAnnotationBase& record);

    // Places an item over the page, with its origin at a point in page units. The item uses page units as well, so its
    // y axis points up. The caller keeps the ownership.
    void attach(QQuickItem& element, const Point2D& place = {});
    void detach(QQuickItem& element);

    // Places an item over a region of the page, on the canvas above all pages. `transform` is applied to the region
    // first. The item is upright, even if the page has a `/Rotate` entry, and gets a size at which text and lines are
    // sharp. Returns the transform from item to canvas coordinates. The item follows the page when that is moved or
    // shown again.
    Matrix2D place(QQuickItem& element, const Rectangle2D& pageBounds, const Matrix2D& transform = {});
    // Like `place`, but for an item that covers a rotated region, and is rotated with it. The item uses page units.
    void placeRotated(QQuickItem& element, const Rectangle2D& region, Angle regionRotation);
    void unplace(QQuickItem& element);
    // Converts a transform from the coordinates of a placed item to page coordinates. `placement` is the result of
    // `place`. Without it, the item is as large as the page.
    Matrix2D computePageMatrix(const Matrix2D& itemMatrix, const std::optional<Matrix2D>& placement) const;
    // Returns the size of an item that covers a rotated region of the page, and the transform from item to page
    // coordinates.
    static std::pair<Dimensions, Matrix2D> decomposePageRegion(const Rectangle2D& region, Angle regionRotation);

    int pageNumber() const override { return _pageNumber; }
    void setPageNumber(int number) { _pageNumber = number; }
    const std::shared_ptr<IPdfPage>& page() const override { return _page; }
    Rectangle2D cropBounds() const override { return _page->cropBounds(); }
    const Matrix2D& screenMatrix() const override { return _placement.screenMatrix; }
    const Matrix2D& layoutMatrix() const override { return _placement.layoutMatrix; }
    const Rectangle2D& screenBounds() const override { return _placement.screenBounds; }
    Polygon2D pagePolygon() const override;
    PageRenderMode state() const override { return _state; }
    Rectangle2D visiblePage() const override { return _visiblePage; }
    QQuickItem* container() const override;

    void updatePosition(double offsetX, double offsetY, Angle rotation) override;
    void moveTo(const Point2D& corner) override { _placement.moveTo(corner); }
    void updateContainer(ViewerCanvas& canvas) override;
    void updateView(const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange,
        double scale) override;
    Task<> render(Rectangle2D region, bool isVisible) override;
    Task<> renderBackground() override;
    // Waits until the tiles in a region are up to date.
    Task<> drawn(const Rectangle2D& region) const;
    void disposeObsoleteSegments(double scale) override;
    void disposeBitmaps(bool includeBackground) override;

private:
    using Segment = std::shared_ptr<DocumentViewerPageSegment>;
    struct PlacedElement {
        QPointer<QQuickItem> item;
        Matrix2D toPage;
    };

    Rectangle2D toPage(const Rectangle2D& scaled) const;
    double distance(const Rectangle2D& region) const; // distance from the view, in device-independent pixels
    void updateStyle();
    DisplayStyle displayStyle() const;

    bool isGridCurrent() const { return _grid.hasScale(_scale * _resolution); }
    void updateGrid();
    std::vector<QRect> tiles(const Rectangle2D& region) const;
    std::vector<Segment> drawnTiles() const;
    bool isCurrent(const Segment& segment) const { return segment != _background && segment->grid() == _grid; }
    Segment segmentAt(const QRect& tile);
    Segment createSegment(const PixelGrid& grid, const QRect& pixels);
    void onLoaded(const DocumentViewerPageSegment& loaded);
    template <class F> void dispose(F isObsolete);
    void refreshScreen();

    void ensureDrawReady(const char* operation);
    void addOverlay(QQuickItem& element, const Matrix2D& toPage);
    void updateOverlays() const;
    void showOverlay();
    std::vector<ShownLayer>::iterator findLayer(const IDocumentViewerLayer& layer);
    std::vector<ShownLayer>::iterator findLayerOf(const IPdfElement& annotation);
    void invalidate(const IDocumentViewerLayer& layer, const Rectangle2D& region);
    void preparePlaceholders(const Rectangle2D& region);
    void commit(const IDocumentViewerLayer& layer, const QString& annotationId);
    void removeRenderedLayers();
    void updateSuspension();

    void loadContentIfVisible();
    static Task<> readContentSoon(std::weak_ptr<DocumentViewerPage> weak);
    void subscribeToPage();
    void onAnnotationsChanged(const ElementChangeArgs& change, quint64 revision);
    void onAdded(const ElementChangeArgs& change, quint64 revision);
    void onRemoved(const ElementChangeArgs& change);
    void reloadSignatures(const Rectangle2D& region);
    void reload(const Rectangle2D& region);
    void reloadAll(); // with the current options
    Task<> reloadAfterPause(Rectangle2D region);

    std::shared_ptr<DocumentCache> _cache;
    std::shared_ptr<IPdfPage> _page;
    int _pageNumber;
    double _resolution;
    Range<double> _scaleRange{0.2, 10};
    bool _includeAnnotations = true;
    bool _highlightForms = false;
    bool _invertColor = false;
    PageOverlayMode _overlayMode = PageOverlayMode::None;

    PagePlacement _placement;
    Rectangle2D _view; // visible area in page units; may lie outside of the page
    Rectangle2D _visiblePage;
    PageRenderMode _state = PageRenderMode::OutOfRange;
    double _scale = 0;
    double _maxTileDistance = 0; // maximum distance of tiles from the view, in device-independent pixels

    PixelGrid _grid;
    QRect _pixels; // area of the whole page, in pixels of the grid; empty until the first tile is needed
    std::vector<Segment> _segments; // in z-order, the lowest first
    Segment _background; // low-resolution image of the whole page, the first of the segments; may be null
    std::vector<ShownLayer> _layers; // in z-order, the lowest first
    std::shared_ptr<IDocumentViewerLayer> _gridLayer;
    std::optional<ScopedRelease> _suspension; // keeps scrolling and zooming disabled

    std::shared_ptr<PageContent> _content;
    bool _isContentRequested = false;

    std::optional<Subscription> _pageEvents;
    Rectangle2D _pendingRegion; // to be redrawn when the user pauses writing
    std::stop_source _pause{std::nostopstate};

    std::unique_ptr<PageItem> _container;
    std::vector<QPointer<QQuickItem>> _elements; // items over the page, in page units
    std::vector<PlacedElement> _placedElements; // items above all pages
    QPointer<ViewerCanvas> _canvas; // null until the page has been near the view
};
