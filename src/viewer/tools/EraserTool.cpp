#include <viewer/tools/EraserTool.h>

#include <context/documents/ContextDoc.h>
#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <drawing/BlobInk.h>
#include <drawing/Conversions.h>
#include <framework/Logger.h>
#include <viewer/pages/AnnotationArea.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

// Annotations that the eraser has touched, and an image of the marks that cover them.
struct Touched {
    IPdfDocument::Elements annotations;
    QRect pixels; // of the image, on the grid of the layer
    QImage marks;
};

// Returns the area that the appearance covers. Returns an empty path if the appearance contains images or no paths. The
// caller then uses the bounds of the annotation.
QPainterPath outlineOf(IPdfDocument& document, const IPdfAnnotation& annotation)
{
    if (!annotation.appearance())
        Logger::write(SeverityLevel::Warning, QStringLiteral("Trying to delete annotation without appearance."));
    QPainterPath outline;
    outline.setFillRule(Qt::WindingFill);
    for (const QPainterPath& shape : outlinesOf(document, annotation))
        outline.addPath(shape);
    return outline;
}

bool isImage(const IPdfAnnotation& annotation)
{
    const auto appearance = annotation.appearance();
    return appearance && appearance->imageCount() > 0;
}

} // namespace

// State of one eraser gesture. The search for touched annotations runs in the background, so this object exists until
// all of them have disappeared from the page, even if the gesture has ended earlier.
struct EraserTool::Gesture {
    IAppContext& context;
    std::shared_ptr<ContextDoc> document;
    std::shared_ptr<DocumentViewerPage> page;
    std::shared_ptr<DocumentViewerBitmapLayer> halo;
    QColor color;
    double haloWidth;
    double radius;
    Rectangle2D visiblePage; // only this part is marked, because the page cannot be scrolled during the gesture
    AnnotationSearchQuery query;
    // Finishes after all earlier edits. The search waits for it, because the last stroke may not be in the document
    // yet, and the previous gesture may still be deleting annotations.
    Task<ScopedRelease> earlierEdits = document->lockEdits();

    std::vector<PointerInput> sweep; // latest part of the path, along which annotations still have to be searched
    bool isSearched = false;
    bool isProcessing = false;
    IPdfDocument::Elements marked;
    // Requested when the gesture ends, so that later edits, undo, saving and closing wait until the marked annotations
    // are deleted.
    std::optional<Task<ScopedRelease>> editLock;

    // Searches for annotations along the path until it has caught up with the pointer. If the gesture has ended, also
    // deletes the annotations that it has found.
    static Task<> processSweep(std::shared_ptr<Gesture> gesture);

private:
    static Task<Touched> search(std::shared_ptr<Gesture> gesture, std::vector<PointerInput> sweep);
    void paintMarks(const std::vector<QPainterPath>& shapes, Touched& touched) const;
    void mark(const Touched& touched);
    static Task<> erase(std::shared_ptr<Gesture> gesture);
};

Task<> EraserTool::Gesture::processSweep(std::shared_ptr<Gesture> gesture)
{
    if (std::exchange(gesture->isProcessing, true))
        co_return;
    while (!std::exchange(gesture->isSearched, true)) {
        try {
            std::vector<PointerInput> sweep = std::exchange(gesture->sweep, {gesture->sweep.back()});
            const Touched touched = co_await search(gesture, std::move(sweep));
            gesture->mark(touched);
        } catch (const std::exception&) {
            Logger::write(std::current_exception(), true);
        }
    }
    gesture->isProcessing = false;
    if (gesture->editLock)
        co_await erase(gesture);
}

Task<Touched> EraserTool::Gesture::search(std::shared_ptr<Gesture> gesture, std::vector<PointerInput> sweep)
{
    (void)co_await gesture->earlierEdits;
    co_await toPool();
    BlobInk eraser;
    eraser.strokeThickness = static_cast<float>(2 * gesture->radius);
    eraser.enablePressure = false;
    eraser.start(sweep.front());
    eraser.apply(std::span(sweep).subspan(1));
    const QPainterPath swept = eraser.end();

    const QPen halo(Qt::black, gesture->haloWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    Touched touched;
    std::vector<QPainterPath> shapes;
    AnnotationSearchQuery query = gesture->query;
    query.hitTest(toPortable(swept.boundingRect()));
    const auto& page = gesture->page->page();
    const auto document = page->document();
    Guard::isNotDisposed(!document, "IPdfDocument");
    for (const auto& annotation : page->searchAnnotations(query)) {
        if (std::ranges::find(gesture->marked, annotation) != gesture->marked.end())
            continue;
        QPainterPath outline = outlineOf(*document, *annotation);
        if (outline.isEmpty())
            outline.addRect(toQt(annotation->bounds()));
        else if (!outline.intersects(swept))
            continue;
        touched.annotations.push_back(annotation);
        shapes.insert(shapes.end(), {outline, QPainterPathStroker(halo).createStroke(outline)});
    }
    gesture->paintMarks(shapes, touched);
    co_return touched;
}

// Paints the shapes into an image. This takes seconds for a long scribble, so call it in the background.
void EraserTool::Gesture::paintMarks(const std::vector<QPainterPath>& shapes, Touched& touched) const
{
    QRectF bounds;
    for (const QPainterPath& shape : shapes)
        bounds |= shape.controlPointRect();
    const Rectangle2D visiblePart = toPortable(bounds).intersect(visiblePage);
    if (!visiblePart.hasDimensions())
        return;
    const PixelGrid& grid = halo->grid();
    touched.pixels = grid.pixels(visiblePart);
    touched.marks = QImage(touched.pixels.size(), QImage::Format_ARGB32_Premultiplied);
    touched.marks.fill(Qt::transparent);
    QPainter painter(&touched.marks);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(grid.scale, grid.scale);
    painter.translate(-toQt(grid.region(touched.pixels).bottomLeft()));
    for (const QPainterPath& shape : shapes)
        painter.fillPath(shape, color);
}

void EraserTool::Gesture::mark(const Touched& touched)
{
    marked.insert(marked.end(), touched.annotations.begin(), touched.annotations.end());
    if (touched.marks.isNull())
        return;
    const Rectangle2D region = halo->grid().region(touched.pixels);
    halo->paint(region, [&](QPainter& painter) {
        const QPoint corner = painter.transform().map(toQt(region.bottomLeft())).toPoint();
        painter.resetTransform(); // copies the pixels without scaling them
        painter.drawImage(corner, touched.marks);
    });
}

// Deletes the marked annotations. The halo stays until the page has been rendered without them.
Task<> EraserTool::Gesture::erase(std::shared_ptr<Gesture> gesture)
{
    try {
        auto editLock = co_await *gesture->editLock;
        if (!gesture->marked.empty()) {
            co_await gesture->document->deleteElementsLocked(gesture->marked);
            editLock.release();
            // Posts the continuation to the UI thread, so that the page processes the change notification first.
            co_await toPool();
            co_await toUi();
            const DocumentViewerPage& page = *gesture->page;
            const Rectangle2D region = gesture->halo->bounds().transform(page.layoutMatrix()).bounds();
            co_await gesture->page->render(region.scale(page.scale()), true);
        }
    } catch (const CanceledError&) {
        // Rendering was canceled because the page has left the view.
    } catch (const std::exception&) {
        notifyFailure(gesture->context, QStringLiteral("The annotations could not be erased."));
    }
    gesture->halo->clear();
}

EraserTool::EraserTool(IAppContext& context, std::shared_ptr<Tool> tool)
    : ToolPathBase(context), tool(tool ? std::move(tool) : Tool::createNew(ToolType::Eraser, 1, 10, 0))
{
    enableEraser = false;
}

void EraserTool::start(const PointerInput& first)
{
    constexpr double haloWidth = 18; // device-independent pixels
    const double scale = page()->scale();
    const double radius = tool->thickness.value() / 2;
    const bool isEraseAll = context().settings().eraserErasesAllAnnotations.value();
    // Keeps images unless `isEraseAll` is set, so that notes on top of them can be erased.
    AnnotationSearchQuery query([filter = filter, isEraseAll](const IPdfAnnotation& annotation) {
        return (isEraseAll || !isImage(annotation)) && (!filter || filter(annotation));
    });
    query.isMarkup().isNotTextReview();
    if (targetType != PdfAnnotationType::Unknown && !isEraseAll)
        query.isAny({targetType});

    _gesture = std::make_shared<Gesture>(context(), document(), page(), page()->activateSurface(color.opacity()),
        toQt(color.withAlpha(255)), haloWidth / scale, useRelativeRadius ? radius / scale : radius,
        page()->visiblePage(), std::move(query));
    _circle = page()->activatePath();
    apply({&first, 1});
}

void EraserTool::apply(std::span<const PointerInput> inputs)
{
    _gesture->sweep.insert(_gesture->sweep.end(), inputs.begin(), inputs.end());
    _gesture->isSearched = false;
    Gesture::processSweep(_gesture).forget();
    showCircle(inputs.back().point);
}

void EraserTool::showCircle(const Point2D& centre)
{
    const Circle2D area(centre, _gesture->radius);
    Path2D circle{PathGeometry2D(PathFigure2D::createEllipse(area, true))};
    circle.fill = ColorPalette::white;
    circle.stroke = color.withAlpha(255);
    circle.strokeThickness = static_cast<float>(1 / page()->scale());
    _circle->update({circle}, area.bounds().pad(circle.strokeThickness));
    _circle->apply();
}

void EraserTool::reset()
{
    if (const auto circle = std::exchange(_circle, nullptr))
        circle->clear();
    const auto gesture = std::exchange(_gesture, nullptr);
    if (!gesture)
        return;
    gesture->page->release(*gesture->halo);
    gesture->editLock = gesture->document->lockEdits();
    Gesture::processSweep(gesture).forget();
}
