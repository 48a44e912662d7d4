#include <toolkit/ViewHelpers.h>
#include <views/controls/CommonVisualStates.h>
#include <views/controls/ViewRegion.h>

ViewRegion::~ViewRegion()
{
    if (isLoaded() && _bound)
        _bound->deactivate().forget();
}

void ViewRegion::setViewModel(ViewModelBase* viewModel)
{
    if (_viewModel == viewModel)
        return;
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    update();
}

void ViewRegion::setView(const QString& view)
{
    if (_view == view)
        return;
    _view = view;
    Q_EMIT viewChanged();
    update();
}

QString ViewRegion::requiredView() const
{
    return _view.isEmpty() && _viewModel ? viewNameOf(_viewModel) : _view;
}

void ViewRegion::componentComplete()
{
    AdaptiveContentBase::componentComplete();
    update();
}

void ViewRegion::update()
{
    _isOutdated = true;
    if (isComponentComplete() && !_isUpdating)
        updateView().forget();
}

Task<> ViewRegion::updateView()
{
    const QPointer<ViewRegion> self(this);
    _isUpdating = true;
    while (_isOutdated) {
        if (_isRecyclingEnabled && _bound && _viewModel && content() && requiredView() == _shownView) {
            _isOutdated = false;
            _bound = _viewModel;
            setContentViewModel(_viewModel);
            continue;
        }
        _bound = nullptr;
        co_await gotoStateAsync(content(), CommonVisualStates::STATE_Deactivated);
        if (!self)
            co_return;
        showLatest();
    }
    _isUpdating = false;
}

void ViewRegion::showLatest()
{
    _isOutdated = false;
    _shownView = requiredView();
    if (!_viewModel)
        return apply(_emptyTemplate, nullptr);
    if (showView(_shownView, _viewModel, _fallbackTemplate, _isFallbackDataBound))
        _bound = _viewModel;
    if (isLoaded())
        onActivate();
}

void ViewRegion::onActivate()
{
    if (!_bound)
        return;
    _bound->activate().forget();
    gotoStateAsync(content(), CommonVisualStates::STATE_Activated).forget();
}

void ViewRegion::onDeactivate()
{
    if (!_bound)
        return;
    _bound->deactivate().forget();
    gotoStateAsync(content(), CommonVisualStates::STATE_Deactivated).forget();
}
