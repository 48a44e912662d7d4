#include <viewer/tools/MeasuringScale.h>

#include <document/DataViewport.h>
#include <document/IPdfDocument.h>
#include <viewer/pages/DocumentViewerPage.h>

namespace {

// It is no step of the history: nobody has drawn it.
Task<> addRegion(std::shared_ptr<DataViewport> region)
{
    co_await toPool();
    if (const auto document = region->page()->document())
        document->appendViewport(region);
}

} // namespace

void MeasuringScale::begin(std::shared_ptr<DocumentViewerPage> page, const Point2D& start, bool isMetric)
{
    _page = std::move(page);
    _start = start;
    _isMetric = isMetric;
    _measure.reset();
}

const std::shared_ptr<const IPdfMeasure>& MeasuringScale::measure()
{
    const auto* const regions = _measure ? nullptr : _page->content()->viewports();
    if (!regions)
        return _measure;
    for (const auto& region : *regions)
        if (region->bounds().contains(_start) && region->measurement())
            return _measure = region->measurement();
    const auto region = DataViewport::createFrom(_page->page(), _isMetric);
    addRegion(region).forget();
    return _measure = region->measurement();
}
