#include <viewer/tools/MeasuringScale.h>

#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/IPdfDocument.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

// Adds the region without an undo step, because the user has not drawn it.
Task<> addRegion(std::shared_ptr<DataViewport> region)
{
    co_await toPool();
    if (const auto document = region->page()->document())
        document->insertViewport(region);
}

} // namespace

void MeasuringScale::begin(std::shared_ptr<DocumentViewerPage> page, const Point2D& start, bool isMetric)
{
    _page = std::move(page);
    _start = start;
    _isMetric = isMetric;
    _measure.reset();
}

const std::shared_ptr<const IPdfMeasure>& MeasuringScale::findOrAddScale()
{
    const auto* const regions = _measure ? nullptr : _page->content()->viewports();
    if (!regions)
        return _measure;
    const auto paper = DataViewport::createFrom(_page->page(), _isMetric);
    if (const auto measure = DataViewport::findScale(*regions, {_start, _start}))
        return _measure = DataMeasure::isDefaultInOtherUnits(*measure, _isMetric) ? paper->measurement() : measure;
    addRegion(paper).forget();
    return _measure = paper->measurement();
}
