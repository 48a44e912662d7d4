#include <views/workspace/WorkspaceCode.h>

#include <toolkit/PointerHub.h>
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
        stayAwake();
        break;
    case QEvent::MouseButtonPress:
    case QEvent::TabletPress:
    case QEvent::TouchBegin:
        closeMenu(static_cast<QPointerEvent*>(event)->point(0).scenePosition());
        break;
    default:
        break;
    }
    return false;
}

void WorkspaceCode::closeMenu(const QPointF& press)
{
    if (!_menu || _menu->contains(_menu->mapFromScene(press)))
        return;
    const auto* const popups = tryFindChild(_window->contentItem(), "QQuickOverlay");
    if (!popups || !popups->childAt(press.x(), press.y())) // one of the menu's own may reach beyond it
        runGuarded([this] { _viewModel->menuVM()->commandHide.execute(); });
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
