#include <viewer/selection/DocumentSelectionHandler.h>

#include <context/IAppContext.h>
#include <context/INavigation.h>
#include <context/settings/ISettings.h>
#include <document/DocumentExtensions.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

// Opens the address of a link, and notifies the user if that fails.
Task<> navigate(QPointer<DocumentViewer> viewer, IAppContext& context, QUrl address)
{
    try {
        co_await context.navigation().navigate(address);
    } catch (const std::exception&) {
        if (viewer)
            viewer->notifyFailure(QStringLiteral("The link cannot be opened."));
    }
}

// Whether this is a link from a musical note to its source text, as added by music notation programs. Only their own
// editors can open such links.
bool isSourceLink(const std::shared_ptr<IPdfAnnotation>& annotation)
{
    const auto link = std::dynamic_pointer_cast<IPdfLink>(annotation);
    return link && link->uri().scheme() == u"textedit";
}

} // namespace

bool DocumentSelectionHandler::processTap(const DocumentInput& tap)
{
    DocumentViewer& viewer = tap.viewer();
    const auto& page = tap.page();
    const bool isAdding = page && tap.isSelecting();
    if (!isAdding)
        viewer.selectNone();
    if (!page || !viewer.selectedAnnotations())
        return false;

    const auto target = choose(findHits(tap));
    if (!target)
        return false;
    if (const auto link = std::dynamic_pointer_cast<IPdfLink>(target)) {
        if (const auto targetPage = link->targetPage(); link->uri().isEmpty() && targetPage)
            linkFollowed({.pageNumber = static_cast<int>(targetPage->pageNumber()),
                .fitMode = PageFitMode::Zoom, // keeps the current zoom
                .zoomPoint = link->targetPoint()});
        else if (!link->uri().isEmpty())
            navigate(&viewer, _context, link->uri()).forget();
        else
            viewer.notifyFailure(
                QStringLiteral("The link cannot be opened. It leads neither to a page of this document "
                               "nor to a web address."));
        return true;
    }
    if (const auto widget = std::dynamic_pointer_cast<IPdfWidget>(target))
        return !isAdding && viewer.showFormElements(page, widget);
    if (isAdding && isTextReview(target->type()))
        return false; // text marks cannot be moved with other annotations
    if (!_context.settings().selectAnnotationWithAnyTool.value())
        return false;
    if (!viewer.selectedAnnotations()->contains(target))
        viewer.selectedAnnotations()->add(target);
    return true;
}

// Searches in growing circles, so that the nearest annotation is found first. Of several links or form fields within a
// finger's reach, only the nearest one counts, because a tap follows a link or changes a field immediately. A mouse or
// a pen has to hit a link exactly, but may miss a field by the radius of the smallest circle. An annotation exactly
// under the pointer takes precedence over links and fields next to it.
DocumentSelectionHandler::Annotations DocumentSelectionHandler::findHits(const DocumentInput& tap)
{
    constexpr double smallestReach = 10; // page units
    const Circle2D region = tap.pageRegion();
    const double reach = std::max<double>(region.radius, smallestReach);
    const auto find = [&](double distance) {
        Annotations hits = tap.page()->content()->findTouched({region.center, distance});
        std::erase_if(hits, isSourceLink);
        return hits;
    };
    const auto isLink = [](const auto& hit) { return hit->type() == PdfAnnotationType::Link; };
    const auto isControl = [&](const auto& hit) { return isLink(hit) || isWidget(hit->type()); };
    constexpr double exact = 0.1;
    const auto distanceTo = [&](const auto& hit) { return region.center.distanceTo(hit->bounds().pad(exact)); };

    const Annotations under = find(exact);
    for (const double distance : {reach / 4, reach / 2, reach}) {
        Annotations hits = find(distance);
        double nearest = reach;
        for (const auto& hit : hits)
            if (isControl(hit))
                nearest = std::min(nearest, distanceTo(hit));
        std::erase_if(hits, [&](const auto& hit) {
            const double tolerance = tap.type() == PointerType::Touch ? reach : isLink(hit) ? 0 : reach / 4;
            return isControl(hit) && distanceTo(hit) > std::min(nearest, tolerance);
        });
        if (!hits.empty())
            return isMarkup(hits.back()->type()) || under.empty() ? hits : Annotations{under.back()};
    }
    return {};
}

// Returns the topmost annotation. Each further tap on the same annotations returns the next one below.
std::shared_ptr<IPdfAnnotation> DocumentSelectionHandler::choose(const Annotations& hits)
{
    if (hits.empty() || hits != _previousHits)
        _cycleCount = 0;
    else
        _cycleCount = (_cycleCount + 1) % hits.size();
    _previousHits = hits;
    return hits.empty() ? nullptr : hits[hits.size() - 1 - _cycleCount];
}

bool DocumentSelectionHandler::processDoubleTap(const DocumentInput& tap)
{
    const auto& page = tap.page();
    if (!page)
        tap.viewer().selectNone();
    if (!page || !_context.settings().selectTextFromBase.value())
        return false;
    const auto& text = page->content()->text();
    if (!text)
        return false; // the text has not been read yet
    const Rectangle2D region = tap.pageRegion().bounds();
    auto word = text->selectSingle({tap.pagePoint(), tap.pagePoint()}, TextElementType::Word);
    if (word.isEmpty())
        return false;
    const TextQuad2D quad = word.elements().front()->quad();
    const double gap = (quad.point4 - quad.point1).length() / 2;
    if (!word.bounds().pad(gap).intersectsWith(region))
        return false;
    tap.viewer().selectText(std::make_shared<const TextSelectionArgs>(std::move(word)));
    return true;
}
