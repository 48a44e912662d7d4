#include "AppWindow.h"

#include <toolkit/ScreenReader.h>

#include <QGuiApplication>
#include <QScreen>

AppWindow::AppWindow(const Bootstrapper& bootstrapper, std::function<void()> closed)
    : _bootstrapper(bootstrapper), _closed(std::move(closed))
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
    _splash = sharedFrom(&splash);
    show("splash", &splash);
    QObject::connect(_window.get(), &QWindow::visibleChanged, &splash, [&splash](bool isVisible) {
        if (!isVisible)
            splash.cancel(); // nobody is there any more to answer
    });
}

void AppWindow::show(const char* property, ViewModelBase* viewModel)
{
    const bool isNew = !_window;
    if (isNew)
        make(property, viewModel);
    else
        _window->setProperty(property, QVariant::fromValue(viewModel));
    if (!_isPlaced)
        restorePlace();
    if (isNew)
        _window->setVisible(true); // `show` would forget that it is maximized
}

void AppWindow::make(const char* property, ViewModelBase* viewModel)
{
    if (_markup->isError())
        throw InvalidOperationError(QStringLiteral("The window could not be made: ") + _markup->errorString());
    tellScreenReaders();
    std::unique_ptr<QObject> made(
        _markup->createWithInitialProperties({{QString::fromLatin1(property), QVariant::fromValue(viewModel)}}));
    _window.reset(qobject_cast<QQuickWindow*>(made.get()));
    if (!_window)
        throw InvalidOperationError(QStringLiteral("The window could not be made: ") + _markup->errorString());
    made.release(); // NOLINT(bugprone-unused-return-value): it is the window
    _focusKeeper = std::make_unique<FocusKeeper>(*_window);
    QObject::connect(_window.get(), &QWindow::visibleChanged, _window.get(), [this](bool isVisible) {
        if (isVisible)
            return;
        keepPlace();
        _closed();
    });
}

// As the user left it, as far as the screen has room. While a slow start is on its way, nobody knows that yet.
void AppWindow::restorePlace()
{
    _isPlaced = _bootstrapper.workspace() != nullptr;
    const ISettings* const settings = _isPlaced ? &_bootstrapper.context().settings() : nullptr;
    const QSize size =
        settings ? QSize(int(settings->windowWidth.value()), int(settings->windowHeight.value())) : QSize(1200, 900);
    constexpr int titleBar = 40;
    _window->resize(size.boundedTo(QGuiApplication::primaryScreen()->availableSize() - QSize(0, titleBar)));
    if (settings && settings->isWindowMaximized.value())
        _window->setWindowStates(Qt::WindowMaximized);
}

void AppWindow::keepPlace() const
{
    if (!_isPlaced)
        return;
    ISettings& settings = _bootstrapper.context().settings();
    const auto states = _window->windowStates();
    settings.isWindowMaximized.set(states.testFlag(Qt::WindowMaximized));
    if (states & (Qt::WindowMaximized | Qt::WindowFullScreen))
        return;
    settings.windowWidth.set(quint32(_window->width()));
    settings.windowHeight.set(quint32(_window->height()));
}

void AppWindow::raise(const QString& activationToken)
{
    if (!activationToken.isEmpty())
        qputenv("XDG_ACTIVATION_TOKEN", activationToken.toUtf8()); // Qt shows it to the desktop
    _window->setWindowStates(_window->windowStates() & ~Qt::WindowMinimized);
    _window->raise();
    _window->requestActivate();
}
