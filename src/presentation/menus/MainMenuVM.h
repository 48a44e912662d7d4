#pragma once

#include <presentation/menus/DocumentOptionsViewModel.h>
#include <presentation/menus/TabsViewModel.h>
#include <presentation/navigation/DocNavigationVM.h>

// How much of the main menu shows. `Full` is the open panel. Without it the strip of buttons stays: over the document
// when `Minimized`, beside it when `Normal`.
namespace MainMenuVisibilities {
Q_NAMESPACE
QML_NAMED_ELEMENT(MainMenuVisibility)
enum class MainMenuVisibility { Minimized = 0, Normal = 1, Full = 2 };
Q_ENUM_NS(MainMenuVisibility)
} // namespace MainMenuVisibilities
using MainMenuVisibilities::MainMenuVisibility;

// The main menu: a strip of buttons, and the one panel that they open beside it.
//
// Panels are opened and closed in turn. While one still slides out, the next is not chosen yet, or it would go with it.
class MainMenuVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Menu, MainMenu)

    template <class T> using Value = Observable<MainMenuVM, T>;
    template <class T> using ReadOnlyValue = ObservableReadOnly<MainMenuVM, T>;

    Value<MainMenuVisibility> _visibilityState{this};
    Value<MainMenuVisibility> _pinningState{this};
    Value<std::shared_ptr<IViewModel>> _subMenu{this};

    Q_PROPERTY(ObservableReadOnlyBase* visibilityState READ visibilityStateInMarkup CONSTANT)
    Q_PROPERTY(ObservableReadOnlyBase* pinningState READ pinningStateInMarkup CONSTANT)
    Q_PROPERTY(ObservableReadOnlyBase* subMenu READ subMenuInMarkup CONSTANT)
    SETTING(isSubMenuPinned)
    OBSERVABLE(bool, canTogglePinMenu, true)
    Q_PROPERTY(bool isAnnotatingWithTouch READ isAnnotatingWithTouch WRITE setIsAnnotatingWithTouch NOTIFY
            isAnnotatingWithTouchChanged)
    Q_PROPERTY(bool isFavouritesVisible READ isFavouritesVisible WRITE setIsFavouritesVisible NOTIFY
            isFavouritesVisibleChanged)
    Q_PROPERTY(bool isTouchEnabled READ isTouchEnabled CONSTANT)
    Q_PROPERTY(IProtractor* protractor READ protractor CONSTANT)
    PROPERTY(int, documentCount, setDocCount)
    PROPERTY(bool, isDocumentActive, setIsDocumentActive) // there is something to work on

    COMMAND(commandShow, [this] { onShow(); })
    COMMAND(commandHide, [this] { onHide(); })
    COMMAND(commandToggle, [this] { onToggle(); })
    COMMAND(commandShowTabbedDocuments, [this] { showTabbedDocuments().forget(); })
    COMMAND(commandShowPages, [this] { showPages().forget(); })
    COMMAND(commandShowDocumentOptions, [this] { show(options()).forget(); })
    COMMAND(commandShowNavigation, [this] { showNavigation().forget(); })
    COMMAND(commandShowSearch, [this] { showNavigationMenu(DocNavigationVM::Search).forget(); })
    COMMAND(commandShowMarkupHistory, [this] { showNavigationMenu(DocNavigationVM::MarkupHistory).forget(); })
    COMMAND(commandShowBookmarks, [this] { showNavigationMenu(DocNavigationVM::Bookmarks).forget(); })
    COMMAND(commandSave, [this] { _delegate.saveDocument(); }, false) // enabled while there is something to save

public:
    MainMenuVM(Presentation& presentation, IMainMenuDelegate& delegate);

    ReadOnlyValue<MainMenuVisibility> visibilityState{_visibilityState};
    ReadOnlyValue<MainMenuVisibility> pinningState{_pinningState}; // what it goes back to
    ReadOnlyValue<std::shared_ptr<IViewModel>> subMenu{_subMenu}; // the panel; null for none

    bool isAnnotatingWithTouch() const { return _context.settings().useTouchToAnnotate.value(); }
    void setIsAnnotatingWithTouch(bool isOn) { _context.settings().useTouchToAnnotate.set(isOn); }
    bool isFavouritesVisible() const;
    void setIsFavouritesVisible(bool isVisible);
    bool isTouchEnabled() const { return _context.isTouchEnabled(); }
    IProtractor* protractor() const { return _presentation.main.protractor().get(); }

    // The workspace tells what happens to the open documents. An inactive menu reads the whole list when it is needed.
    void addDocs(const std::vector<QUuid>& docIds) { tellTabs(&TabsViewModel::addDocs, docIds); }
    void removeDocs(const std::vector<QUuid>& docIds) { tellTabs(&TabsViewModel::removeDocs, docIds); }
    void clearDocs() { tellTabs(&TabsViewModel::clearDocs); }
    void notifyDocNameChanged(QUuid docId) { tellTabs(&TabsViewModel::notifyDocNameChanged, docId); }
    void refreshFirstPage(QUuid docId) { tellTabs(&TabsViewModel::refreshThumb, docId); }
    void setDocHasUnsavedChanges(QUuid docId, bool hasUnsavedChanges);
    // The view model of another document is shown now, or none: that comes later than the document's selection.
    void refreshSelectedDoc();

    Task<> showNavigationMenu(int index);

    Q_SIGNAL void isAnnotatingWithTouchChanged();
    Q_SIGNAL void isFavouritesVisibleChanged();

private:
    using SubMenu = std::shared_ptr<IViewModel>;
    using Document = std::shared_ptr<ContextDoc>;

    Task<> onInitialize() override;
    Task<> onDispose() override;

    void onShow();
    void onHide();
    void onToggle();
    // True when the call came on another thread, and was sent on to the UI thread.
    bool isSentToUi(
        void (MainMenuVM::*command)(), const std::source_location& caller = std::source_location::current());

    Task<> show(SubMenu chosen); // null: the panel that was there last, or else the tabs
    Task<> hide();
    Task<> showTabbedDocuments();
    Task<> showPages();
    Task<> showNavigation();
    Task<> pause(std::chrono::milliseconds time);
    bool isShowing(ViewType type) const;

    void onMainMenuPinned(bool isPinned);
    Task<> onSubMenuPinned(bool isPinned);
    void onSelectedDocChanged(const Document& old, const Document& now);

    const std::shared_ptr<TabsViewModel>& tabs();
    const std::shared_ptr<DocumentOptionsViewModel>& options();
    template <class... A, class... B> void tellTabs(void (TabsViewModel::*change)(A...), const B&... arguments)
    {
        if (_tabs && isActive())
            (_tabs.get()->*change)(arguments...);
    }

    ObservableReadOnlyBase* visibilityStateInMarkup() { return &visibilityState; }
    ObservableReadOnlyBase* pinningStateInMarkup() { return &pinningState; }
    ObservableReadOnlyBase* subMenuInMarkup() { return &subMenu; }

    Presentation& _presentation;
    IAppContext& _context;
    IMainMenuDelegate& _delegate;
    std::shared_ptr<TabsViewModel> _tabs; // made when first shown
    std::shared_ptr<DocumentOptionsViewModel> _options;

    AsyncLock _showHideLock;
    std::stop_source _pausing; // ends the pause while a panel slides out
    std::vector<Subscription> _subscriptions;
    Subscription _loadingStateChanged;
};
