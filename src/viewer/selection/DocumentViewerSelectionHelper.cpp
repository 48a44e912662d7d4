#include <viewer/selection/DocumentViewerSelectionHelper.h>

#include <document/DocumentExtensions.h>
#include <drawing/Conversions.h>
#include <framework/Logger.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/surface/ViewerHighlight.h>
#include <viewer/ViewerItems.h>

#include <QScopedValueRollback>

namespace {

constexpr ColorComponents dropColor = 0x40B0C4DE;

std::vector<Rectangle2D> boundsOf(const DocumentViewer::SelectedAnnotations& elements)
{
    std::vector<Rectangle2D> bounds;
    for (const auto& element : elements)
        bounds.push_back(element->bounds());
    return bounds;
}

} // namespace

// Position and settings of the frame around the selected items.
struct DocumentViewerSelectionHelper::Frame {
    Rectangle2D bounds;
    Matrix2D transform; // from the bounds to the page
    SelectionSettings settings;
};

DocumentViewerSelectionHelper::DocumentViewerSelectionHelper(
    DocumentViewer& viewer, DocumentViewer::SelectedAnnotations& annotations, DocumentViewer::SelectedText& text)
    : _viewer(viewer), _annotations(annotations), _text(text)
{
    _events.push_back(_annotations.changed.subscribe([this](const auto& change) { onAnnotationsSelected(change); }));
    _events.push_back(_text.changed.subscribe([this](const auto&) {
        if (!_text.isEmpty())
            setPage(_text.at(0)->page());
        updateVisual();
    }));
    if (hasSelection())
        setPage(_annotations.at(0)->page());
    updateVisual();
}

DocumentViewerSelectionHelper::~DocumentViewerSelectionHelper()
{
    detachVisual();
}

std::shared_ptr<DocumentViewerPage> DocumentViewerSelectionHelper::page() const
{
    const auto page = _page ? _viewer.getPage(static_cast<int>(_page->pageNumber())) : nullptr;
    return page && page->page() == _page ? page : nullptr;
}

// Following changes of the selection and of the document

void DocumentViewerSelectionHelper::onAnnotationsSelected(const CollectionChange<std::shared_ptr<IPdfElement>>& change)
{
    _isMovableByPen = true;
    if (!change.newItems.empty() && change.newItems.front()->page() != _page)
        setPage(change.newItems.front()->page());
    const auto isOnPage = [this](const auto& element) { return element->page() == _page; };
    if (!std::ranges::all_of(_annotations, isOnPage))
        QMetaObject::invokeMethod(this, [this, isOnPage] { keepOnly(isOnPage); }, Qt::QueuedConnection);
    if (_frame)
        _frame->show({}, {}, 1); // ends a gesture on the previous selection
    updateVisual();
}

void DocumentViewerSelectionHelper::keepOnly(const std::function<bool(const std::shared_ptr<IPdfElement>&)>& isKept)
{
    std::vector<std::shared_ptr<IPdfElement>> kept;
    std::ranges::copy_if(_annotations, std::back_inserter(kept), isKept);
    if (kept.size() == _annotations.items().size())
        return;
    _annotations.clear();
    _annotations.addRange(std::move(kept));
}

void DocumentViewerSelectionHelper::setPage(const std::shared_ptr<IPdfPage>& page)
{
    _page = page;
    _pageEvents.reset();
    if (!page)
        return;
    // The event is emitted on the thread that changes the page, and forwarded to the UI thread.
    _pageEvents =
        page->annotationsChanged.subscribe([self = QPointer(this), page](const auto&, const ElementChangeArgs& change) {
            postToUi([self, page, change] {
                if (self && self->_page == page)
                    self->onAnnotationsModified(change);
            });
        });
}

// Deselects deleted annotations. If annotations were moved to another page, the selection moves with them.
void DocumentViewerSelectionHelper::onAnnotationsModified(const ElementChangeArgs& change)
{
    if (change.action() != PageElementAction::Update) {
        const auto moved = std::ranges::find_if(_annotations, [this](const auto& element) {
            return element->objectState() == PdfObjectState::Attached && element->page() != _page;
        });
        if (moved != _annotations.end())
            setPage((*moved)->page());
        keepOnly([this](const auto& element) {
            return element->objectState() == PdfObjectState::Attached && element->page() == _page;
        });
    }
    updateVisual();
}

void DocumentViewerSelectionHelper::selectText(std::shared_ptr<const TextSelectionArgs> selection)
{
    _annotations.clear();
    _text.clear();
    if (selection && !selection->isEmpty())
        _text.add(std::move(selection));
}

// Displaying the selection

void DocumentViewerSelectionHelper::detachVisual()
{
    _bounds = {};
    _dropMark.reset();
    _dropPage.reset();
    if (const auto framed = std::exchange(_framePage, nullptr))
        framed->unplace(*_frame);
    _outline.reset();
    _textGrips.reset();
}

DocumentViewerSelectionHelper::PageGeometry DocumentViewerSelectionHelper::geometryOf(const DocumentViewerPage* page)
{
    return page ? PageGeometry{page->container(), page->scale(), page->layoutMatrix()} : PageGeometry();
}

void DocumentViewerSelectionHelper::onViewChanged()
{
    if (geometryOf(page().get()) != _placedGeometry)
        updateVisual();
    else if (_page)
        Q_EMIT _viewer.selectionAreaChanged();
}

Rectangle2D DocumentViewerSelectionHelper::area() const
{
    const auto shown = page();
    const bool isFramed = _framePage != nullptr;
    if (!shown || !_viewer.layout() || !_viewer.visiblePages().contains(shown->pageNumber())
        || !(isFramed ? !_frame->isBusy() : _bounds.hasDimensions()))
        return {};
    const Polygon2D outline = isFramed
        ? toPortable(_frame->outerBounds()).transform(_placement * shown->layoutMatrix().inverse())
        : Polygon2D(_bounds);
    std::vector<Point2D> corners;
    for (const Point2D& corner : outline.points())
        corners.push_back(_viewer.transformPagePointToDocViewPoint(corner, shown->pageNumber()));
    const Rectangle2D area = Polygon2D(std::move(corners)).bounds();
    return _textGrips ? area.pad(TextSelectionGrips::gripExtent) : area;
}

void DocumentViewerSelectionHelper::updateVisual()
{
    showSelection();
    Q_EMIT _viewer.selectionAreaChanged();
}

void DocumentViewerSelectionHelper::showSelection()
{
    if (_framePage && _frame->isDragging())
        return; // updated at the end of the gesture
    const auto shown = page();
    _placedGeometry = geometryOf(shown.get());
    const bool isTextKept = _textGrips && !hasSelection() && !_text.isEmpty() && _text.at(0) == _textGrips->selection()
        && _textGrips->page() == shown;
    if (isTextKept)
        return _textGrips->place();
    if (!hasSelection() || !shown || !shown->isDrawReady())
        detachVisual();
    if (!shown || !shown->isDrawReady())
        return; // the page is far from the view
    try {
        if (!hasSelection()) {
            if (!_text.isEmpty()) {
                _textGrips = std::make_unique<TextSelectionGrips>(_viewer, shown, _text.at(0));
                _bounds = _text.at(0)->bounds();
            }
            return;
        }
        const auto mark = std::dynamic_pointer_cast<IPdfTextReview>(_annotations.at(0));
        if (_annotations.count() == 1 && mark) {
            detachVisual();
            showOutline(*mark);
        } else
            showFrame();
    } catch (const std::exception&) {
        Logger::write(std::current_exception(), true,
            QStringLiteral("Bounds=%1, Scale=%2").arg(_bounds.toString(2)).arg(shown->scale()));
    }
}

DocumentViewerSelectionHelper::Frame DocumentViewerSelectionHelper::frameOf(const IPdfElement& element) const
{
    Frame frame{element.bounds(), {}, {}};
    const auto* const annotation = dynamic_cast<const IPdfAnnotation*>(&element);
    if (!annotation) {
        frame.settings.enableRotation = false; // measuring regions cannot be rotated
        return frame;
    }
    if (const auto appearance = annotation->appearance()) {
        frame.bounds = appearance->bounds();
        frame.transform = appearance->computeAppearanceSpaceToAnnotSpaceTransform().value_or(Matrix2D());
        // Images and text have an upright direction of their own, which does not depend on the rotation of the page.
        const auto* const text = dynamic_cast<const IPdfFreeText*>(annotation);
        const PageRotation top = text      ? text->style().pageRotation
            : appearance->imageCount() > 0 ? PageRotation::None
                                           : _page->rotation();
        const Matrix2D upright = Matrix2D::createRotation(Angle(top) - Angle(_page->rotation()), frame.bounds.center());
        frame.bounds = frame.bounds.transform(upright).bounds();
        frame.transform = upright.inverse() * frame.transform;
    }
    if (annotation->type() == PdfAnnotationType::FreeText)
        frame.settings.useUniformScaling = false;
    if (const auto* const line = dynamic_cast<const IPdfLine*>(annotation))
        frame.settings.vertices = {line->line().point1, line->line().point2};
    if (const auto* const polygon = dynamic_cast<const IPdfPolygon*>(annotation)) {
        frame.settings.vertices = polygon->shape().points();
        // The area of a polygon is undefined if its sides cross, so it could not be measured.
        frame.settings.allowIntersection = !polygon->measure();
    }
    return frame;
}

bool DocumentViewerSelectionHelper::makeFrame()
{
    auto item = createItem(_viewer, "selection/SelectionFrame.qml");
    if (!item)
        return false;
    _frame.reset(qobject_cast<SelectionVisual*>(item.release()));
    _frame->writesOnPage = [this](const PointerSample& sample) {
        return sample.isEraser || (!_isMovableByPen && _viewer.isWriting(sample));
    };
    connect(_frame.get(), &SelectionVisual::previewChanged, &_viewer, &DocumentViewer::selectionAreaChanged);
    // A pen can move a new selection once. After that, or after a finger or the mouse has changed the selection, the
    // pen writes on it.
    _frameEvents.push_back(_frame->dragEnded.subscribe([this](const PointerSample& press, bool isMoved) {
        if (isMoved || !_viewer.isWriting(press))
            letPenWrite();
    }));
    _frameEvents.push_back(_frame->dragging.subscribe(
        [this](const Point2D& pointer, const Point2D& offset) { onDragging(pointer, offset); }));
    _frameEvents.push_back(_frame->transformed.subscribe([this](const Matrix2D& matrix) { onTransformed(matrix); }));
    _frameEvents.push_back(
        _frame->verticesChanged.subscribe([this](const auto& vertices) { onVerticesChanged(vertices); }));
    _frameEvents.push_back(_frame->abandoned.subscribe([this] {
        _dropMark.reset();
        _dropPage.reset();
        updateVisual();
    }));
    // Selects the first item again, which brings back the menu of the selection. The selector cannot do this, because
    // most tools consume taps before it receives them.
    _frameEvents.push_back(_frame->frameTapped.subscribe([this] {
        const QScopedValueRollback restoreMovable(_isMovableByPen);
        if (hasSelection())
            _annotations.replace(0, _annotations.at(0));
    }));
    return true;
}

void DocumentViewerSelectionHelper::showFrame()
{
    const auto shown = page();
    Frame frame;
    if (_annotations.count() == 1)
        frame = frameOf(*_annotations.at(0));
    else {
        if (const auto elements = boundsOf(_annotations); elements != _group.elements)
            _group = {elements, Rectangle2D::fromUnion(elements), {}};
        frame.bounds = _group.bounds;
        frame.transform = _group.transform;
        for (const auto& element : _annotations)
            frame.settings.enableRotation &= element->objectType() == PdfObjectType::Annotation;
    }
    _bounds = frame.bounds.transform(frame.transform).bounds();
    if (!_frame && !makeFrame())
        return;
    _outline.reset();
    _textGrips.reset();
    if (_framePage && _framePage != shown)
        _framePage->unplace(*_frame);
    _framePage = shown;
    _placement = shown->place(*_frame, frame.bounds, frame.transform);
    _toShape = _placement * shown->layoutMatrix().inverse() * frame.transform.inverse();
    for (Point2D& vertex : frame.settings.vertices)
        vertex = vertex.transform(_toShape.inverse());
    _frame->show(frame.settings, -frame.transform.rotation(), 1 / (_placement.scaleX() * shown->scale()));
}

// Text marks get an outline without handles, because they cannot be moved away from their text.
void DocumentViewerSelectionHelper::showOutline(const IPdfTextReview& mark)
{
    const auto shown = page();
    _outline = createItem(_viewer, "selection/MarkOutline.qml");
    if (!_outline)
        return;
    _bounds = mark.bounds();
    const Matrix2D placement = shown->place(*_outline, _bounds);
    const Matrix2D fromPage = shown->layoutMatrix() * placement.inverse();
    QVariantList quads;
    for (const TextQuad2D& quad : mark.regions()) {
        QVariantList corners;
        for (const Point2D& corner : quad.transform(fromPage).points())
            corners << toQt(corner);
        quads.push_back(corners << corners.front());
    }
    _outline->setProperty("pixel", 1 / (placement.scaleX() * shown->scale()));
    _outline->setProperty("quads", quads);
}

// Editing the selected items

bool DocumentViewerSelectionHelper::cancelDrag()
{
    if (!_framePage || !_frame->isDragging())
        return false;
    _frame->cancelDrag();
    return true;
}

void DocumentViewerSelectionHelper::onDragging(const Point2D& pointer, const Point2D& offset)
{
    const Point2D middle = Point2D(_frame->width() / 2, _frame->height() / 2);
    _dropPoint = (middle + offset).transform(_placement);
    const auto hoveredPage = _viewer.getPageFromCanvasPoint(pointer.transform(_placement));
    if (hoveredPage == _dropPage)
        return;
    _dropMark.reset();
    _dropPage = hoveredPage;
    if (!hoveredPage || hoveredPage == page() || !hoveredPage->isDrawReady())
        return;
    _dropMark = std::make_unique<ViewerHighlight>(hoveredPage->cropBounds(), dropColor);
    hoveredPage->attach(*_dropMark);
}

void DocumentViewerSelectionHelper::onTransformed(const Matrix2D& change)
{
    const auto sourcePage = page();
    const auto target =
        change.composition == TransformationMode::Translate ? std::exchange(_dropPage, nullptr) : sourcePage;
    _dropMark.reset();
    const Rectangle2D bounds =
        Rectangle2D(0, 0, _frame->width(), _frame->height()).transform(change * _placement).bounds();
    if (!sourcePage || !target || !bounds.intersectsWith(target->screenBounds()))
        return updateVisual(); // the selection would no longer be visible
    std::vector elements = _annotations.items();
    const auto& document = _viewer.document();
    if (target == sourcePage) {
        const Matrix2D matrix = sourcePage->computePageMatrix(change, _placement);
        submit(elements.size() > 1 ? transformGroup(elements, matrix) : document->transformElements(elements, matrix))
            .forget();
        return;
    }
    // Text marks stay with their text.
    std::erase_if(elements, [](const auto& element) { return std::dynamic_pointer_cast<IPdfTextReview>(element); });
    if (elements.empty())
        return updateVisual();
    const Point2D from =
        Point2D(_frame->width() / 2, _frame->height() / 2).transform(_placement * sourcePage->layoutMatrix().inverse());
    const Point2D to = _dropPoint.transform(target->layoutMatrix().inverse());
    const Point2D offset = to - from.transform(rotationBetween(*sourcePage->page(), *target->page()));
    submit(document->moveElements(elements, static_cast<quint32>(target->pageNumber()), offset)).forget();
}

Task<> DocumentViewerSelectionHelper::transformGroup(
    std::vector<std::shared_ptr<IPdfElement>> elements, Matrix2D matrix)
{
    const QPointer self(this);
    const Rectangle2D bounds = _group.bounds;
    const Matrix2D transform = _group.transform * matrix;
    co_await _viewer.document()->transformElements(elements, matrix);
    const auto staysWithText = [](const auto& element) {
        return dynamic_cast<const IPdfTextReview*>(element.get()) != nullptr;
    };
    const bool isRotated = transform.rotation() != Angle() && std::ranges::none_of(elements, staysWithText);
    if (self && isRotated && elements == self->_annotations.items())
        self->_group = {boundsOf(self->_annotations), bounds, transform};
}

void DocumentViewerSelectionHelper::onVerticesChanged(const std::vector<Point2D>& vertices)
{
    std::vector<Point2D> points;
    for (const Point2D& vertex : vertices)
        points.push_back(vertex.transform(_toShape));
    const auto& document = _viewer.document();
    if (const auto line = std::dynamic_pointer_cast<IPdfLine>(_annotations.at(0)))
        submit(document->modifyShape(line, Line2D(points[0], points[1]))).forget();
    else if (const auto polygon = std::dynamic_pointer_cast<IPdfPolygon>(_annotations.at(0)))
        submit(document->modifyShape(polygon, Polygon2D(std::move(points)))).forget();
}

// Waits for the edit, and then updates the frame, even if the edit has failed.
Task<> DocumentViewerSelectionHelper::submit(Task<> edit)
{
    const QPointer self(this);
    const QPointer viewer(&_viewer);
    try {
        co_await edit;
    } catch (const std::exception&) {
        if (viewer)
            viewer->notifyFailure(QStringLiteral("The selection could not be changed."));
    }
    if (self)
        self->updateVisual();
}
