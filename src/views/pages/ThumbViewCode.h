#pragma once

#include <framework/Commands.h>
#include <presentation/pages/PageManagerVM.h>

// State of the toolbar below the thumbnails.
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

// Handles taps, the selection and the edit mode of the page thumbnails. Does not change the pages itself, but executes
// the commands below, which the owner of the thumbnails sets.
class ThumbViewCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ObservableCollectionBase* pages READ pagesInQml WRITE setPages NOTIFY pagesChanged)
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

    // Opens the tapped page or, while the user selects a range, uses it as the first or last page of the range. Returns
    // false if the tap does neither, so that the list selects or deselects the page.
    Q_INVOKABLE bool tap(int index);
    Q_INVOKABLE void showSelectionMenu() { setToolbarState(ToolbarState::SelectionMenu); }
    // The next two taps choose the first and the last page.
    Q_INVOKABLE void selectRange() { setToolbarState(ToolbarState::RangeSelectFirstTip); }
    Q_INVOKABLE void endMenu(); // also cancels the selection of a range

    // Rotates `page`, or the selected pages if `page` is null.
    Q_INVOKABLE void rotate(bool isClockwise, IThumbVM* page = nullptr);
    Q_INVOKABLE void duplicatePages();
    Q_INVOKABLE void deletePages();

    Q_INVOKABLE void rememberOrder(); // called when the user starts to drag pages
    Q_INVOKABLE void reorder(); // called when the user has dropped the pages

    // Highlights these pages instead of the previous ones.
    void setHeroPages(const Thumbs& newHeroes);
    // Updates `visiblePages`. A page counts as visible if more than half of it is in view.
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
    ObservableCollectionBase* pagesInQml() const { return _pages; }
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
