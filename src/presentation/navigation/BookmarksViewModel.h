#pragma once

#include <presentation/document/NavigationDelegates.h>
#include <presentation/navigation/TreeNodeBase.h>
#include <presentation/ViewType.h>
#include <services/LoadingState.h>

// A row of the bookmarks panel.
class BookmarksItemViewModel : public TreeNodeBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the list of bookmarks.")
    PROPERTY(int, targetPageNumber, setTargetPageNumber) // 0 if the bookmark leads to no page

public:
    explicit BookmarksItemViewModel(std::shared_ptr<IPdfBookmark> data) : data(std::move(data)) { refresh(); }

    const std::shared_ptr<IPdfBookmark> data;

    void refresh();
};

// The panel with the bookmarks of the document, as a tree. After each change of the outline, only the differences are
// applied to the tree, so that expanded bookmarks stay expanded.
class BookmarksViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Bookmarks)
    using Node = std::shared_ptr<TreeNodeBase>;
    using Item = std::shared_ptr<BookmarksItemViewModel>;

    Q_PROPERTY(TreeRoot* bookmarks READ bookmarksInQml CONSTANT)
    Q_PROPERTY(BookmarksItemViewModel* selectedBookmark READ selectedInQml NOTIFY selectedBookmarkChanged)
    PROPERTY(LoadingStates::LoadingState, loadingState, setLoadingState)
    PROPERTY(bool, isAddMenuVisible, setIsAddMenuVisible)
    PROPERTY(bool, isModifyingExpansion, setIsModifyingExpansion) // the menu for expanding or collapsing all is open
    Q_PROPERTY(bool isPageSyncingActive READ isPageSyncingActive WRITE setIsPageSyncingActive NOTIFY
            isPageSyncingActiveChanged) // the selection follows the current page
    COMMAND_WITH(Item, commandSelect, [this](const Item& item) { selectAndGoTo(item); }) // also goes to its page
    COMMAND(commandCreateTop, [this] { create(commandCreateTop, nullptr, 0); })
    COMMAND(commandCreateBottom, [this] { create(commandCreateBottom, nullptr, -1); })
    COMMAND(commandCreateAfter, [this] { createAfter(); }, false) // these four are enabled while a bookmark is selected
    COMMAND(commandCreateInside, [this] { create(commandCreateInside, _selected->data, -1); }, false)
    COMMAND(commandEdit, [this] { edit(); }, false)
    COMMAND(commandDelete, [this] { remove(); }, false)
    COMMAND(commandExpandAll, [this] { expandAll(true); })
    COMMAND(commandCollapseAll, [this] { expandAll(false); })
    COMMAND(commandSyncCurrentPage, [this] { select(findClosestBookmark(_document.getCurrentPage())); })

public:
    BookmarksViewModel(IAppContext& context, IBookmarksDelegate& document) : _context(context), _document(document) { }

    const std::shared_ptr<TreeRoot> bookmarks = makeShared<TreeRoot>();

    const Item& selectedBookmark() const { return _selected; }
    bool isPageSyncingActive() const { return _isPageSyncingActive; }
    void setIsPageSyncingActive(bool isActive);

    // Called by the view model of the document.
    void updateCurrentPage(int currentPage);
    Task<> updateBookmarks();

    Q_SIGNAL void selectedBookmarkChanged();
    Q_SIGNAL void isPageSyncingActiveChanged();

private:
    using Record = std::shared_ptr<DataBookmark>;

    Task<> onActivate() override { return updateBookmarks(); }

    TreeRoot* bookmarksInQml() const { return bookmarks.get(); }
    BookmarksItemViewModel* selectedInQml() const { return _selected.get(); }

    void select(const Item& item); // without going to its page
    void selectAndGoTo(const Item& item);
    Item findClosestBookmark(int page) const; // null if there is none up to that page
    void expandAll(bool isExpanded);

    void create(ICommand& command, std::shared_ptr<IPdfBookmark> parent, int index);
    void createAfter();
    void create(ICommand& command, Record record);
    Task<> askAndCreate(Record record);
    void edit();
    Task<> askAndEdit(Item item);
    void remove();
    Task<> askAndRemove(Item item);
    Task<> run(ICommand& command, QString failureTitle, std::function<Task<>()> work);
    void enableCommands();

    IAppContext& _context;
    IBookmarksDelegate& _document;
    Item _selected;
    bool _isPageSyncingActive = false;
    AsyncLock _bookmarkLock; // serializes updates
    bool _isStale = false; // true if the outline may have changed since the last update began
};
