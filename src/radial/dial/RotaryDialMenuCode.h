#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

// Provides the entries of the rotary dial's menu.
class RotaryDialMenuCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    PROPERTY(QStringList, labels, setLabels)
    PROPERTY(QStringList, icons, setIcons)
    PROPERTY(int, highlighted, setHighlighted, -1) // -1 while the menu is closed
    // The rotary dial is ignored while this is false, for example while a dialog blocks the menu.
    Q_PROPERTY(bool isEnabled READ isEnabled WRITE setIsEnabled NOTIFY isEnabledChanged REQUIRED)

public:
    RotaryDialMenuCode() : NotifyBase(Owner::Qml) { }

    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    bool isEnabled() const { return _isEnabled; }
    void setIsEnabled(bool isEnabled);
    Q_INVOKABLE void pick(int index) noexcept;
    Q_INVOKABLE void close() noexcept { pick(-1); }

    Q_SIGNAL void isEnabledChanged();
    Q_SIGNAL void viewModelChanged();

private:
    void refresh();
    void updateDial();

    QPointer<WorkspaceViewModel> _viewModel;
    Subscription _changed;
    bool _isEnabled = true;
};
