#include <radial/dial/RotaryDialMenuCode.h>

void RotaryDialMenuCode::setViewModel(WorkspaceViewModel* viewModel)
{
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    if (const auto& menu = viewModel->presentation().rotaryDialMenu)
        _changed = menu->changed.subscribe([this] { refresh(); });
    updateDial();
}

void RotaryDialMenuCode::setIsEnabled(bool isEnabled)
{
    _isEnabled = isEnabled;
    Q_EMIT isEnabledChanged();
    updateDial();
}

void RotaryDialMenuCode::updateDial()
{
    if (const auto menu = _viewModel ? _viewModel->presentation().rotaryDialMenu : nullptr)
        menu->setEnabled(_isEnabled);
}

void RotaryDialMenuCode::refresh()
{
    const auto& menu = _viewModel->presentation().rotaryDialMenu;
    QStringList labels;
    QStringList icons;
    for (const IRotaryDialMenu::Entry& entry : menu->entries()) {
        labels << entry.label;
        icons << entry.icon;
    }
    setIcons(icons);
    setLabels(labels);
    setHighlighted(menu->highlighted());
}

void RotaryDialMenuCode::pick(int index) noexcept
{
    runGuarded([&] { _viewModel->presentation().rotaryDialMenu->pick(index); });
}
