#include <radial/dial/WheelMenuCode.h>

void WheelMenuCode::setViewModel(WorkspaceViewModel* viewModel)
{
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    if (const auto& menu = viewModel->presentation().wheelMenu)
        _changed = menu->changed.subscribe([this] { refresh(); });
    updateWheel();
}

void WheelMenuCode::setIsEnabled(bool isEnabled)
{
    _isEnabled = isEnabled;
    Q_EMIT isEnabledChanged();
    updateWheel();
}

void WheelMenuCode::updateWheel()
{
    if (const auto menu = _viewModel ? _viewModel->presentation().wheelMenu : nullptr)
        menu->setEnabled(_isEnabled);
}

void WheelMenuCode::refresh()
{
    const auto& menu = _viewModel->presentation().wheelMenu;
    QStringList labels;
    QStringList icons;
    for (const IWheelMenu::Entry& entry : menu->entries()) {
        labels << entry.label;
        icons << entry.icon;
    }
    setIcons(icons);
    setLabels(labels);
    setHighlighted(menu->highlighted());
}

void WheelMenuCode::pick(int index) noexcept
{
    runGuarded([&] { _viewModel->presentation().wheelMenu->pick(index); });
}
