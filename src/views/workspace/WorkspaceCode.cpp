#include <views/workspace/WorkspaceCode.h>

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

void WorkspaceCode::watchWindow()
{
    if (_window)
        _window->removeEventFilter(this);
    _window = _menu->window();
    if (_window)
        _window->installEventFilter(this);
}

// The window's latest filter hears first, also of what a tool or a button takes.
bool WorkspaceCode::eventFilter(QObject* /*window*/, QEvent* event)
{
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
    if (_menu && !_menu->contains(_menu->mapFromScene(press)))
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
