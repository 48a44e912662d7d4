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

void WorkspaceCode::fadeControls()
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

// Installs the event filter of this class after that of `PointerHub`. The most recently installed filter is called
// first, so that this class also receives the events that a tool or a button handles.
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
        _viewModel->presentation().context.tools().onPenUsed();
        _closesMenuOnRelease = false; // the touch came from the hand that holds the pen
    }
    switch (event->type()) {
    case QEvent::FocusOut:
        _ignoreClicksUntil = QDeadlineTimer(QDeadlineTimer::Forever);
        break;
    // The click that activates the window must not draw. Some systems send it before this event, others after it.
    case QEvent::FocusIn:
        if (!_ignoreClicksUntil.hasExpired())
            _ignoreClicksUntil.setRemainingTime(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        break;
    case QEvent::MouseMove: {
        const auto& move = static_cast<const QMouseEvent&>(*event);
        if (move.source() == Qt::MouseEventNotSynthesized) // otherwise, a pen or a finger has caused it
            stayAwake();
        sendDelayedPress(move);
        break;
    }
    case QEvent::MouseButtonDblClick: // sent right after the press, and withheld with it
        return _delayedPress != nullptr;
    case QEvent::MouseButtonRelease:
        _delayedPress.reset();
        break;
    case QEvent::TabletMove:
    case QEvent::TouchUpdate:
        if (!isToolInput(*event))
            stayAwake();
        return _isTouchWithheld && event->type() == QEvent::TouchUpdate;
    case QEvent::KeyPress: // may move the focus to a control that has faded out
        if (const int key = static_cast<const QKeyEvent&>(*event).key(); key == Qt::Key_Tab || key == Qt::Key_Backtab)
            stayAwake();
        break;
    case QEvent::MouseButtonPress:
        return delayPress(static_cast<const QMouseEvent&>(*event));
    case QEvent::TabletPress: {
        const auto& pen = static_cast<const QTabletEvent&>(*event);
        onPress(pen);
        if (isOutsideMenu(pen.scenePosition()))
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

bool WorkspaceCode::onPress(const QPointerEvent& event)
{
    const bool isForPages = isToolInput(event) && isOnPages(event.points().first().scenePosition());
    if (isForPages)
        fadeControls();
    else if (isAwake())
        stayAwake(); // the user may be tapping repeatedly on a control that would fade out
    return isForPages;
}

// A finger closes the menu only when it is lifted. Until then, it may belong to the hand that holds the pen, which is
// about to touch the page.
bool WorkspaceCode::beginTouch(const QTouchEvent& event)
{
    const bool isForPages = onPress(event);
    const QPointF press = event.points().first().scenePosition();
    _closesMenuOnRelease = isOutsideMenu(press) && !PointerHub::of(*_window).isPenNear();
    _isTouchWithheld = _closesMenuOnRelease && isForPages;
    return _isTouchWithheld;
}

bool WorkspaceCode::endTouch(bool isReleased)
{
    if (std::exchange(_closesMenuOnRelease, false) && isReleased)
        closeMenu();
    return std::exchange(_isTouchWithheld, false);
}

// Withholds a press that closes the menu or activates the window until the mouse moves, so that a click does not draw a
// dot. The same applies to the second click of a double click that has closed a dialog. Presses of a pen are not
// withheld, because users do not tap with the pen to close something.
bool WorkspaceCode::delayPress(const QMouseEvent& press)
{
    _delayedPress.reset();
    const bool isMouse = press.deviceType() == QInputDevice::DeviceType::Mouse;
    if (isMouse)
        stayAwake(); // otherwise, the next click on a control that has faded out would draw a dot on the page
    const bool isForMenu = isOutsideMenu(press.scenePosition());
    const bool isForPages = isMouse && isToolInput(press) && isOnPages(press.scenePosition());
    if (isForMenu) {
        closeMenu();
        _ignoreClicksUntil.setRemainingTime(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    } else if (!isForPages) {
        _ignoreClicksUntil = {};
    }
    if (_ignoreClicksUntil.hasExpired() || !isForPages || !(isForMenu || changesPageOnClick()))
        return false;
    _delayedPress.reset(press.clone());
    return true;
}

bool WorkspaceCode::isOutsideMenu(const QPointF& press) const
{
    if (!_menu || !_viewModel->menuVM()->commandHide.isEnabled() || _viewModel->dialogVM()
        || _menu->contains(_menu->mapFromScene(press)))
        return false;
    const auto* const popups = tryFindChild(_window->contentItem(), "QQuickOverlay");
    // A pop-up of the menu may extend beyond the menu.
    return !popups || !popups->childAt(press.x(), press.y());
}

void WorkspaceCode::closeMenu()
{
    runGuarded([this] { _viewModel->menuVM()->commandHide.execute(); });
}

// Whether the current tool uses the event. Such events do not show the controls that have faded out, because these
// would be in the way of the next stroke. With the hand tool, all events show them, so that users who have only a pen
// can reach the controls.
bool WorkspaceCode::isToolInput(const QEvent& event) const
{
    IAppContext& context = _viewModel->presentation().context;
    const auto tool = context.tools().currentTool().value();
    const bool isTouch = event.type() == QEvent::TouchBegin || event.type() == QEvent::TouchUpdate;
    return tool && tool->type != ToolType::Pan
        && (!isTouch || context.settings().useTouchToAnnotate.value() || PointerHub::of(*_window).isPenNear());
}

// Whether each click with the current tool changes the page. Only such clicks are withheld when they activate the
// window, because with other tools the click may be intended, for example to select a word.
bool WorkspaceCode::changesPageOnClick() const
{
    const auto type = _viewModel->presentation().context.tools().currentTool().value()->type;
    return type == ToolType::Pen1 || type == ToolType::Pen2 || type == ToolType::Eraser;
}

void WorkspaceCode::sendDelayedPress(const QMouseEvent& move)
{
    if (move.buttons() == Qt::NoButton)
        _delayedPress.reset(); // the button was released over another window
    // Distance that a hand may move during a click. Even small handwriting is larger.
    constexpr double clickTolerance = 4;
    // Uses `position`, because Qt changes the `scenePosition` of a stored event when the next event arrives.
    if (!_delayedPress || (move.position() - _delayedPress->position()).manhattanLength() < clickTolerance)
        return;
    _ignoreClicksUntil = {};
    const auto press = std::exchange(_delayedPress, nullptr);
    QCoreApplication::sendEvent(_window, press.get());
}

// Whether a press at this position draws on a page. Items on a page, such as form fields, handle their own presses.
bool WorkspaceCode::isOnPages(const QPointF& press) const
{
    const auto route = PointerRoute::find(*_window, toPortable(press));
    return _pages && !route.isStockControl() && !route.listenerEntries().empty()
        && _pages->isAncestorOf(route.listenerEntries().front().item);
}

void WorkspaceCode::returnFocus()
{
    const auto* const focused = _window ? _window->activeFocusItem() : nullptr;
    const bool isInMenu = focused && _menu->isAncestorOf(focused) && !focused->property("visualFocus").toBool();
    if (_pages && (isInMenu || !focused || focused == _window->contentItem()))
        _pages->forceActiveFocus();
}

void WorkspaceCode::closeFrontmost()
{
    auto& hide = _viewModel->menuVM()->commandHide;
    if (hide.isEnabled() && !_viewModel->overlayVM())
        hide.execute();
    else
        _viewModel->commandShowWorkspace.execute();
    if (_pages && !_viewModel->overlayVM())
        _pages->forceActiveFocus(); // so that the keys turn pages again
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
