#include "AppWindow.h"

#include <QGuiApplication>
#include <QScreen>

AppWindow::AppWindow(std::function<void()> closed) : _closed(std::move(closed))
{
    _engine.addImportPath(QStringLiteral("qrc:/qt/qml"));
}

void AppWindow::load()
{
    _markup =
        std::make_unique<QQmlComponent>(&_engine, QUrl(QStringLiteral("qrc:/qt/qml/Quillmark/App/AppWindow.qml")));
}

void AppWindow::show(SplashViewModel& splash)
{
    show("splash", &splash);
    QObject::connect(_window.get(), &QWindow::visibleChanged, &splash, [&splash](bool isVisible) {
        if (!isVisible)
            splash.cancel(); // nobody is there any more to answer
    });
}

void AppWindow::show(const char* property, ViewModelBase* viewModel)
{
    if (_window) {
        _window->setProperty(property, QVariant::fromValue(viewModel));
        return;
    }
    if (_markup->isError())
        throw InvalidOperationError(QStringLiteral("The window could not be made: ") + _markup->errorString());
    constexpr int titleBar = 40;
    const QSize room = QGuiApplication::primaryScreen()->availableSize() - QSize(0, titleBar);
    std::unique_ptr<QObject> made(
        _markup->createWithInitialProperties({{QString::fromLatin1(property), QVariant::fromValue(viewModel)},
            {QStringLiteral("width"), std::min(1200, room.width())},
            {QStringLiteral("height"), std::min(900, room.height())}}));
    _window.reset(qobject_cast<QQuickWindow*>(made.get()));
    if (!_window)
        throw InvalidOperationError(QStringLiteral("The window could not be made: ") + _markup->errorString());
    made.release(); // NOLINT(bugprone-unused-return-value): it is the window
    _focusKeeper = std::make_unique<FocusKeeper>(*_window);
    QObject::connect(_window.get(), &QWindow::visibleChanged, _window.get(), [closed = _closed](bool isVisible) {
        if (!isVisible)
            closed();
    });
}

void AppWindow::raise(const QString& activationToken)
{
    if (!activationToken.isEmpty())
        qputenv("XDG_ACTIVATION_TOKEN", activationToken.toUtf8()); // Qt shows it to the desktop
    _window->setWindowStates(_window->windowStates() & ~Qt::WindowMinimized);
    _window->raise();
    _window->requestActivate();
}
