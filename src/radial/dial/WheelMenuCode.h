#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

// Provides the entries of the wheel device's menu.
class WheelMenuCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    PROPERTY(QStringList, labels, setLabels)
    PROPERTY(QStringList, icons, setIcons)
    PROPERTY(int, highlighted, setHighlighted, -1) // -1 while the menu is closed
    // The wheel device is ignored while this is false, for example while a dialog blocks the menu.
    Q_PROPERTY(bool isEnabled READ isEnabled WRITE setIsEnabled NOTIFY isEnabledChanged REQUIRED)

public:
    WheelMenuCode() : NotifyBase(Owner::Qml) { }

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
    void updateWheel();

    QPointer<WorkspaceViewModel> _viewModel;
    Subscription _changed;
    bool _isEnabled = true;
};
