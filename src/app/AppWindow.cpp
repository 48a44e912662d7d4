#include "AppWindow.h"

#include <platform/AccessibleLineEdit.h>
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

// Loads the QML files of the first screen on the engine's thread, while the view models are created on the UI thread.
void AppWindow::load()
{
    _preloaded.push_back(std::make_unique<QQmlComponent>(&_engine, windowFile, QQmlComponent::Asynchronous));
    for (const auto* view : {"MainMenu", "Tabs", "ViewAndLayout", "FavouriteTools", "Document"})
        _preloaded.push_back(AdaptiveContentBase::load(_engine, QString::fromLatin1(view)));
    IconFont::family();
}

void AppWindow::show(SplashViewModel& splash)
{
    _splash = sharedFrom(&splash);
    show("splash", &splash);
    QObject::connect(_window.get(), &QWindow::visibleChanged, &splash, [&splash](bool isVisible) {
        if (!isVisible)
            splash.cancel(); // the user has closed the window
    });
}

void AppWindow::show(const char* property, ViewModelBase* viewModel)
{
    const bool isNew = !_window;
    if (isNew)
        createWindow(property, viewModel);
    else
        _window->setProperty(property, QVariant::fromValue(viewModel));
    // Creates the focus keeper again whenever the content of the window changes. Its event filter must be installed
    // after those of the content, because the most recently installed filter is called first. Otherwise, it would miss
    // the events that the pages consume.
    _focusKeeper = std::make_unique<FocusKeeper>(*_window);
    if (!_isSizeRestored)
        restoreWindowSize();
    if (isNew)
        _window->setVisible(true); // `show` would reset the maximized state
}

void AppWindow::createWindow(const char* property, ViewModelBase* viewModel)
{
    QQmlComponent window(&_engine, windowFile); // waits until the files are loaded
    // These calls must follow the line above, which loads Qt Quick. Qt Quick installs its own accessibility factory,
    // and the factory that is installed last has priority.
    installAccessibility();
    installAccessibleLineEdit();
    std::unique_ptr<QObject> created(
        window.createWithInitialProperties({{QString::fromLatin1(property), QVariant::fromValue(viewModel)}}));
    _window.reset(qobject_cast<QQuickWindow*>(created.get()));
    if (!_window)
        throw InvalidOperationError(QStringLiteral("The window could not be created: ") + window.errorString());
    created.release(); // `_window` owns it now
    PenTip::showWhereNeeded(*_window);
    QObject::connect(_window.get(), &QWindow::visibleChanged, _window.get(), [this](bool isVisible) {
        if (isVisible)
            return;
        saveWindowSize();
        _closed();
    });
    // Sets the size of the content again after the window has moved to another screen. If the pixel ratio of the
    // screens differs, and the window is resized at the same time, Qt first uses a size in units of the old screen.
    const auto updateContentSize = [window = _window.get()] { window->contentItem()->setSize(window->size()); };
    QObject::connect(_window.get(), &QWindow::screenChanged, _window.get(), updateContentSize, Qt::QueuedConnection);
}

// Restores the size that the user has chosen, as far as the screen has room. If a slow start shows the splash screen,
// the settings are not loaded yet, so the window first has a default size.
void AppWindow::restoreWindowSize()
{
    _isSizeRestored = _bootstrapper.workspace() != nullptr;
    const ISettings* const settings = _isSizeRestored ? &_bootstrapper.context().settings() : nullptr;
    const QSize size =
        settings ? QSize(int(settings->windowWidth.value()), int(settings->windowHeight.value())) : QSize(1200, 900);
    constexpr int titleBar = 40;
    if (!(_window->windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen))) // the desktop may have maximized it
        _window->resize(size.boundedTo(QGuiApplication::primaryScreen()->availableSize() - QSize(0, titleBar)));
    if (settings && settings->isWindowMaximized.value())
        _window->setWindowStates(Qt::WindowMaximized);
}

void AppWindow::saveWindowSize() const
{
    if (!_isSizeRestored)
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
        qputenv("XDG_ACTIVATION_TOKEN", activationToken.toUtf8()); // Qt passes it to the desktop
    if (QX11Info::isPlatformX11()) // some window managers ignore requests that are older than the last click
        QX11Info::setAppTime(QX11Info::getTimestamp());
    _window->setWindowStates(_window->windowStates() & ~Qt::WindowMinimized);
    _window->raise();
    auto* const dialog = QGuiApplication::modalWindow(); // blocks keyboard input of our window while it is open
    (dialog && dialog->isExposed() ? dialog : _window.get())->requestActivate();
}
