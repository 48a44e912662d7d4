#include <views/workspace/WorkspaceCode.h>

#include <context/tools/ITools.h>
#include <drawing/Conversions.h>
#include <toolkit/PointerRoute.h>
#include <toolkit/ViewHelpers.h>

#include <QGuiApplication>
#include <QPointerEvent>
#include <QQuickWindow>
#include <QStyleHints>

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

void WorkspaceCode::rest()
{
    if (!isAwake())
        return;
    _idle.stop();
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

// The event filter that was installed last is called first. Installing this one after that of PointerHub lets it also
// see events that a tool or a button handles.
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
    if (watched != _window || !_viewModel)
        return false;
    if (event->type() == QEvent::TabletMove || event->type() == QEvent::TabletPress) {
        _viewModel->presentation().context.tools().noticePen();
        _isFingerForMenu = false; // the touch came from the hand that holds the pen
    }
    switch (event->type()) {
    case QEvent::FocusOut:
        _onlyDragsWrite = QDeadlineTimer(QDeadlineTimer::Forever);
        break;
    // Some systems send this before the click that activates the window, others after it.
    case QEvent::FocusIn:
        if (!_onlyDragsWrite.hasExpired())
            _onlyDragsWrite.setRemainingTime(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        break;
    case QEvent::MouseMove: {
        const auto& move = static_cast<const QMouseEvent&>(*event);
        if (move.source() == Qt::MouseEventNotSynthesized) // otherwise, a pen or a finger has caused it
            stayAwake();
        passOnDrag(move);
        break;
    }
    case QEvent::MouseButtonDblClick: // sent right after the press, and withheld with it
        return _heldPress != nullptr;
    case QEvent::MouseButtonRelease:
        _heldPress.reset();
        break;
    case QEvent::TabletMove:
    case QEvent::TouchUpdate:
        if (!isWorking(*event))
            stayAwake();
        return _isTouchTaken && event->type() == QEvent::TouchUpdate;
    case QEvent::KeyPress: // may move the focus to a control that has faded out
        if (const int key = static_cast<const QKeyEvent&>(*event).key(); key == Qt::Key_Tab || key == Qt::Key_Backtab)
            stayAwake();
        break;
    case QEvent::MouseButtonPress:
        return holdBack(static_cast<const QMouseEvent&>(*event));
    case QEvent::TabletPress: {
        const auto& pen = static_cast<const QTabletEvent&>(*event);
        noticePress(pen);
        if (isBesideMenu(pen.scenePosition()))
            closeMenu();
        break;
    }
    case QEvent::TouchBegin:
        return beginTouch(static_cast<const QTouchEvent&>(*event));
    case QEvent::TouchEnd:
    case QEvent::TouchCancel:
        return endTouch(event->type() == QEvent::TouchEnd);
    default:
        break;
    }
    return false;
}

bool WorkspaceCode::noticePress(const QPointerEvent& event)
{
    const bool isForPages = isWorking(event) && isOnPages(event.points().first().scenePosition());
    if (isForPages)
        rest();
    else if (isAwake())
        stayAwake(); // the user may be tapping repeatedly on a control that would fade out
    return isForPages;
}

// A finger closes the menu only when it is lifted. Until then, it may belong to the hand that holds the pen, which is
// about to touch the page.
bool WorkspaceCode::beginTouch(const QTouchEvent& event)
{
    const bool isForPages = noticePress(event);
    const QPointF press = event.points().first().scenePosition();
    _isFingerForMenu = isBesideMenu(press) && !PointerHub::of(*_window).isHandResting();
    _isTouchTaken = _isFingerForMenu && isForPages;
    return _isTouchTaken;
}

bool WorkspaceCode::endTouch(bool isLifted)
{
    if (std::exchange(_isFingerForMenu, false) && isLifted)
        closeMenu();
    return std::exchange(_isTouchTaken, false);
}

// Delays a press that closes the menu or activates the window, so that a click does not draw a dot. The same applies to
// the second click of a double click that has closed a dialog. Presses of a pen are not delayed, because users do not
// tap with it to close something.
bool WorkspaceCode::holdBack(const QMouseEvent& press)
{
    _heldPress.reset();
    const bool isMouse = press.deviceType() == QInputDevice::DeviceType::Mouse;
    if (isMouse)
        stayAwake(); // otherwise, the next click on a control that has faded out would draw a dot on the page
    const bool isForMenu = isBesideMenu(press.scenePosition());
    const bool isForPages = isMouse && isWorking(press) && isOnPages(press.scenePosition());
    if (isForMenu) {
        closeMenu();
        _onlyDragsWrite.setRemainingTime(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    } else if (!isForPages) {
        _onlyDragsWrite = {};
    }
    if (_onlyDragsWrite.hasExpired() || !isForPages || !(isForMenu || leavesDots()))
        return false;
    _heldPress.reset(press.clone());
    return true;
}

bool WorkspaceCode::isBesideMenu(const QPointF& press) const
{
    if (!_menu || !_viewModel->menuVM()->commandHide.isEnabled() || _viewModel->dialogVM()
        || _menu->contains(_menu->mapFromScene(press)))
        return false;
    const auto* const popups = tryFindChild(_window->contentItem(), "QQuickOverlay");
    // A popup of the menu may extend beyond it.
    return !popups || !popups->childAt(press.x(), press.y());
}

void WorkspaceCode::closeMenu()
{
    runGuarded([this] { _viewModel->menuVM()->commandHide.execute(); });
}

// Whether the current tool uses the event. Such events do not show the controls that have faded out, because they would
// be in the way of the next stroke. With the hand tool, all events show them, so that users who have only a pen can
// reach them.
bool WorkspaceCode::isWorking(const QEvent& event) const
{
    IAppContext& context = _viewModel->presentation().context;
    const auto tool = context.tools().currentTool().value();
    const bool isTouch = event.type() == QEvent::TouchBegin || event.type() == QEvent::TouchUpdate;
    return tool && tool->type != ToolType::Pan
        && (!isTouch || context.settings().useTouchToAnnotate.value() || PointerHub::of(*_window).isHandResting());
}

// With these tools, each click changes the page. With others, a click may select a word even if it also activates the
// window.
bool WorkspaceCode::leavesDots() const
{
    const auto type = _viewModel->presentation().context.tools().currentTool().value()->type;
    return type == ToolType::Pen1 || type == ToolType::Pen2 || type == ToolType::Eraser;
}

void WorkspaceCode::passOnDrag(const QMouseEvent& move)
{
    if (move.buttons() == Qt::NoButton)
        _heldPress.reset(); // another window has received the release
    // Distance that a hand may move during a click. Even small handwriting is larger.
    constexpr double tremble = 4;
    // Does not use `scenePosition`, because Qt updates that of a stored event together with the next one.
    if (!_heldPress || (move.position() - _heldPress->position()).manhattanLength() < tremble)
        return;
    _onlyDragsWrite = {};
    const auto press = std::exchange(_heldPress, nullptr);
    QCoreApplication::sendEvent(_window, press.get());
}

// Whether a press at this position draws on a page. Items on a page, such as form fields, handle their own presses.
bool WorkspaceCode::isOnPages(const QPointF& press) const
{
    const auto route = PointerRoute::find(*_window, toPortable(press));
    return _pages && !route.isStockControl() && !route.stops().empty()
        && _pages->isAncestorOf(route.stops().front().item);
}

void WorkspaceCode::returnKeys()
{
    const auto* const focused = _window ? _window->activeFocusItem() : nullptr;
    const bool isInMenu = focused && _menu->isAncestorOf(focused) && !focused->property("visualFocus").toBool();
    if (_pages && (isInMenu || !focused || focused == _window->contentItem()))
        _pages->forceActiveFocus();
}

void WorkspaceCode::leave()
{
    auto& hide = _viewModel->menuVM()->commandHide;
    if (hide.isEnabled() && !_viewModel->overlayVM())
        hide.execute();
    else
        _viewModel->commandShowWorkspace.execute();
    if (_pages && !_viewModel->overlayVM())
        _pages->forceActiveFocus(); // the keys turn pages again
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
