#include <viewer/pages/DocumentViewerPage.h>

#include <drawing/Conversions.h>
#include <viewer/layouts/ViewerCanvas.h>

#include <QQuickWindow>
#include <QSGRectangleNode>

namespace {

// The page's sheet on the canvas. Its coordinates are the page's, so points need no further conversion.
class PageItem : public QQuickItem {
public:
    PageItem(const Rectangle2D& cropBounds, const QColor& color) : _sheet(toQt(cropBounds)), _color(color)
    {
        setFlag(ItemHasContents);
        setSize(_sheet.size());
    }

    bool contains(const QPointF& point) const override { return _sheet.contains(point); }
    QRectF boundingRect() const override { return _sheet; }

protected:
    QSGNode* updatePaintNode(QSGNode* old, UpdatePaintNodeData*) override
    {
        auto* node = static_cast<QSGRectangleNode*>(old);
        if (!node)
            node = window()->createRectangleNode();
        node->setRect(_sheet);
        node->setColor(_color);
        return node;
    }

private:
    QRectF _sheet;
    QColor _color;
};

} // namespace

DocumentViewerPage::DocumentViewerPage(DocumentViewer& viewer, std::shared_ptr<IPdfPage> page, double, double)
    : _viewer(viewer), _page(std::move(page)), _pageNumber(static_cast<int>(_page->pageNumber())),
      _placement(*_page, {}, {})
{
}

DocumentViewerPage::~DocumentViewerPage() = default;

void DocumentViewerPage::setIncludeAnnotations(bool) { }

void DocumentViewerPage::setHighlightForms(bool) { }

void DocumentViewerPage::setInvertColor(bool invert)
{
    _invertColor = invert;
    _container.reset();
}

void DocumentViewerPage::setOverlayMode(PageOverlayMode) { }

bool DocumentViewerPage::isDrawReady() const
{
    return _container != nullptr;
}

void DocumentViewerPage::attach(QQuickItem& element, const Point2D& place)
{
    element.setPosition(toQt(place));
    element.setParentItem(_container.get());
    _elements.emplace_back(&element);
}

void DocumentViewerPage::detach(QQuickItem& element)
{
    element.setParentItem(nullptr);
    std::erase(_elements, &element);
}

Polygon2D DocumentViewerPage::pagePolygon() const
{
    return cropBounds().transform(layoutMatrix());
}

void DocumentViewerPage::updatePosition(double offsetX, double offsetY, Angle rotation)
{
    _placement = {*_page, {offsetX, offsetY}, rotation};
}

void DocumentViewerPage::updateContainer(ViewerCanvas& canvas)
{
    if (_state < PageRenderMode::InRange) {
        _container.reset();
        return;
    }
    if (!_container) {
        const QColor color = QColor::fromHsv(_pageNumber * 47 % 360, 40, _invertColor ? 50 : 250);
        _container = std::make_unique<PageItem>(cropBounds(), color);
        std::erase(_elements, nullptr);
        for (const auto& element : _elements)
            element->setParentItem(_container.get());
    }
    canvas.place(*_container, layoutMatrix());
}

void DocumentViewerPage::updateView(
    const Rectangle2D& viewport, const Rectangle2D& fieldRange, const Rectangle2D& virtualRange, double scale)
{
    _scale = scale;
    const Rectangle2D scaled = screenBounds().scale(scale);
    const Rectangle2D visible = viewport.intersect(scaled);
    _visiblePage = {};
    if (visible.width() > 1 && visible.height() > 1) {
        const Matrix2D toPage = Matrix2D::createScale(1 / scale) * layoutMatrix().inverse();
        _visiblePage = visible.transform(toPage).bounds();
        _state = PageRenderMode::Visible;
    } else if (fieldRange.intersect(scaled).hasDimensions())
        _state = PageRenderMode::InRange;
    else if (virtualRange.intersect(scaled).hasDimensions())
        _state = PageRenderMode::Virtualized;
    else
        _state = PageRenderMode::OutOfRange;
}

Task<> DocumentViewerPage::render(Rectangle2D, bool)
{
    return completedTask();
}

Task<> DocumentViewerPage::renderBackground()
{
    return completedTask();
}

void DocumentViewerPage::disposeObsoleteSegments(double) { }

void DocumentViewerPage::disposeBitmaps(bool) { }
