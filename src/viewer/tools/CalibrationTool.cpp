#include <viewer/tools/CalibrationTool.h>

#include <context/documents/ContextDoc.h>
#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <document/DataViewport.h>
#include <geometry/LineArrow.h>
#include <numbers>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <QUuid>
#include <viewer/pages/DocumentViewerGraphicLayer.h>
#include <viewer/pages/DocumentViewerPage.h>

void CalibrationTool::processVisiblePages(
    DocumentViewer& viewer, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages)
{
    std::erase_if(_shownPages, [&](const auto& shown) { return !std::ranges::count(pages, shown->page.lock()); });
    for (const auto& shown : _shownPages)
        for (const auto& region : shown->regions)
            region->refresh();
    for (const auto& page : pages) {
        if (std::ranges::any_of(_shownPages, [&](const auto& shown) { return shown->page.lock() == page; }))
            continue;
        auto& shown = *_shownPages.emplace_back(std::make_unique<ShownPage>(page));
        shown.contentEvents = page->content()->completed.subscribe([&shown, viewer = QPointer(&viewer)] {
            if (viewer)
                showRegions(*viewer, shown);
        });
        showRegions(viewer, shown);
    }
}

void CalibrationTool::showRegions(const DocumentViewer& viewer, ShownPage& shown)
{
    shown.regions.clear();
    const auto page = shown.page.lock();
    const auto* const regions = page ? page->content()->viewports() : nullptr;
    if (!regions)
        return;
    for (const auto& region : *regions)
        if (region->measurement())
            shown.regions.push_back(std::make_unique<ViewportVisual>(viewer, page, region));
}

void CalibrationTool::onDragStarted(const Point2D& start)
{
    _line = std::make_shared<LineArrow>();
    _line->line = {start, start};
    _line->startStyle = _line->endStyle = LineEndStyle::ArrowOpen;
    _line->thickness = static_cast<float>(3 / page()->scale());
    _line->strokeColor = 0xCC000000;
    _layer = std::make_shared<DocumentViewerGraphicLayer>(_line);
    page()->attach(_layer);
}

void CalibrationTool::onDragUpdated(const Line2D& line, bool isConstrained)
{
    constexpr double interval = std::numbers::pi / 16;
    if (line.length() <= 0)
        return;
    _line->line = isConstrained ? line.snapTo(interval) : line;
    _layer->invalidate();
    _layer->apply();
}

void CalibrationTool::onDragCompleted()
{
    const auto form = makeShared<ViewportFormViewModel>(context().settings().isMetric.value());
    form->setTitle(QStringLiteral("Calibrate Page"));
    const double resolution = page()->page()->resolution();
    form->setMeasured(Length::fromPostScriptPoints(_line->line.length() * resolution));
    std::optional<Rectangle2D> detail;
    if (const auto* const regions = page()->content()->viewports())
        if (const auto region = DataViewport::findRegion(*regions, {_line->line.point1, _line->line.point1})) {
            form->setUnitOf(*region->measurement(), resolution);
            // CAD programs often store the scale of a sheet in a region that covers all but the margins. Such a region
            // counts as the whole page.
            const Rectangle2D shown = page()->page()->cropBounds();
            if (region->bounds().intersect(shown).area() <= shown.area() / 2)
                detail = region->bounds();
        }

    _layer->commit(); // keeps the line visible, but lets the user scroll while the dialog is open
    const PendingCalibration calibration{document(), page()->page(), detail, std::exchange(_layer, nullptr), form};
    if (auto* const modal = viewer().modal())
        calibrate(context(), *modal, calibration).forget();
    else
        calibration.layer->clear();
}

void CalibrationTool::onDragCanceled()
{
    std::exchange(_layer, nullptr)->clear();
}

Task<> CalibrationTool::calibrate(IAppContext& context, IModalService& modal, PendingCalibration calibration)
{
    const ScopedRelease line([&calibration] { calibration.layer->clear(); });
    const auto& form = *calibration.form;
    co_await modal.enqueue(calibration.form);

    std::vector<std::shared_ptr<IPdfViewport>> regions;
    const auto add = [&](const std::shared_ptr<IPdfPage>& page, const Rectangle2D& bounds) {
        const auto region = std::make_shared<DataViewport>();
        region->setPage(page);
        region->setBounds(bounds);
        region->setId(QUuid::createUuid().toString(QUuid::WithoutBraces));
        region->setName(form.viewportName());
        region->setMeasurement(form.createMeasure(page->resolution()));
        regions.push_back(region);
    };
    const auto pages = form.applyToDocument() ? calibration.document->getPages() : std::vector{calibration.page};
    co_await toPool(); // on the UI thread, `cropBounds()` only estimates the size of pages that were not read yet
    if (!calibration.detail || form.applyToDocument())
        for (const auto& page : pages)
            add(page, page->cropBounds());
    if (calibration.detail)
        add(calibration.page, *calibration.detail);
    co_await toUi();
    try {
        co_await calibration.document->calibratePages(std::move(regions));
    } catch (const std::exception&) {
        notifyFailure(context, QStringLiteral("The scale could not be set."));
    }
}
