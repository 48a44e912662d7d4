#include <viewer/DocumentInput.h>

#include <viewer/DocumentViewer.h>
#include <viewer/IStrokeGuide.h>
#include <viewer/pages/DocumentViewerPage.h>

DocumentInput::DocumentInput(DocumentViewer& viewer, const PointerSample& sample)
    : _viewer(&viewer), _sample(sample), _point(sample.relativeTo(viewer).point)
{
}

DocumentInput DocumentInput::fromTap(DocumentViewer& viewer, const PointerSample& tap)
{
    DocumentInput input(viewer, tap);
    input._hasPointer = false;
    input._isTap = true;
    input._sample.pointerId = 0;
    input._sample.pressure = 0.5F;
    return input;
}

bool DocumentInput::isEraser() const
{
    const bool isRightButton = type() == PointerType::Mouse && _sample.buttons & Qt::RightButton;
    return _hasPointer && (_sample.isEraser || isRightButton);
}

bool DocumentInput::isConstrained() const
{
    return _hasPointer && _sample.isConstrained();
}

bool DocumentInput::isSelecting() const
{
    if (_isTap)
        return _sample.modifiers & Qt::ControlModifier;
    const bool isControlHeld =
        type() == PointerType::Mouse && _sample.buttons & Qt::LeftButton && _sample.modifiers & Qt::ControlModifier;
    return _hasPointer && (_sample.isBarrelPressed() || isControlHeld);
}

bool DocumentInput::isTouchEnabled() const
{
    return _viewer->useTouchToAnnotate();
}

void DocumentInput::showCursor(Qt::CursorShape shape) const
{
    _viewer->input().showCursor(shape);
}

bool DocumentInput::canHandle(bool pageRequired, bool acceptTouch) const
{
    if (type() == PointerType::Touch && !acceptTouch && !isTouchEnabled())
        return false;
    return !pageRequired || page();
}

std::shared_ptr<ContextDoc> DocumentInput::docEditor() const
{
    return _viewer->document();
}

const std::shared_ptr<DocumentViewerPage>& DocumentInput::page() const
{
    if (!_page)
        _page = _viewer->getPageFromDocViewPoint(_point);
    return *_page;
}

Point2D DocumentInput::pagePoint() const
{
    return _viewer->transformDocViewPointToPagePoint(_point, page()->pageNumber());
}

Circle2D DocumentInput::pageRegion() const
{
    const auto radius = [this] {
        switch (type()) {
        case PointerType::Touch:
            return 25;
        case PointerType::Pen:
            return 2;
        default:
            return 1;
        }
    };
    return {pagePoint(), radius() / _viewer->layoutScale()};
}

QQuickItem* DocumentInput::captureTarget(bool inPage) const
{
    if (!_hasPointer)
        return nullptr;
    if (!inPage)
        return _viewer;
    return page() && page()->isDrawReady() ? page()->container() : nullptr;
}

std::unique_ptr<DragGesture> DocumentInput::captureDrag(bool inPage) const
{
    auto* target = captureTarget(inPage);
    return target ? DragGesture::start(*target, *target, _sample) : nullptr;
}

std::unique_ptr<PathCapture> DocumentInput::capturePath(bool inPage) const
{
    // Strokes of a pen or mouse may start next to a page. A finger scrolls there.
    if (inPage && !page() && type() != PointerType::Touch)
        _page = _viewer->getNearestPage(_point);
    auto* target = captureTarget(inPage);
    if (!target)
        return nullptr;
    const auto guide = inPage ? _viewer->guide() : nullptr;
    if (guide)
        guide->setPage(*_viewer, page()->pageNumber());
    return PathCapture::start(*target, *target, _sample, guide);
}

DocumentInput DocumentInput::withPage(std::shared_ptr<DocumentViewerPage> page) const
{
    DocumentInput copy = *this;
    copy._page = std::move(page);
    return copy;
}

DocumentInput DocumentInput::withPoint(const Point2D& point) const
{
    DocumentInput copy = *this;
    copy._hasPointer = false;
    copy._page = page();
    copy._point = point;
    return copy;
}

DocumentInput DocumentInput::snapInput(const DocumentInput& input, Angle interval, bool ifConstrained) const
{
    Point2D point = input._point;
    if (ifConstrained && input.isConstrained()) {
        const Angle direction = (point - _point).angle();
        point = point.rotate(direction.snapTo(interval) - direction, _point);
    }
    DocumentInput snapped = withPoint(point);
    snapped._sample = input._sample;
    return snapped;
}
