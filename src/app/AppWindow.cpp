#include "AppWindow.h"

#include <platform/DialogReader.h>
#include <toolkit/IconFont.h>
#include <toolkit/PenTip.h>
#include <toolkit/ScreenReader.h>
#include <views/controls/AdaptiveContentBase.h>

#include <QGuiApplication>
#include <QScreen>
#include <QtGui/private/qtx11extras_p.h>

namespace {

const QUrl windowFile(QStringLiteral("qrc:/qt/qml/Quillmark/App/AppWindow.qml"));

} // namespace

AppWindow::AppWindow(const Bootstrapper& bootstrapper, std::function<void()> closed)
    : _bootstrapper(bootstrapper), _closed(std::move(closed))
{
    _engine.addImportPath(QStringLiteral("qrc:/qt/qml"));
}

// The engine's own thread reads the markup of the first screen, while the state of the program is made here.
void AppWindow::load()
{
    _read.push_back(std::make_unique<QQmlComponent>(&_engine, windowFile, QQmlComponent::Asynchronous));
    for (const auto* view : {"MainMenu", "Tabs", "ViewAndLayout", "FavouriteTools", "Document"})
        _read.push_back(AdaptiveContentBase::load(_engine, QString::fromLatin1(view)));
    IconFont::family();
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
    // The latest filter hears first: made anew after the workspace has come, it also hears of what the pages take.
    _focusKeeper = std::make_unique<FocusKeeper>(*_window);
    if (!_isPlaced)
        restorePlace();
    if (isNew)
        _window->setVisible(true); // `show` would forget that it is maximized
}

void AppWindow::make(const char* property, ViewModelBase* viewModel)
{
    QQmlComponent window(&_engine, windowFile); // waits for what is still to be read
    tellScreenReaders(); // only now: until then the engine's thread loads Qt Quick, which does the same there
    tellOfDialogs();
    std::unique_ptr<QObject> made(
        window.createWithInitialProperties({{QString::fromLatin1(property), QVariant::fromValue(viewModel)}}));
    _window.reset(qobject_cast<QQuickWindow*>(made.get()));
    if (!_window)
        throw InvalidOperationError(QStringLiteral("The window could not be made: ") + window.errorString());
    made.release(); // it is the window
    PenTip::showWhereNeeded(*_window);
    QObject::connect(_window.get(), &QWindow::visibleChanged, _window.get(), [this](bool isVisible) {
        if (isVisible)
            return;
        keepPlace();
        _closed();
    });
    // Of what comes at once, Qt tells the last size as it would be on the screen that the window has just left.
    const auto measure = [window = _window.get()] { window->contentItem()->setSize(window->size()); };
    QObject::connect(_window.get(), &QWindow::screenChanged, _window.get(), measure, Qt::QueuedConnection);
}

// As the user left it, as far as the screen has room. While a slow start is on its way, nobody knows that yet.
void AppWindow::restorePlace()
{
    _isPlaced = _bootstrapper.workspace() != nullptr;
    const ISettings* const settings = _isPlaced ? &_bootstrapper.context().settings() : nullptr;
    const QSize size =
        settings ? QSize(int(settings->windowWidth.value()), int(settings->windowHeight.value())) : QSize(1200, 900);
    constexpr int titleBar = 40;
    if (!(_window->windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen))) // by the desktop, in a slow start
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
    if (QX11Info::isPlatformX11()) // some desktops only obey what is newer than the last click anywhere
        QX11Info::setAppTime(QX11Info::getTimestamp());
    _window->setWindowStates(_window->windowStates() & ~Qt::WindowMinimized);
    _window->raise();
    auto* const dialog = QGuiApplication::modalWindow(); // our window takes no letters before it is closed
    (dialog && dialog->isExposed() ? dialog : _window.get())->requestActivate();
}
