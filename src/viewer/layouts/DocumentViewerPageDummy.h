#pragma once

#include <framework/Task.h>
#include <viewer/pages/IDocumentViewerPage.h>
#include <viewer/pages/PagePlacement.h>

// An empty placeholder next to a page that stands alone, such as a cover. It has the same size as that page.
class DocumentViewerPageDummy : public IDocumentViewerPage {
public:
    explicit DocumentViewerPageDummy(const IDocumentViewerPage& neighbour)
        : _pageNumber(neighbour.pageNumber() - 1), _neighbour(neighbour.page()), _placement(*_neighbour, {}, {})
    {
    }

    int pageNumber() const override { return _pageNumber; }
    const std::shared_ptr<IPdfPage>& page() const override { return _page; }
    Rectangle2D cropBounds() const override { return _neighbour->cropBounds(); }
    const Matrix2D& screenMatrix() const override { return _placement.screenMatrix; }
    const Matrix2D& layoutMatrix() const override { return _placement.layoutMatrix; }
    const Rectangle2D& screenBounds() const override { return _placement.screenBounds; }
    Polygon2D pagePolygon() const override { return cropBounds().transform(layoutMatrix()); }

    // Always out of range, so that nothing is drawn.
    PageRenderMode state() const override { return PageRenderMode::OutOfRange; }
    Rectangle2D visiblePage() const override { return {}; }
    QQuickItem* container() const override { return nullptr; }
    void updatePosition(double offsetX, double offsetY, Angle rotation) override
    {
        _placement = {*_neighbour, {offsetX, offsetY}, rotation};
    }
    void moveTo(const Point2D& corner) override { _placement.moveTo(corner); }
    void updateContainer(ViewerCanvas&) override { }
    void updateView(const Rectangle2D&, const Rectangle2D&, const Rectangle2D&, double) override { }
    Task<> render(Rectangle2D, bool) override { return completedTask(); }
    Task<> renderBackground() override { return completedTask(); }
    void disposeObsoleteSegments(double) override { }
    void disposeBitmaps(bool) override { }

private:
    int _pageNumber;
    std::shared_ptr<IPdfPage> _page;
    std::shared_ptr<IPdfPage> _neighbour;
    PagePlacement _placement;
};
