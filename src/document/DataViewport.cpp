#include <document/DataViewport.h>

#include <document/DataMeasure.h>
#include <document/IPdfPage.h>

#include <QUuid>

#include <ranges>

namespace {

// Whether this is the default viewport, which is added if no scale was chosen.
bool isDefaultViewport(const IPdfViewport& viewport)
{
    const auto measure = viewport.measurement();
    return (DataMeasure::isDefaultInOtherUnits(*measure, true) || DataMeasure::isDefaultInOtherUnits(*measure, false))
        && viewport.bounds().contains(viewport.page()->bounds().pad(-1));
}

} // namespace

std::shared_ptr<DataViewport> DataViewport::createFrom(const std::shared_ptr<IPdfViewport>& viewport)
{
    auto record = std::make_shared<DataViewport>();
    record->setPage(viewport->page());
    record->setBounds(viewport->bounds());
    record->setIndex(viewport->index());
    record->_id = viewport->id();
    record->_name = viewport->name();
    if (const auto measurement = viewport->measurement())
        record->_measurement = DataMeasure::createCopy(*measurement);
    return record;
}

std::shared_ptr<DataViewport> DataViewport::createCopy(const std::shared_ptr<IPdfViewport>& viewport)
{
    auto record = createFrom(viewport);
    record->setIndex(-1);
    record->_id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    return record;
}

std::shared_ptr<DataViewport> DataViewport::createFrom(const std::shared_ptr<IPdfPage>& page, bool isMetric)
{
    const LengthUnit unit = isMetric ? LengthUnit::Millimeters : LengthUnit::Inches;
    auto record = std::make_shared<DataViewport>();
    record->setPage(page);
    record->setBounds(page->bounds());
    record->_id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    record->_name = QStringLiteral("Page %1").arg(page->pageNumber());
    record->_measurement = DataMeasure::createNew(1, unit, 1, unit, isMetric ? 0 : 2, page->resolution());
    return record;
}

std::shared_ptr<IPdfViewport> DataViewport::findRegion(
    const std::vector<std::shared_ptr<IPdfViewport>>& viewports, const Rectangle2D& area)
{
    std::shared_ptr<IPdfViewport> defaultScale;
    for (const auto& viewport : viewports | std::views::reverse) {
        const auto measure = viewport->measurement();
        if (!measure || measure->scaleX().empty() || !viewport->bounds().contains(area))
            continue;
        if (!isDefaultViewport(*viewport))
            return viewport;
        // The default viewport is only a fallback, because earlier versions of this program appended it after viewports
        // by other software.
        defaultScale = viewport;
    }
    return defaultScale;
}

std::shared_ptr<const IPdfMeasure> DataViewport::findScale(
    const std::vector<std::shared_ptr<IPdfViewport>>& viewports, const Rectangle2D& area)
{
    const auto viewport = findRegion(viewports, area);
    return viewport ? viewport->measurement() : nullptr;
}
