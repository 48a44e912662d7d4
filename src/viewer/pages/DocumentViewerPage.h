#pragma once

#include <viewer/pages/DocumentViewerBitmapLayer.h>
#include <viewer/pages/DocumentViewerVectorLayer.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/pages/PagePlacement.h>

#include <QPointer>

class DocumentViewer;

// What the viewer shows of one page: its place, its tiles, and the layers that tools draw on. There is one for each
// page of the document, so it is light until the page comes near the view.
class DocumentViewerPage : public IDocumentViewerPage {
public:
    // `minScale` is the scale of the small picture of the whole page, `resolution` the number of pixels in a view unit.
    DocumentViewerPage(DocumentViewer& viewer, std::shared_ptr<IPdfPage> page, double minScale, double resolution);
    ~DocumentViewerPage() override;

    DocumentViewer& viewer() const { return _viewer; }
    // The layout scale at which the page is shown.
    double scale() const { return _scale; }

    // How the page is drawn.
    void setIncludeAnnotations(bool include);
    void setHighlightForms(bool highlight);
    void setInvertColor(bool invert);
    void setOverlayMode(PageOverlayMode mode);

    // Whether the page can be drawn on: it has tiles. The two below refuse a page that is not ready.
    bool isDrawReady() const;
    std::shared_ptr<DocumentViewerBitmapLayer> activateSurface(float opacity = 1, bool isHighlightMode = false);
    std::shared_ptr<DocumentViewerVectorLayer> activatePath();
    // Shows a layer until it is committed or cleared. While an active one is there, the page neither scrolls nor zooms.
    void attach(std::shared_ptr<IDocumentViewerLayer> layer, bool isActive = true);
    void detach(IDocumentViewerLayer& layer);

    // Lays an item over the page, with its origin at a place in page units; as there, its y axis points up. The caller
    // keeps the item.
    void attach(QQuickItem& element, const Point2D& place = {});
    void detach(QQuickItem& element);

    int pageNumber() const override { return _pageNumber; }
    const std::shared_ptr<IPdfPage>& page() const override { return _page; }
    Rectangle2D cropBounds() const override { return _page->cropBounds(); }
    const Matrix2D& screenMatrix() const override { return _placement.screenMatrix; }
    const Matrix2D& layoutMatrix() const override { return _placement.layoutMatrix; }
    const Rectangle2D& screenBounds() const override { return _placement.screenBounds; }
    Polygon2D pagePolygon() const override;
    PageRenderMode state() const override { return _state; }
    Rectangle2D visiblePage() const override { return _visiblePage; }
    QQuickItem* container() const override { return _container.get(); }

    void updatePosition(double offsetX, double offsetY, Angle rotation) override;
    void updateContainer(ViewerCanvas& canvas) override;
    void updateView(const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange,
        double scale) override;
    Task<> render(Rectangle2D region, bool isVisible) override;
    Task<> renderBackground() override;
    void disposeObsoleteSegments(double scale) override;
    void disposeBitmaps(bool includeBackground) override;

private:
    DocumentViewer& _viewer;
    std::shared_ptr<IPdfPage> _page;
    int _pageNumber;
    PagePlacement _placement;
    Rectangle2D _visiblePage;
    PageRenderMode _state = PageRenderMode::OutOfRange;
    double _scale = 0;
    bool _invertColor = false;
    std::unique_ptr<QQuickItem> _container;
    std::vector<QPointer<QQuickItem>> _elements; // that lie over the page
};
