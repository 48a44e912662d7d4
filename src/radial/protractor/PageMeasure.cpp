#include <radial/protractor/PageMeasure.h>

#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/ElementChangeArgs.h>
#include <document/IPdfPage.h>
#include <framework/UiEvents.h>

void PageMeasure::setViewModel(WorkspaceViewModel* viewModel)
{
    if (_viewModel)
        disconnect(_viewModel, nullptr, this, nullptr);
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    connect(viewModel, &WorkspaceViewModel::currentPageChanged, this, &PageMeasure::onPageChanged);
    connect(viewModel, &WorkspaceViewModel::documentVMChanged, this, &PageMeasure::onPageChanged);
    _isMetricChanged = viewModel->presentation().context.settings().isMetric.changed.subscribe(
        [this](const auto&...) { Q_EMIT changed(); });
    onPageChanged();
}

void PageMeasure::setViewer(DocumentViewer* viewer)
{
    if (_viewer)
        disconnect(_viewer, nullptr, this, nullptr);
    _viewer = viewer;
    Q_EMIT viewerChanged();
    if (viewer)
        connect(viewer, &DocumentViewer::displayScaleChanged, this, &PageMeasure::changed);
    Q_EMIT changed();
}

PageCalibration PageMeasure::pageCalibration() const
{
    const bool isMetric = _viewModel && _viewModel->presentation().context.settings().isMetric.value();
    if (_measurement && !DataMeasure::isDefaultInOtherUnits(*_measurement, isMetric))
        return PageCalibration(_measurement);
    return PageCalibration(isMetric ? LengthUnit::Millimeters : LengthUnit::Inches, _page ? _page->resolution() : 1);
}

void PageMeasure::onPageChanged()
{
    const auto document = _viewModel->documentVM();
    const int number = _viewModel->currentPage();
    _viewportsChanged.reset();
    _page = document && number > 0 && number <= document->getPageCount()
        ? document->contextDoc()->getPage(static_cast<quint32>(number))
        : nullptr;
    if (!_page)
        return;
    _viewportsChanged =
        subscribeOnUi(_page->viewportsChanged, [this](const auto&...) { readPage(this, _page).forget(); });
    readPage(this, _page).forget();
}

Task<> PageMeasure::readPage(QPointer<PageMeasure> self, std::shared_ptr<IPdfPage> page)
{
    co_await toPool();
    // Finds the scale that applies to the whole page. The page is reduced by one point on each side, because viewports
    // with rounded coordinates may be slightly smaller than the page.
    const Rectangle2D shown = page->cropBounds().pad(-1);
    const auto measurement = DataViewport::findScale(page->searchViewports(), shown);
    co_await toUi();
    if (!self || self->_page != page)
        co_return;
    self->_measurement = measurement;
    Q_EMIT self->changed();
}
