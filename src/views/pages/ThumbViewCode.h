#pragma once

#include <framework/Commands.h>
#include <presentation/pages/PageManagerVM.h>

// What the strip below the thumbnails shows.
namespace ToolbarStates {
Q_NAMESPACE
QML_NAMED_ELEMENT(ToolbarState)
enum class ToolbarState {
    EditMode = 0,
    BrowseMode = 1,
    Collapsed = 2,
    SelectionMenu = 3,
    RangeSelectFirstTip = 4,
    RangeSelectSecondTip = 5
};
Q_ENUM_NS(ToolbarState)
} // namespace ToolbarStates
using ToolbarStates::ToolbarState;

// What the grid of thumbnails does with its pages: a tap opens a page, or selects it while pages are being edited. It
// edits none itself: commands of the owner get the pages that they are for.
class ThumbViewCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* pages READ pagesInMarkup WRITE setPages NOTIFY pagesChanged)
    LIST(std::shared_ptr<IThumbVM>, selectedPages) // in the order in which they were selected
    Q_PROPERTY(bool hasSelection READ hasSelection NOTIFY hasSelectionChanged)
    Q_PROPERTY(bool isToolbarVisible READ isToolbarVisible WRITE setIsToolbarVisible NOTIFY isToolbarVisibleChanged)
    Q_PROPERTY(bool isEditModeEnabled READ isEditModeEnabled WRITE setIsEditModeEnabled NOTIFY isEditModeEnabledChanged)
    Q_PROPERTY(ToolbarStates::ToolbarState toolbarState READ toolbarState NOTIFY toolbarStateChanged)
    Q_PROPERTY(bool isSelectingRange READ isSelectingRange NOTIFY toolbarStateChanged)

    Q_PROPERTY(ICommand* commandThumbTapped MEMBER commandThumbTapped NOTIFY commandsChanged) // takes a page number
    Q_PROPERTY(ICommand* commandRotatePages MEMBER commandRotatePages NOTIFY commandsChanged)
    Q_PROPERTY(ICommand* commandDuplicatePages MEMBER commandDuplicatePages NOTIFY commandsChanged)
    Q_PROPERTY(ICommand* commandDeletePages MEMBER commandDeletePages NOTIFY commandsChanged)
    Q_PROPERTY(ICommand* commandPageReorder MEMBER commandPageReorder NOTIFY commandsChanged)

public:
    using Thumb = std::shared_ptr<IThumbVM>;
    using Thumbs = std::vector<Thumb>;
    using Pages = ReadOnlyObservableCollection<Thumb>;

    ThumbViewCode();

    void setPages(ObservableCollectionBase* pages);
    bool hasSelection() const { return !selectedPages.isEmpty(); }
    bool isToolbarVisible() const { return _isToolbarVisible; }
    void setIsToolbarVisible(bool isVisible);
    bool isEditModeEnabled() const { return _isEditModeEnabled; }
    void setIsEditModeEnabled(bool isEnabled);
    ToolbarState toolbarState() const { return _toolbarState; }
    bool isSelectingRange() const;

    QPointer<ICommand> commandThumbTapped;
    QPointer<ICommand> commandRotatePages;
    QPointer<ICommand> commandDuplicatePages;
    QPointer<ICommand> commandDeletePages;
    QPointer<ICommand> commandPageReorder;

    // False: the list selects or unselects the page.
    Q_INVOKABLE bool tap(int index);
    Q_INVOKABLE void showSelectionMenu() { setToolbarState(ToolbarState::SelectionMenu); }
    Q_INVOKABLE void selectRange() { setToolbarState(ToolbarState::RangeSelectFirstTip); } // the next two taps tell
    Q_INVOKABLE void endMenu(); // also that of a range, which is then given up

    // For the selected pages, or for one.
    Q_INVOKABLE void rotate(bool isClockwise, IThumbVM* page = nullptr);
    Q_INVOKABLE void duplicatePages();
    Q_INVOKABLE void deletePages();

    // Around a drag.
    Q_INVOKABLE void rememberOrder();
    Q_INVOKABLE void reorder();

    // These are told to stand out, instead of those before.
    void setHeroPages(const Thumbs& newHeroes);
    // Pages of which more than half is in view; asked again some time after the view has moved.
    Q_INVOKABLE void updateVisiblePages(double offset, double height, double itemHeight, int columns);
    const Thumbs& visiblePages() const { return _visiblePages; }

    Q_SIGNAL void commandsChanged();
    Q_SIGNAL void pagesChanged();
    Q_SIGNAL void hasSelectionChanged();
    Q_SIGNAL void isToolbarVisibleChanged();
    Q_SIGNAL void isEditModeEnabledChanged();
    Q_SIGNAL void toolbarStateChanged();
    Q_SIGNAL void visiblePagesChanged();

private:
    ObservableCollectionBase* pagesInMarkup() const { return _pages; }
    void setToolbarState(ToolbarState state);
    void selectRangeTo(int index);

    QPointer<Pages> _pages;
    bool _isToolbarVisible = true;
    bool _isEditModeEnabled = true;
    ToolbarState _toolbarState = ToolbarState::EditMode;
    Thumb _firstRangeSelectItem;
    Thumbs _pagesBeforeReorder;
    Thumbs _heroPages;
    Thumbs _visiblePages;
    Subscription _selectionChanged;
};
