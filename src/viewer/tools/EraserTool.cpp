#include <viewer/tools/EraserTool.h>

#include <context/documents/ContextDoc.h>
#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <drawing/BlobInk.h>
#include <drawing/Conversions.h>
#include <framework/AsyncLock.h>
#include <framework/Logger.h>
#include <viewer/pages/AnnotationArea.h>
#include <viewer/pages/DocumentViewerPage.h>

#include <set>

namespace {

struct Touched {
    std::shared_ptr<IPdfAnnotation> annotation;
    QPainterPath outline;
    QPainterPath surroundings; // the halo around the outline
};

// The area that the appearance covers. Empty for appearances with images or without paths; then the bounds are used
// instead.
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

bool isPicture(const IPdfAnnotation& annotation)
{
    const auto drawing = annotation.appearance();
    return drawing && drawing->imageCount() > 0;
}

} // namespace

// One gesture of the eraser. The search for touched annotations runs in the background, so this object outlives the
// gesture until all of them have disappeared from the page.
struct EraserTool::Path {
    IAppContext& context;
    std::shared_ptr<ContextDoc> document;
    std::shared_ptr<DocumentViewerPage> page;
    std::shared_ptr<DocumentViewerBitmapLayer> halo;
    QColor color;
    double haloWidth;
    double radius;
    AnnotationSearchQuery query;
    // Annotations that existed when the gesture started. Others are kept, because the user may write a correction in
    // the same place before the search has finished.
    using Annotations = std::set<std::shared_ptr<IPdfAnnotation>>;
    Task<std::shared_ptr<const Annotations>> present = findPresent(document, page->page());

    std::vector<PointerInput> sweep; // points to search, starting with the last one that was searched
    bool isSearched = false;
    bool isOver = false;
    bool isFollowed = false;
    IPdfDocument::Elements marked;
    std::optional<Hold> turn;

    // Searches until it has caught up with the pointer. After the end of the gesture, deletes what it has found.
    static Task<> follow(std::shared_ptr<Path> path);

private:
    static Task<std::shared_ptr<const Annotations>> findPresent(
        std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfPage> page);
    static Task<std::vector<Touched>> search(std::shared_ptr<Path> path, std::vector<PointerInput> sweep);
    void mark(const Touched& touched);
    static Task<> erase(std::shared_ptr<Path> path);
};

Task<> EraserTool::Path::follow(std::shared_ptr<Path> path)
{
    if (std::exchange(path->isFollowed, true))
        co_return;
    // Only one gesture per document is processed at a time. Otherwise, rubbing back and forth would find annotations
    // again that are still being deleted.
    static KeyedAsyncLock<const ContextDoc*> oneAfterTheOther;
    if (!path->turn)
        path->turn = co_await oneAfterTheOther.lock(path->document.get());
    while (!std::exchange(path->isSearched, true)) {
        try {
            std::vector<PointerInput> sweep = std::exchange(path->sweep, {path->sweep.back()});
            const std::vector<Touched> found = co_await search(path, std::move(sweep));
            for (const Touched& touched : found)
                path->mark(touched);
        } catch (const std::exception&) {
            Logger::write(std::current_exception(), true);
        }
    }
    path->isFollowed = false;
    if (path->isOver)
        co_await erase(path);
}

// Waits for pending edits, because the last stroke may not have been added to the document yet.
Task<std::shared_ptr<const EraserTool::Path::Annotations>> EraserTool::Path::findPresent(
    std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfPage> page)
{
    const auto edits = co_await document->lockEdits();
    co_await toPool();
    const auto all = page->searchAnnotations({});
    co_return std::make_shared<const Annotations>(all.begin(), all.end());
}

Task<std::vector<Touched>> EraserTool::Path::search(std::shared_ptr<Path> path, std::vector<PointerInput> sweep)
{
    const auto present = co_await path->present;
    co_await toPool();
    BlobInk eraser;
    eraser.strokeThickness = static_cast<float>(2 * path->radius);
    eraser.enablePressure = false;
    eraser.start(sweep.front());
    eraser.apply(std::span(sweep).subspan(1));
    const QPainterPath swept = eraser.end();

    const QPen halo(Qt::black, path->haloWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    std::vector<Touched> touched;
    AnnotationSearchQuery query = path->query;
    query.hitTest(toPortable(swept.boundingRect()));
    const auto& page = path->page->page();
    const auto document = page->document();
    Guard::isNotDisposed(!document, "IPdfDocument");
    for (const auto& annotation : page->searchAnnotations(query)) {
        if (!present->contains(annotation) || std::ranges::find(path->marked, annotation) != path->marked.end())
            continue;
        QPainterPath outline = outlineOf(*document, *annotation);
        if (outline.isEmpty())
            outline.addRect(toQt(annotation->bounds()));
        else if (!outline.intersects(swept))
            continue;
        touched.push_back({annotation, outline, QPainterPathStroker(halo).createStroke(outline)});
    }
    co_return touched;
}

void EraserTool::Path::mark(const Touched& touched)
{
    marked.push_back(touched.annotation);
    // Only the visible part is painted, because the page cannot be scrolled during the gesture.
    const Rectangle2D seen = toPortable(touched.surroundings.controlPointRect()).intersect(page->visiblePage());
    halo->paint(seen, [&](QPainter& painter) {
        painter.fillPath(touched.outline, color);
        painter.fillPath(touched.surroundings, color);
    });
}

// Deletes the marked annotations. The halo stays until the page has been rendered without them.
Task<> EraserTool::Path::erase(std::shared_ptr<Path> path)
{
    try {
        if (!path->marked.empty()) {
            co_await path->document->deleteElements(path->marked);
            path->turn.reset();
            co_await toPool();
            co_await toUi(); // after the page has processed the change notification
            const DocumentViewerPage& page = *path->page;
            const Rectangle2D region = path->halo->bounds().transform(page.layoutMatrix()).bounds();
            co_await path->page->render(region.scale(page.scale()), true);
        }
    } catch (const CanceledError&) {
        // Rendering was canceled because the page has left the view.
    } catch (const std::exception&) {
        tellFailure(path->context, QStringLiteral("The annotations could not be erased."));
    }
    path->halo->clear();
}

EraserTool::EraserTool(IAppContext& context, std::shared_ptr<Tool> tool)
    : ToolPathBase(context), tool(tool ? std::move(tool) : Tool::createNew(ToolType::Eraser, 1, 10, 0))
{
    enableEraser = false;
}

void EraserTool::start(const PointerInput& first)
{
    constexpr double haloWidth = 18; // view units
    const double scale = page()->scale();
    const double radius = tool->thickness.value() / 2;
    const bool isEraseAll = context().settings().eraserErasesAllAnnotations.value();
    // Keeps images unless `isEraseAll` is set, so that notes on top of them can be erased.
    AnnotationSearchQuery query([filter = filter, isEraseAll](const IPdfAnnotation& annotation) {
        return (isEraseAll || !isPicture(annotation)) && (!filter || filter(annotation));
    });
    query.isMarkup().isNotTextReview();
    if (targetType != PdfAnnotationType::Unknown && !isEraseAll)
        query.isAny({targetType});

    _path = std::make_shared<Path>(context(), document(), page(), page()->activateSurface(color.opacity()),
        toQt(color.withAlpha(255)), haloWidth / scale, useRelativeRadius ? radius / scale : radius, std::move(query));
    _circle = page()->activatePath();
    apply({&first, 1});
}

void EraserTool::apply(std::span<const PointerInput> inputs)
{
    _path->sweep.insert(_path->sweep.end(), inputs.begin(), inputs.end());
    _path->isSearched = false;
    Path::follow(_path).forget();
    showCircle(inputs.back().point);
}

void EraserTool::showCircle(const Point2D& centre)
{
    const Circle2D area(centre, _path->radius);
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
    const auto path = std::exchange(_path, nullptr);
    if (!path)
        return;
    path->page->release(*path->halo);
    path->isOver = true;
    Path::follow(path).forget();
}
