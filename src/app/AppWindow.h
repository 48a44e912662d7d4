#pragma once

#include "App.h"

#include <toolkit/FocusKeeper.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>

class AppWindow : public IAppWindow {
public:
    explicit AppWindow(std::function<void()> closed);

    void load() override;
    void show(SplashViewModel& splash) override;
    void show(WorkspaceViewModel& workspace) override { show("workspace", &workspace); }
    // Brings it to the front. The token tells the desktop that the user wants that.
    void raise(const QString& activationToken);
    QQuickWindow& window() const { return *_window; }

private:
    void show(const char* property, ViewModelBase* viewModel);

    QQmlEngine _engine;
    std::unique_ptr<QQmlComponent> _markup;
    std::unique_ptr<QQuickWindow> _window; // goes before the state that it shows
    std::unique_ptr<FocusKeeper> _focusKeeper;
    const std::function<void()> _closed;
};
