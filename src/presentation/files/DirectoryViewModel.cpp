#include <presentation/files/DirectoryViewModel.h>

#include <context/INotification.h>
#include <framework/Logger.h>
#include <framework/UIThread.h>
#include <presentation/RunCommand.h>

#include <unordered_set>

namespace {

constexpr quint32 batchSize = 25;

} // namespace

DirectoryViewModel::DirectoryViewModel(
    Presentation& presentation, std::shared_ptr<UserDirectory> directory, bool canUnlink)
    : DirectoryItemViewModelBase(presentation, std::move(directory)),
      _option(canUnlink ? makeShared<MenuItem>() : nullptr)
{
    if (!_option)
        return;
    _option->setLabel(QStringLiteral("Unpin"));
    _option->setType(CommandType::Unpin);
    _option->setCommand(&commandUnpin);
}

Task<> DirectoryViewModel::onDispose()
{
    setIsSelected(false);
    _contentChanged.reset();
    _listing.request_stop();
    _changeThrottler.endWindow();
    const auto lock = co_await _listingLock.lock();
}

void DirectoryViewModel::onIsSelectedChanged(bool isSelected)
{
    if (!isDisposed())
        updateListing(isSelected).forget();
}

Task<> DirectoryViewModel::updateListing(bool isSelected)
{
    const auto self = sharedFrom(this);
    _contentChanged.reset();
    _listing.request_stop();
    {
        const auto lock = co_await _listingLock.lock();
        co_await parts->clearAndDisposeAll();
    }
    if (!isSelected)
        co_return;
    const auto folder = directory()->data;
    co_await toPool();
    // Waits on the pool until the disk responds, because subscribeChanged() accesses it on the UI thread.
    (void)folder->dateCreated();
    co_await toUi();
    if (!this->isSelected())
        co_return;
    // Subscribes before listing the folder, so that no file is missed that is created meanwhile.
    const auto onChanged = [weak = std::weak_ptr(self)] {
        UIThread::invoke([weak] {
            if (const auto folder = weak.lock())
                folder->onContentChanged().forget();
        });
    };
    _contentChanged = folder->subscribeChanged(onChanged);
    co_await startLoading();
    if (!isDisposed() && this->isSelected())
        restoreSelection();
}

Task<> DirectoryViewModel::startLoading()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _listingLock.lock();
    _listing = {};
    try {
        co_await loadItems(_listing.get_token());
    } catch (const CanceledError&) { // another folder was selected
    } catch (const StorageError&) { // for example, the drive is not connected
        Logger::write(std::current_exception(), true);
    }
}

// Lists the folder. The first time, items are shown as soon as they are read. After that, only the differences are
// applied.
Task<> DirectoryViewModel::loadItems(std::stop_token token)
{
    auto items = files().getItems(directory());
    const bool isFirst = parts->count() == 0;
    std::vector<Item> listing;
    std::vector<Item> batch;
    do {
        batch = co_await items.moveNext(batchSize, token);
        throwIfCancellationRequested(token);
        listing.insert(listing.end(), batch.begin(), batch.end());
        if (isFirst)
            for (const Item& item : batch)
                co_await parts->add(create(_presentation, item));
    } while (batch.size() == batchSize);
    if (!isFirst)
        co_await merge(std::move(listing));
}

Task<> DirectoryViewModel::merge(std::vector<Item> listing)
{
    std::unordered_set<size_t> listed;
    for (const Item& item : listing)
        listed.insert(item->hash());
    for (int index = parts->count() - 1; index >= 0; --index)
        if (!listed.contains(parts->at(index)->data()->hash())) {
            const auto removed = co_await parts->removeAt(index);
            co_await removed->disposeAsync();
        }
    for (int position = 0; position < static_cast<int>(listing.size()); ++position) {
        const auto isItem = [&](const auto& part) { return *part->data() == *listing[position]; };
        const auto found = std::find_if(parts->begin() + std::min(position, parts->count()), parts->end(), isItem);
        if (found == parts->end())
            co_await parts->insert(position, create(_presentation, listing[position]));
        else if (const int index = static_cast<int>(found - parts->begin()); index != position)
            co_await parts->move(index, position);
    }
}

void DirectoryViewModel::restoreSelection()
{
    const SelectionQueue queue = std::exchange(selectionQueue, {});
    if (queue.empty() || parts->count() == 0)
        return;
    const auto& part = parts->at(std::clamp(queue.front(), 0, parts->count() - 1));
    if (const auto folder = std::dynamic_pointer_cast<DirectoryViewModel>(part))
        folder->selectionQueue.assign(queue.begin() + 1, queue.end());
    parts->selectedItem.set(part);
}

Task<> DirectoryViewModel::onContentChanged()
{
    const auto self = sharedFrom(this);
    if (co_await _changeThrottler.requestExecute() && isSelected() && !isDisposed())
        co_await startLoading();
}

Task<> DirectoryViewModel::unpin()
{
    const std::function<Task<>()> work = [this]() -> Task<> {
        const auto message = QStringLiteral("You're about to unpin the folder '%1'.").arg(name());
        if (co_await _presentation.context.notifications().confirm(QStringLiteral("Are you sure?"), message))
            co_await files().removeDirectory(directory());
    };
    co_await runCommand(_presentation.context, *this, commandUnpin, QStringLiteral("Unable to unpin the folder"), work);
}
