#pragma once

#include <presentation/menus/DocumentOptionsViewModel.h>
#include <presentation/menus/TabsViewModel.h>
#include <presentation/navigation/DocNavigationVM.h>

// Visible part of the main menu: the strip of buttons with an open panel (`Full`), or only the strip, which covers a
// part of the document (`Minimized`) or is next to it (`Normal`).
namespace MainMenuVisibilities {
Q_NAMESPACE
QML_NAMED_ELEMENT(MainMenuVisibility)
enum class MainMenuVisibility { Minimized = 0, Normal = 1, Full = 2 };
Q_ENUM_NS(MainMenuVisibility)
} // namespace MainMenuVisibilities
using MainMenuVisibilities::MainMenuVisibility;

// The main menu: a strip of buttons, and the panel that they open next to it.
//
// Only one panel is opened or closed at a time. `subMenu` must not change while the previous panel slides out, because
// the new panel would be closed together with it.
class MainMenuVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Menu, MainMenu)

    template <class T> using Value = Observable<MainMenuVM, T>;
    template <class T> using ReadOnlyValue = ObservableReadOnly<MainMenuVM, T>;

    Value<MainMenuVisibility> _visibilityState{this};
    Value<MainMenuVisibility> _pinningState{this};
    Value<std::shared_ptr<IViewModel>> _subMenu{this};

    Q_PROPERTY(ObservableReadOnlyBase* visibilityState READ visibilityStateInQml CONSTANT)
    Q_PROPERTY(ObservableReadOnlyBase* pinningState READ pinningStateInQml CONSTANT)
    Q_PROPERTY(ObservableReadOnlyBase* subMenu READ subMenuInQml CONSTANT)
    SETTING(isSubMenuPinned)
    OBSERVABLE(bool, canTogglePinMenu, true)
    Q_PROPERTY(bool isAnnotatingWithTouch READ isAnnotatingWithTouch WRITE setIsAnnotatingWithTouch NOTIFY
            isAnnotatingWithTouchChanged)
    Q_PROPERTY(bool isFavouritesVisible READ isFavouritesVisible WRITE setIsFavouritesVisible NOTIFY
            isFavouritesVisibleChanged)
    Q_PROPERTY(bool isTouchEnabled READ isTouchEnabled CONSTANT)
    Q_PROPERTY(IProtractor* protractor READ protractor CONSTANT)
    PROPERTY(int, documentCount, setDocCount)
    PROPERTY(bool, isDocumentActive, setIsDocumentActive) // the selected document is displayed, or has no pages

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
    // `Full` if the panel is pinned, so that it stays open. Otherwise, the visibility of the menu while the panel is
    // closed: `Normal` if the menu is pinned, and `Minimized` if not.
    ReadOnlyValue<MainMenuVisibility> pinningState{_pinningState};
    ReadOnlyValue<std::shared_ptr<IViewModel>> subMenu{_subMenu}; // the current panel, or null

    bool isAnnotatingWithTouch() const { return _context.settings().useTouchToAnnotate.value(); }
    void setIsAnnotatingWithTouch(bool isOn) { _context.settings().useTouchToAnnotate.set(isOn); }
    bool isFavouritesVisible() const;
    void setIsFavouritesVisible(bool isVisible);
    bool isTouchEnabled() const { return _context.isTouchEnabled(); }
    IProtractor* protractor() const { return _presentation.main.protractor().get(); }

    // Called by the workspace when the open documents change. An inactive menu ignores changes of the list, because it
    // reads the whole list when it is activated.
    void addDocs(const std::vector<QUuid>& docIds) { updateTabs(&TabsViewModel::addDocs, docIds); }
    void removeDocs(const std::vector<QUuid>& docIds) { updateTabs(&TabsViewModel::removeDocs, docIds); }
    void clearDocs() { updateTabs(&TabsViewModel::clearDocs); }
    void notifyDocNameChanged(QUuid docId) { updateTabs(&TabsViewModel::notifyDocNameChanged, docId); }
    void refreshFirstPage(QUuid docId) { updateTabs(&TabsViewModel::refreshThumb, docId); }
    void setDocHasUnsavedChanges(QUuid docId, bool hasUnsavedChanges);
    // Called after the workspace has replaced the view model of the document, which happens some time after another
    // document was selected.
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
    // Returns false on the UI thread. On other threads, runs the command on the UI thread, and returns true.
    bool redirectToUiThread(
        void (MainMenuVM::*command)(), const std::source_location& caller = std::source_location::current());

    Task<> show(SubMenu chosen); // null shows the previous panel, or the tabs if there is none
    Task<> hide();
    Task<> showTabbedDocuments();
    Task<> showPages();
    Task<> showNavigation();
    Task<> waitForAnimation(std::chrono::milliseconds time);
    bool isShowing(ViewType type) const;

    void onMainMenuPinned(bool isPinned);
    Task<> onSubMenuPinned(bool isPinned);
    void onSelectedDocChanged(const Document& old, const Document& now);

    const std::shared_ptr<TabsViewModel>& tabs();
    const std::shared_ptr<DocumentOptionsViewModel>& options();
    template <class... A, class... B> void updateTabs(void (TabsViewModel::*change)(A...), const B&... arguments)
    {
        if (_tabs && isActive())
            (_tabs.get()->*change)(arguments...);
    }

    ObservableReadOnlyBase* visibilityStateInQml() { return &visibilityState; }
    ObservableReadOnlyBase* pinningStateInQml() { return &pinningState; }
    ObservableReadOnlyBase* subMenuInQml() { return &subMenu; }

    Presentation& _presentation;
    IAppContext& _context;
    IMainMenuDelegate& _delegate;
    std::shared_ptr<TabsViewModel> _tabs; // created when first shown
    std::shared_ptr<DocumentOptionsViewModel> _options;

    AsyncLock _showHideLock;
    std::stop_source _animationWait; // ends the wait for an animation
    std::vector<Subscription> _subscriptions;
    Subscription _loadingStateChanged;
};
