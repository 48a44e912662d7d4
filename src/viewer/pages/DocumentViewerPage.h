#pragma once

#include <document/ElementChangeArgs.h>
#include <framework/Hold.h>
#include <framework/Range.h>
#include <viewer/pages/DocumentViewerBitmapLayer.h>
#include <viewer/pages/DocumentViewerPageSegment.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/pages/PageContent.h>
#include <viewer/pages/PagePlacement.h>
#include <viewer/surface/ViewerCanvas.h>

#include <QPointer>

class PageItem;

// What the viewer shows of one page: its place, its pictures, and the layers that tools draw on. There is one for each
// page of the document, so it is light until the page comes near the view.
//
// The pictures are the cells of a grid at the present scale. Cells of an older scale lie below them until they are
// there, and below all of them a small picture of the whole page.
class DocumentViewerPage : public IDocumentViewerPage, public std::enable_shared_from_this<DocumentViewerPage> {
public:
    // `resolution` is the number of pixels in a view unit.
    DocumentViewerPage(std::shared_ptr<DocumentCache> cache, std::shared_ptr<IPdfPage> page, double resolution);
    ~DocumentViewerPage() override;

    // The layout scale at which the page is shown.
    double scale() const { return _scale; }
    double resolution() const { return _resolution; }
    void setResolution(double resolution) { _resolution = resolution; } // drawn with the next view
    // How many pixels a page unit can have, from the smallest picture of the whole page to the closest view.
    const Range<double>& scaleRange() const { return _scaleRange; }
    void setScaleRange(const Range<double>& range) { _scaleRange = range; }

    // What can be touched on the page. It is read by itself as soon as somebody looks at the page for a moment.
    const std::shared_ptr<PageContent>& content();

    // How the page is drawn.
    void setIncludeAnnotations(bool include);
    void setHighlightForms(bool highlight);
    void setInvertColor(bool invert);
    void setOverlayMode(PageOverlayMode mode);

    // Whether the page can be drawn on: it is near the view. The two below refuse a page that is not ready.
    bool isDrawReady() const { return _container != nullptr; }
    bool isDrawnOn() const { return _suspension.has_value(); }
    std::shared_ptr<DocumentViewerBitmapLayer> activateSurface(float opacity = 1, bool isHighlightMode = false);
    std::shared_ptr<DocumentViewerVectorLayer> activatePath();
    // Shows a layer until it is cleared, or the page is drawn with what it became. While an active one is there, the
    // page neither scrolls nor zooms.
    void attach(std::shared_ptr<IDocumentViewerLayer> layer, bool isActive = true);
    void detach(const IDocumentViewerLayer& layer);
    // The layer stays, but is active no more.
    void release(const IDocumentViewerLayer& layer);
    // Shows an annotation that is about to be added, until the page is drawn with it.
    std::shared_ptr<IDocumentViewerLayer> preview(const DataAnnotationBase& record);

    // Lays an item over the page, with its origin at a place in page units; as there, its y axis points up. The caller
    // keeps the item.
    void attach(QQuickItem& element, const Point2D& place = {});
    void detach(QQuickItem& element);

    // Lays an item over a region of the page that `transform` has moved, upright for the reader, on the canvas above
    // all pages. It gets a size at which its texts and lines are sharp. Answers the way from its coordinates to the
    // canvas's. When the page moves, or comes back to the view, so does the item.
    Matrix2D place(QQuickItem& element, const Rectangle2D& pageBounds, const Matrix2D& transform = {});
    // The same for an item that covers a turned region and turns with it. Its units are the page's.
    void placeTurned(QQuickItem& element, const Rectangle2D& region, Angle regionRotation);
    void unplace(QQuickItem& element);
    // What a transformation in the coordinates of a placed item does to the page below: `placement` is the answer of
    // `place`. Without one, the item is as large as the page.
    Matrix2D computePageMatrix(const Matrix2D& itemMatrix, const std::optional<Matrix2D>& placement) const;
    // The size of an item that covers a turned region of the page upright, and the way from the item's coordinates to
    // the page's.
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
    // Done when the pictures of a region show what is there by now.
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
    double distance(const Rectangle2D& region) const; // from the view, in view units
    void updateLook();
    PictureLook pictureLook() const;

    bool isGridCurrent() const { return _grid.hasScale(_scale * _resolution); }
    void updateGrid();
    std::vector<QRect> cells(const Rectangle2D& region) const;
    std::vector<Segment> drawnCells() const;
    bool isCurrent(const Segment& segment) const { return segment != _background && segment->grid() == _grid; }
    Segment segmentAt(const QRect& cell);
    Segment createSegment(const PixelGrid& grid, const QRect& pixels);
    void onLoaded(const DocumentViewerPageSegment& loaded);
    template <class F> void dispose(F isObsolete);
    void refreshScreen();

    void ensureDrawReady(const char* operation);
    void lay(QQuickItem& element, const Matrix2D& toPage);
    void showPlaced() const;
    void showOverlay();
    std::vector<ShownLayer>::iterator findLayer(const IDocumentViewerLayer& layer);
    std::vector<ShownLayer>::iterator findLayerOf(const IPdfElement& annotation);
    void invalidate(const IDocumentViewerLayer& layer, const Rectangle2D& region);
    void layGround(const Rectangle2D& region);
    void commit(const IDocumentViewerLayer& layer, const QString& annotationId);
    void dropDrawnLayers();
    void updateSuspension();

    void awaitContent();
    static Task<> readContentSoon(std::weak_ptr<DocumentViewerPage> weak);
    void followPage();
    void onAnnotationsChanged(const ElementChangeArgs& change, quint64 revision);
    void onAdded(const ElementChangeArgs& change, quint64 revision);
    void onRemoved(const ElementChangeArgs& change);
    void reloadSignatures(const Rectangle2D& region);
    void reload(const Rectangle2D& region);
    void reloadAll(); // with what is to be seen now
    Task<> reloadWhenPenRests(Rectangle2D region);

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
    Rectangle2D _view; // what the window shows, in page units; may lie beside the page
    Rectangle2D _visiblePage;
    PageRenderMode _state = PageRenderMode::OutOfRange;
    double _scale = 0;
    double _reach = 0; // how far from the view there are pictures, in view units

    PixelGrid _grid;
    QRect _pixels; // of the whole page; empty until the first picture is wanted
    std::vector<Segment> _segments; // the lowest first
    Segment _background; // the first of them, if there is one
    std::vector<ShownLayer> _layers; // the lowest first
    std::shared_ptr<IDocumentViewerLayer> _gridLayer;
    std::optional<Hold> _suspension; // of scrolling and zooming

    std::shared_ptr<PageContent> _content;
    bool _isContentAwaited = false;

    std::optional<Subscription> _pageEvents;
    Rectangle2D _restingRegion; // is to be drawn again, but nobody would see a difference
    std::stop_source _rest{std::nostopstate};

    std::unique_ptr<PageItem> _container;
    std::vector<QPointer<QQuickItem>> _elements; // that lie over the page
    std::vector<PlacedElement> _placedElements; // that lie above all pages
    QPointer<ViewerCanvas> _canvas; // on which the page lies
};
