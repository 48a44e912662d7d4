#include <context/documents/commands/ElementCommands.h>

#include <algorithm>
#include <document/DataTexts.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <framework/Collections.h>

namespace {

// Returns the pages of the range that exist in the document.
std::set<quint32> pagesOf(const IPdfDocument& document, const Range<quint32>& range)
{
    std::set<quint32> pages;
    for (quint32 page = range.min(); page <= std::min(range.max(), document.pageCount()); ++page)
        pages.insert(page);
    return pages;
}

std::shared_ptr<const IPdfMeasure> measureOf(const std::shared_ptr<IPdfElement>& element)
{
    const auto shape = std::dynamic_pointer_cast<IPdfShape>(element);
    return shape ? shape->measure() : nullptr;
}

std::shared_ptr<DataPageElementBase> recordIfMeasured(const std::shared_ptr<IPdfElement>& element)
{
    return measureOf(element) ? DataPageElementBase::createFrom(element, true) : nullptr;
}

// Whether the region lies within the other one and covers most of it. Ignores parts outside of the crop box.
bool isMostOf(const IPdfElement& region, const IPdfElement& other)
{
    const Rectangle2D shown = region.page()->cropBounds();
    const Rectangle2D part = region.bounds().intersect(shown);
    const Rectangle2D whole = other.bounds().intersect(shown);
    // The tolerance of 1 allows for bounds that other programs have rounded.
    return whole.contains(part, 1) && part.area() > whole.area() / 2;
}

} // namespace

void CommandAddElements::apply(ICommandDelegate& document)
{
    if (_makeRecords) {
        _elements = document.getPdf()->addElements(_makeRecords());
        _makeRecords = nullptr;
    } else
        document.getPdf()->attachElements(_elements);
}

void CommandCalibratePages::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    _replaced.clear();
    _measured.clear();
    for (const auto& viewport : _viewports) {
        const auto page = viewport->page();
        std::ranges::copy_if(page->searchViewports(), std::back_inserter(_replaced),
            [&](const auto& known) { return isMostOf(*known, *viewport); });
        for (const auto& annotation : page->searchAnnotations({}))
            if (measureOf(annotation))
                _measured.push_back(DataPageElementBase::createFrom(annotation, true));
    }
    pdf->detachElements(_replaced);
    try {
        _viewports = pdf->addElements(_viewports);
    } catch (...) {
        pdf->attachElements(_replaced);
        throw;
    }
}

void CommandCalibratePages::applyInverse(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    pdf->detachElements(_viewports);
    pdf->attachElements(_replaced);
    pdf->updateElements(_measured); // restores the scale of each shape, which may differ from that of the old viewport
}

CommandRemoveElements::CommandRemoveElements(const PdfElements& elements)
{
    for (const auto& element : elements)
        addIfUnique(_elements, element);
}

void CommandTransformElements::apply(ICommandDelegate& document)
{
    _measures = document.getPdf()->transformElements(_elements, _matrix);
}

void CommandTransformElements::applyInverse(ICommandDelegate& document)
{
    document.getPdf()->transformElements(_elements, _matrix.inverse(), _measures);
}

void CommandUpdateElements::apply(ICommandDelegate& document)
{
    Records before;
    for (const auto& element : _elements)
        before.push_back(DataPageElementBase::createFrom(element, true));
    document.getPdf()->updateElements(_data);
    _data = std::move(before);
}

CommandUpdateAnnotations::CommandUpdateAnnotations(const std::function<Records()>& makeUpdates)
    : _updates(makeUpdates())
{
    PdfElements known;
    for (const auto& update : _updates) {
        const auto annotation = update->associatedAnnotation();
        Guard::isNotNull(annotation, "data");
        if (addIfUnique<std::shared_ptr<IPdfElement>>(known, annotation))
            _originals.push_back(DataAnnotationBase::createFrom(annotation, true));
    }
}

void CommandUpdateAnnotations::apply(ICommandDelegate& document)
{
    const auto now = QDateTime::currentDateTimeUtc();
    for (const auto& record : _updates) {
        record->setDateModified(now);
        if (const auto text = std::dynamic_pointer_cast<DataFreeText>(record))
            text->rebuildAppearance();
    }
    document.getPdf()->update(_updates);
}

void CommandEditAnnots::apply(ICommandDelegate& document)
{
    _changes = document.getPdf()->editAnnots(_changes);
    std::ranges::reverse(_changes); // undo must run in reverse order
}

CommandMoveElements::CommandMoveElements(const PdfElements& elements, quint32 targetPage, const Point2D& offset)
{
    for (const auto& element : elements)
        _requests.push_back({element, targetPage, offset, -1});
}

void CommandMoveElements::apply(ICommandDelegate& document)
{
    // Ignores target pages that no longer exist.
    const quint32 pageCount = document.getPdf()->pageCount();
    std::erase_if(_requests, [&](const auto& request) { return request.targetPage > pageCount; });

    Requests inverse;
    for (const auto& [element, targetPage, offset, targetIndex, measure] : _requests) {
        const auto page = element->page();
        const Matrix2D inverseRotation = rotationBetween(*document.getPdf()->getPage(targetPage), *page);
        inverse.push_back(
            {element, page->pageNumber(), -offset.transform(inverseRotation), element->index(), measureOf(element)});
    }
    // Undo must restore the elements from bottom to top, because each one needs those below it to get its old index.
    std::ranges::sort(inverse, {}, &ElementMoveRequest::targetIndex);
    document.getPdf()->moveElements(_requests);
    _inverseRequests = std::move(inverse);
}

void CommandModifyLine::apply(ICommandDelegate& document)
{
    const Line2D before = _markup->line();
    const auto measured = recordIfMeasured(_markup);
    document.getPdf()->modifyLinePoints(_markup, _line);
    if (_measured)
        document.getPdf()->updateElements({_measured});
    _line = before;
    _measured = measured;
}

void CommandModifyPolygon::apply(ICommandDelegate& document)
{
    const Polygon2D before = _markup->shape();
    const auto measured = recordIfMeasured(_markup);
    document.getPdf()->modifyShape(_markup, _shape);
    if (_measured)
        document.getPdf()->updateElements({_measured});
    _shape = before;
    _measured = measured;
}

void CommandClearPageAnnotations::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    const auto pages = pagesOf(*pdf, _pages);
    const auto removed = pdf->clearAnnotations(pages);
    _removed.assign(removed.begin(), removed.end());
}

void CommandFlattenPage::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    pdf->flattenAnnotations(pagesOf(*pdf, _pages), _includeForms);
}

void CommandImportXfdf::apply(ICommandDelegate& document)
{
    const auto pdf = document.getPdf();
    _skippedCount = pdf->importXfdf(_content);
}
