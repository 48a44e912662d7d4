#include <presentation/files/UserFoldersViewModel.h>

#include <presentation/RunCommand.h>

Task<> UserFoldersViewModel::onActivate()
{
    const auto& directories = _presentation.context.files().directories();
    _directoriesChanged = directories.changed.subscribe([this](const Change& change) { applyChange(change).forget(); });
    const auto lock = co_await _changeLock.lock();
    co_await insert(0, directories.items());
    restoreLastSelection();
}

Task<> UserFoldersViewModel::onDeactivate()
{
    _directoriesChanged.reset();
    const auto lock = co_await _changeLock.lock();
    saveLastSelection();
    co_await folders->clearAndDisposeAll();
}

void UserFoldersViewModel::saveLastSelection()
{
    _lastSelection.clear();
    auto folder = folders->selectedItem.value();
    if (folder)
        _lastSelection.push_back(folders->selectedIndex.value());
    while (folder && folder->parts->selectedItem.value()) {
        _lastSelection.push_back(folder->parts->selectedIndex.value());
        folder = std::dynamic_pointer_cast<DirectoryViewModel>(folder->parts->selectedItem.value());
    }
}

// Restores the selection of the last activation. An index after the end selects the last item. Deeper levels are
// selected when the folders are listed.
void UserFoldersViewModel::restoreLastSelection()
{
    if (folders->count() == 0)
        return;
    auto queue = std::exchange(_lastSelection, {});
    if (queue.empty())
        queue.push_back(0);
    const auto& folder = folders->at(std::clamp(queue.front(), 0, folders->count() - 1));
    folder->selectionQueue.assign(queue.begin() + 1, queue.end());
    folders->selectedItem.set(folder);
}

Task<> UserFoldersViewModel::insert(int index, std::vector<std::shared_ptr<UserDirectory>> directories)
{
    for (auto& directory : directories)
        co_await folders->insert(index++, makeShared<DirectoryViewModel>(_presentation, std::move(directory), true));
}

// Adds or removes folders. Selects a folder that was just pinned. If the selected folder was unpinned, selects the next
// one.
Task<> UserFoldersViewModel::applyChange(Change change)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _changeLock.lock();
    if (!isActive())
        co_return;
    if (change.action == CollectionAction::Add) {
        const int last = change.newIndex + static_cast<int>(change.newItems.size()) - 1;
        co_await insert(change.newIndex, std::move(change.newItems));
        folders->selectedIndex.set(last);
    }
    if (change.action != CollectionAction::Remove)
        co_return;
    bool wasSelected = false;
    for (std::size_t count = change.oldItems.size(); count > 0; --count) {
        wasSelected |= folders->selectedIndex.value() == change.oldIndex;
        const auto removed = co_await folders->removeAt(change.oldIndex);
        co_await removed->disposeAsync();
    }
    if (wasSelected && folders->count() > 0)
        folders->selectedIndex.set(std::min(change.oldIndex, folders->count() - 1));
}

Task<> UserFoldersViewModel::addDirectory()
{
    const std::function<Task<>()> work = [this]() -> Task<> {
        const auto response = co_await _presentation.context.files().addDirectory();
        if (response.status != ContextResponseType::AlreadyExists)
            co_return; // applyChange() selects a new folder
        const auto isPinned = [&](const auto& folder) { return *folder->data() == *response.result; };
        const auto existing = std::find_if(folders->begin(), folders->end(), isPinned);
        if (existing != folders->end())
            folders->selectedItem.set(*existing);
    };
    co_await runCommand(
        _presentation.context, *this, commandAddDirectory, QStringLiteral("Unable to pin the folder"), work);
}
