#include <presentation/navigation/BookmarksViewModel.h>

#include <document/IPdfPage.h>
#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <presentation/RunCommand.h>

#include <unordered_set>

namespace {

using Branches = std::vector<BookmarkBranch>;

const std::shared_ptr<IPdfBookmark>& dataOf(const TreeNodeBase::Node& node)
{
    return static_cast<const BookmarksItemViewModel&>(*node).data;
}

int pageNumberOf(const IPdfBookmark& bookmark)
{
    const auto page = bookmark.targetPage();
    return page ? static_cast<int>(page->pageNumber()) : 0;
}

void updateNodes(TreeNodeBase& parent, const Branches& branches);

TreeNodeBase::Node createNode(const BookmarkBranch& branch)
{
    const auto node = makeShared<BookmarksItemViewModel>(branch.bookmark);
    updateNodes(*node, branch.children);
    return node;
}

// Updates the nodes below `parent`. Keeps the nodes of bookmarks that still exist, so that they stay expanded.
void updateNodes(TreeNodeBase& parent, const Branches& branches)
{
    std::unordered_set<std::shared_ptr<IPdfBookmark>> bookmarks;
    for (const BookmarkBranch& branch : branches)
        bookmarks.insert(branch.bookmark);
    for (int first = parent.count(); first > 0; --first) { // removes adjacent nodes in one step
        const int end = first;
        while (first > 0 && !bookmarks.contains(dataOf(parent.items()[first - 1])))
            --first;
        parent.removeRange(first, end - first);
    }

    int index = 0;
    for (auto branch = branches.begin(); branch != branches.end();) {
        const auto matchesBranch = [&] {
            return index < parent.count() && dataOf(parent.items()[index]) == branch->bookmark;
        };
        if (matchesBranch()) {
            auto& node = static_cast<BookmarksItemViewModel&>(*parent.items()[index++]);
            node.refresh();
            updateNodes(node, branch++->children);
            continue;
        }
        TreeNodeBase::Nodes added;
        while (branch != branches.end() && !matchesBranch())
            added.push_back(createNode(*branch++));
        const int count = static_cast<int>(added.size());
        parent.insert(index, std::move(added));
        index += count;
    }
    parent.removeRange(index, parent.count() - index); // old nodes of bookmarks that were moved further up
}

} // namespace

void BookmarksItemViewModel::refresh()
{
    setName(data->title());
    setTargetPageNumber(pageNumberOf(*data));
}

// Updates the tree. If several calls wait until a running update has ended, only the first of them updates the tree
// again.
Task<> BookmarksViewModel::updateBookmarks()
{
    const auto self = sharedFrom(this);
    _isStale = true;
    const auto lock = co_await _bookmarkLock.lock();
    if (isDisposed() || !std::exchange(_isStale, false))
        co_return;
    setLoadingState(LoadingState::Loading);
    try {
        const Branches outline = co_await _document.readOutline();
        updateNodes(*bookmarks, outline);
        if (_selected && !_selected->root())
            select(nullptr);
        setLoadingState(LoadingState::LoadSuccessful);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        setLoadingState(LoadingState::LoadFailed);
    }
}

void BookmarksViewModel::select(const Item& item)
{
    if (_selected)
        _selected->setIsSelected(false);
    _selected = item;
    if (item) {
        item->setIsSelected(true);
        for (auto* ancestor = item->parentNode(); ancestor; ancestor = ancestor->parentNode())
            ancestor->setIsExpanded(true);
    }
    notify({"selectedBookmark"});
    enableCommands();
}

void BookmarksViewModel::enableCommands()
{
    for (auto* const command : {&commandCreateAfter, &commandCreateInside, &commandEdit, &commandDelete})
        command->setIsEnabled(_selected != nullptr);
}

Task<> BookmarksViewModel::run(ICommand& command, QString failureTitle, std::function<Task<>()> work)
{
    const auto self = sharedFrom(this);
    co_await runCommand(_context, *this, command, std::move(failureTitle), std::move(work));
    enableCommands(); // the selected bookmark may have been deleted
}

void BookmarksViewModel::selectAndGoTo(const Item& item)
{
    select(item);
    if (item)
        _document.gotoBookmark(item->data);
}

void BookmarksViewModel::setIsPageSyncingActive(bool isActive)
{
    if (setProperty(_isPageSyncingActive, isActive, {"isPageSyncingActive"}))
        updateCurrentPage(_document.getCurrentPage());
}

void BookmarksViewModel::updateCurrentPage(int currentPage)
{
    if (!isActive() || !isPageSyncingActive())
        return;
    if (const Item closest = findClosestBookmark(currentPage); closest != _selected)
        select(closest);
}

// Returns the first bookmark of the given page, or else of the closest page before it that has a bookmark.
BookmarksViewModel::Item BookmarksViewModel::findClosestBookmark(int page) const
{
    Item closest;
    for (const Node& node : bookmarks->getExpandedFlattenedCollection()) {
        auto item = std::static_pointer_cast<BookmarksItemViewModel>(node);
        const int number = item->targetPageNumber();
        if (number > 0 && number <= page && (!closest || number > closest->targetPageNumber()))
            closest = std::move(item);
    }
    const bool isSelectedAsClose = closest && _selected && _selected->targetPageNumber() == closest->targetPageNumber();
    return isSelectedAsClose ? _selected : closest; // the user may have selected another bookmark of that page
}

void BookmarksViewModel::expandAll(bool isExpanded)
{
    setIsModifyingExpansion(false);
    bookmarks->expandAll(isExpanded);
}

void BookmarksViewModel::create(ICommand& command, std::shared_ptr<IPdfBookmark> parent, int index)
{
    const auto record = std::make_shared<DataBookmark>();
    record->setParent(std::move(parent));
    record->setIndex(index);
    create(command, record);
}

void BookmarksViewModel::createAfter()
{
    const auto record = std::make_shared<DataBookmark>();
    record->setParent(_selected->data->parent());
    record->setPrevious(_selected->data);
    create(commandCreateAfter, record);
}

void BookmarksViewModel::create(ICommand& command, Record record)
{
    setIsAddMenuVisible(false);
    const auto work = [this, record] { return askAndCreate(record); };
    run(command, QStringLiteral("Unable to add the bookmark"), work).forget();
}

Task<> BookmarksViewModel::askAndCreate(Record record)
{
    const int shownPage = _document.getCurrentPage();
    const auto form = makeShared<BookmarkFormViewModel>(BookmarkFormViewModel::Options{
        .submitLabel = QStringLiteral("Add Bookmark"), .maxPage = _document.getPageCount(), .currentPage = shownPage});
    form->setBookmarkPageNumber(shownPage);
    co_await _document.modalEnqueue(form);
    const auto page = _document.getPage(form->bookmarkPageNumber());
    if (!page)
        co_return;
    record->setTitle(form->bookmarkTitle());
    record->setTargetPage(page);
    const auto added = co_await _document.addBookmark(record);
    co_await updateBookmarks();
    const auto all = bookmarks->getExpandedFlattenedCollection();
    const auto found = std::ranges::find(all, added, dataOf);
    if (found == all.end())
        co_return;
    const auto item = std::static_pointer_cast<BookmarksItemViewModel>(*found);
    if (form->bookmarkPageNumber() == shownPage)
        select(item); // does not scroll within the current page
    else
        selectAndGoTo(item);
}

void BookmarksViewModel::edit()
{
    const auto work = [this, item = _selected] { return askAndEdit(item); };
    run(commandEdit, QStringLiteral("Unable to change the bookmark"), work).forget();
}

Task<> BookmarksViewModel::askAndEdit(Item item)
{
    const auto form = makeShared<BookmarkFormViewModel>(BookmarkFormViewModel::Options{
        .title = QStringLiteral("Edit Bookmark"),
        .submitLabel = QStringLiteral("Update Bookmark"),
        .maxPage = _document.getPageCount(),
        .currentPage = _document.getCurrentPage(),
    });
    form->setBookmarkTitle(item->data->title());
    form->setBookmarkPageNumber(pageNumberOf(*item->data));
    const int formerPage = form->bookmarkPageNumber();
    co_await _document.modalEnqueue(form);
    const auto record = std::make_shared<DataBookmark>(item->data);
    record->setTitle(form->bookmarkTitle());
    if (form->bookmarkPageNumber() != formerPage)
        record->setTargetPage(_document.getPage(form->bookmarkPageNumber()));
    co_await _document.updateBookmark(item->data, record);
    co_await updateBookmarks();
}

void BookmarksViewModel::remove()
{
    const auto work = [this, item = _selected] { return askAndRemove(item); };
    run(commandDelete, QStringLiteral("Unable to delete the bookmark"), work).forget();
}

Task<> BookmarksViewModel::askAndRemove(Item item)
{
    const auto question = QStringLiteral("You're about to delete the bookmark '%1' and its children. "
                                         "This cannot be undone.\n\nAre you sure?")
                              .arg(item->name());
    if (!co_await _document.notificationsConfirm(QStringLiteral("Deleting bookmark"), question))
        co_return;
    co_await _document.deleteBookmark(item->data);
    co_await updateBookmarks();
}
