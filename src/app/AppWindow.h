#pragma once

#include "App.h"

#include <toolkit/FocusKeeper.h>
#include <toolkit/lists/ListWheel.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>

class AppWindow : public IAppWindow {
public:
    AppWindow(const Bootstrapper& bootstrapper, std::function<void()> closed);

    void load() override;
    void show(SplashViewModel& splash) override;
    void show(WorkspaceViewModel& workspace) override { show("workspace", &workspace); }
    // Brings the window to the front. The token proves to the desktop that the user has requested it.
    void raise(const QString& activationToken);
    QQuickWindow& window() const { return *_window; }

private:
    void show(const char* property, ViewModelBase* viewModel);
    void createWindow(const char* property, ViewModelBase* viewModel);
    void restoreWindowSize();
    void saveWindowSize() const;

    const Bootstrapper& _bootstrapper;
    const std::function<void()> _closed;
    bool _isSizeRestored = false;
    QQmlEngine _engine;
    std::vector<std::unique_ptr<QQmlComponent>> _preloaded; // QML files of the first screen; may still be loading
    std::shared_ptr<SplashViewModel> _splash;
    std::unique_ptr<QQuickWindow> _window; // destroyed before the view models that it shows
    std::unique_ptr<FocusKeeper> _focusKeeper;
    ListWheel _listWheel;
};
