#include <presentation/menus/MainMenuVM.h>

#include <framework/Delay.h>
#include <framework/UIThread.h>

using namespace std::chrono_literals;
using enum MainMenuVisibility;

namespace {

constexpr auto closingDuration = 300ms; // longer than the animation in the view that closes the panel
constexpr auto unpinningDuration = 125ms;

} // namespace

MainMenuVM::MainMenuVM(Presentation& presentation, IMainMenuDelegate& delegate)
    : _presentation(presentation), _context(presentation.context), _delegate(delegate)
{
}

Task<> MainMenuVM::onInitialize()
{
    setDocCount(_delegate.getDocCount());
    auto& settings = _context.settings();
    auto& favourites = _presentation.main.favouritesVisibility;
    _subscriptions.push_back(_context.documents().selectedContextDoc().attachAndNotify(
        [this](auto*, const Document& old, const Document& now) { onSelectedDocChanged(old, now); }));
    _subscriptions.push_back(
        settings.isMainMenuPinned.attachAndNotify([this](bool, bool isPinned) { onMainMenuPinned(isPinned); }));
    _subscriptions.push_back(settings.isSubMenuPinned.changed.subscribe(
        [this](bool, bool isPinned) { onSubMenuPinned(isPinned).forget(); }));
    _subscriptions.push_back(
        settings.useTouchToAnnotate.changed.subscribe([this](bool, bool) { notify({"isAnnotatingWithTouch"}); }));
    _subscriptions.push_back(favourites.changed.subscribe([this](auto, auto) { notify({"isFavouritesVisible"}); }));
    if (settings.isSubMenuPinned.value())
        co_await onSubMenuPinned(true);
}

Task<> MainMenuVM::onDispose()
{
    _subscriptions.clear();
    _loadingStateChanged.reset();
    _animationWait.request_stop();
    const auto lock = co_await _showHideLock.lock();
}

bool MainMenuVM::isFavouritesVisible() const
{
    return _presentation.main.areFavouritesVisible();
}

void MainMenuVM::setIsFavouritesVisible(bool isVisible)
{
    if (isVisible != isFavouritesVisible())
        _presentation.main.toggleFavourites(isVisible);
}

bool MainMenuVM::redirectToUiThread(void (MainMenuVM::*command)(), const std::source_location& caller)
{
    if (UIThread::isUIThread())
        return false;
    UIThread::invoke([self = sharedFrom(this), command] { (self.get()->*command)(); });
    Logger::write(SeverityLevel::Warning, QStringLiteral("This method was incorrectly called on a background thread"),
        {}, caller);
    return true;
}

void MainMenuVM::onShow()
{
    if (!redirectToUiThread(&MainMenuVM::onShow))
        show(nullptr).forget();
}

void MainMenuVM::onHide()
{
    if (!redirectToUiThread(&MainMenuVM::onHide))
        hide().forget();
}

void MainMenuVM::onToggle()
{
    if (redirectToUiThread(&MainMenuVM::onToggle))
        return;
    if (visibilityState.value() == Full)
        commandHide.execute();
    else
        commandShow.execute();
}

Task<> MainMenuVM::show(SubMenu chosen)
{
    const auto self = sharedFrom(this);
    _animationWait.request_stop();
    const auto lock = co_await _showHideLock.lock();
    if (!chosen && !subMenu.value())
        chosen = tabs();
    if (chosen)
        _subMenu.set(chosen);
    refreshSelectedDoc(); // the selected document may have changed
    _visibilityState.set(Full);
    commandHide.setIsEnabled(!_context.settings().isSubMenuPinned.value());
}

Task<> MainMenuVM::hide()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _showHideLock.lock();
    commandHide.setIsEnabled(false);
    if (pinningState.value() != Normal) {
        _visibilityState.set(Minimized);
        co_return;
    }
    _visibilityState.set(Normal);
    co_await waitForAnimation(closingDuration);
    _subMenu.set(nullptr);
}

// Waits until an animation in the view has ended. Opening a panel ends the wait early.
Task<> MainMenuVM::waitForAnimation(std::chrono::milliseconds time)
{
    _animationWait = {};
    try {
        co_await delay(time, _animationWait.get_token());
    } catch (const CanceledError&) { // only the wait was canceled
    }
}

Task<> MainMenuVM::showTabbedDocuments()
{
    try {
        co_await show(tabs());
    } catch (const InvalidOperationError&) {
        Logger::write(std::current_exception(), true,
            QStringLiteral("There is an issue when showing active documents. Check XAML bindings."));
    } catch (...) {
        Logger::write(std::current_exception(), true, QStringLiteral("Failed to init SubMenu to TabsViewModel."));
    }
}

Task<> MainMenuVM::showPages()
{
    if (const SubMenu pages = _delegate.getPageManagerVM())
        co_await show(pages);
}

Task<> MainMenuVM::showNavigation()
{
    const auto self = sharedFrom(this);
    const auto navigation = _delegate.getDocNavigationVM();
    if (!navigation)
        co_return;
    co_await navigation->activate();
    co_await show(navigation);
}

Task<> MainMenuVM::showNavigationMenu(int index)
{
    const auto self = sharedFrom(this);
    const auto navigation = _delegate.getDocNavigationVM();
    if (!navigation) {
        Logger::write(SeverityLevel::Warning,
            QStringLiteral("Attempted to select submenu %1 when selected document is null").arg(index));
        co_return;
    }
    co_await navigation->activate(); // creates its parts
    navigation->parts->selectedIndex.set(index);
    co_await show(navigation);
}

void MainMenuVM::onMainMenuPinned(bool isPinned)
{
    if (pinningState.value() == Full)
        return;
    _pinningState.set(isPinned ? Normal : Minimized);
    _visibilityState.set(pinningState.value());
    if (isPinned)
        _subMenu.set(nullptr);
}

Task<> MainMenuVM::onSubMenuPinned(bool isPinned)
{
    const auto self = sharedFrom(this);
    if (isPinned) {
        _pinningState.set(Full);
        co_return co_await show(nullptr);
    }
    canTogglePinMenu.set(false);
    _pinningState.set(_context.settings().isMainMenuPinned.value() ? Normal : Minimized);
    co_await waitForAnimation(unpinningDuration);
    commandHide.setIsEnabled(true);
    commandHide.execute();
    canTogglePinMenu.set(true);
}

void MainMenuVM::onSelectedDocChanged(const Document& old, const Document& now)
{
    _loadingStateChanged.reset();
    if (!now)
        setIsDocumentActive(false);
    else
        _loadingStateChanged = now->loadingState.attachAndNotify([this](auto*, auto, DocLoadingState state) {
            using enum DocLoadingState;
            setIsDocumentActive(state == Blank || state == Opened || state == Invalid);
        });
    if (!old != !now)
        commandHide.execute();
}

// Replaces a panel of the previous document by that of the selected one. Does not open the menu.
void MainMenuVM::refreshSelectedDoc()
{
    const auto replacePanel = [this](const SubMenu& newPanel) { _subMenu.set(newPanel ? newPanel : tabs()); };
    if (isShowing(ViewType::Pages))
        replacePanel(_delegate.getPageManagerVM());
    if (isShowing(ViewType::DocumentNavigation)) {
        const int part = dynamic_cast<DocNavigationVM&>(*subMenu.value()).parts->selectedIndex.value();
        const auto next = _delegate.getDocNavigationVM();
        if (next && part >= 0) // shows the same part as before, such as the bookmarks
            next->firstPart = part;
        replacePanel(next);
    }
    if (_tabs)
        _tabs->setSelectedDoc(_delegate.getSelectedDocId());
    if (_options)
        _options->selectDoc(_delegate.getSelectedDocVM());
}

bool MainMenuVM::isShowing(ViewType type) const
{
    return subMenu.value() && subMenu.value()->id() == static_cast<int>(type);
}

void MainMenuVM::setDocHasUnsavedChanges(QUuid docId, bool hasUnsavedChanges)
{
    if (_tabs)
        _tabs->setIsDocUnsavedState(docId, hasUnsavedChanges);
}

const std::shared_ptr<TabsViewModel>& MainMenuVM::tabs()
{
    if (!_tabs) {
        _tabs = makeShared<TabsViewModel>(_presentation.main, _delegate);
        addDependent(_tabs).forget();
    }
    return _tabs;
}

const std::shared_ptr<DocumentOptionsViewModel>& MainMenuVM::options()
{
    if (!_options) {
        _options = makeShared<DocumentOptionsViewModel>(_presentation, _delegate);
        connect(_options.get(), &DocumentOptionsViewModel::pasted, this, [this] { commandHide.execute(); });
        addDependent(_options).forget();
    }
    return _options;
}
