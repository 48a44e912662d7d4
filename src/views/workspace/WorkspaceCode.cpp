#include <views/workspace/WorkspaceCode.h>

#include <drawing/Conversions.h>
#include <toolkit/PointerRoute.h>
#include <toolkit/ViewHelpers.h>

#include <QPointerEvent>
#include <QQuickWindow>

using namespace std::chrono_literals;

WorkspaceCode::WorkspaceCode()
{
    _idle.setSingleShot(true);
    _idle.setInterval(3s);
    connect(&_idle, &QTimer::timeout, this, &WorkspaceCode::isAwakeChanged);
    _idle.start();
}

void WorkspaceCode::stayAwake()
{
    const bool wasAwake = isAwake();
    _idle.start();
    if (!wasAwake)
        Q_EMIT isAwakeChanged();
}

void WorkspaceCode::setViewModel(WorkspaceViewModel* viewModel)
{
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    connect(viewModel, &WorkspaceViewModel::currentPageChanged, this, &WorkspaceCode::stayAwake);
}

void WorkspaceCode::setMenu(QQuickItem* menu)
{
    if (_menu == menu)
        return;
    _menu = menu;
    Q_EMIT menuChanged();
    connect(menu, &QQuickItem::windowChanged, this, &WorkspaceCode::watchWindow);
    watchWindow();
}

// The latest filter hears first: after the hub has its own, this one also hears of what a tool or a button takes.
void WorkspaceCode::watchWindow()
{
    _window = _menu->window();
    if (!_window)
        return;
    PointerHub::of(*_window);
    QCoreApplication::instance()->installEventFilter(this);
}

bool WorkspaceCode::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != _window)
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::TabletMove:
    case QEvent::TouchUpdate:
    case QEvent::KeyPress: // it may lead to a control that has faded
        stayAwake();
        break;
    case QEvent::MouseButtonPress: {
        const auto& press = static_cast<const QMouseEvent&>(*event);
        const bool isMouse = press.deviceType() == QInputDevice::DeviceType::Mouse;
        return closeMenu(press.scenePosition()) && isMouse && isOnPages(press.scenePosition());
    }
    case QEvent::TabletPress:
    case QEvent::TouchBegin:
        closeMenu(static_cast<QPointerEvent*>(event)->point(0).scenePosition());
        break;
    default:
        break;
    }
    return false;
}

bool WorkspaceCode::closeMenu(const QPointF& press)
{
    auto& hide = _viewModel->menuVM()->commandHide;
    if (!_menu || !hide.isEnabled() || _viewModel->dialogVM() || _menu->contains(_menu->mapFromScene(press)))
        return false;
    const auto* const popups = tryFindChild(_window->contentItem(), "QQuickOverlay");
    if (popups && popups->childAt(press.x(), press.y())) // one of the menu's own may reach beyond it
        return false;
    runGuarded([&] { hide.execute(); });
    return true;
}

// A click that puts the menu away leaves no dot. Pens go on writing: nobody taps with them to close something.
bool WorkspaceCode::isOnPages(const QPointF& press) const
{
    const auto route = PointerRoute::find(*_window, toPortable(press));
    return _pages && !route.stops().empty() && _pages->isAncestorOf(route.stops().front().item);
}

void WorkspaceCode::leave()
{
    auto& hide = _viewModel->menuVM()->commandHide;
    if (hide.isEnabled() && !_viewModel->overlayVM())
        hide.execute();
    else
        _viewModel->commandShowWorkspace.execute();
}

QStringList WorkspaceCode::documents(const QList<QUrl>& urls)
{
    QStringList paths;
    for (const QUrl& url : urls)
        if (url.isLocalFile() && url.path().endsWith(u".pdf", Qt::CaseInsensitive))
            paths << url.toLocalFile();
    return paths;
}

void WorkspaceCode::drop(const QList<QUrl>& urls)
{
    _viewModel->openReadOnly(documents(urls)).forget();
}
