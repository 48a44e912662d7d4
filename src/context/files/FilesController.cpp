#include <context/files/FilesController.h>

#include <framework/Steps.h>
#include <services/IFileService.h>

namespace {

// Removes the record from the list, or an equal one if the list does not contain it. Returns the removed record. The
// exact record is preferred, because the same file may be listed twice, with different tokens.
template <class T> Task<std::shared_ptr<T>> removeRecord(DataCollection<T>& records, std::shared_ptr<T> record)
{
    const auto list = co_await records.write();
    int index = list.items.indexOf(record);
    if (index < 0)
        index = findIndex(list.items, [&](const auto& other) { return *other == *record; });
    co_return index < 0 ? nullptr : list.items.removeAt(index);
}

// Loads a list without accessing the files, because an unresponsive disk would delay the startup.
template <class T, class Item>
Task<> load(DataCollection<T>& records, std::function<std::shared_ptr<Item>(const QString&)> findRemembered)
{
    const auto resolve = [findRemembered](std::shared_ptr<T> record) -> Task<bool> {
        const auto item = findRemembered(record->key);
        if (item)
            record->populateFrom(item);
        co_return item != nullptr;
    };
    co_await records.load(resolve);
}

// Removes records of files or folders that no longer exist, but keeps those on disconnected disks. Checks the items one
// after the other, so that an unresponsive disk blocks only one thread.
template <class T, class Item>
Task<> removeMissing(DataCollection<T>& records, std::function<Task<std::shared_ptr<Item>>(QString)> find,
    std::function<std::shared_ptr<Item>(const QString&)> findRemembered, std::stop_token token)
{
    const std::vector listed = records.items().items();
    for (const auto& record : listed) {
        const auto item = co_await find(record->key);
        if (token.stop_requested())
            co_return;
        // Removes the record by its pointer, not by its key. If the user has removed it and added the file again
        // meanwhile, the list contains a new record with the same key, which must stay.
        if (!item && !findRemembered(record->key))
            co_await records.remove(record);
    }
}

using UserItem = std::shared_ptr<UserItemBase>;
using StorageItems = std::shared_ptr<AsyncEnumerator<std::shared_ptr<IDirectoryItem>>>;

Task<> nextRecord(StorageItems items, AsyncEnumeratorArgs<UserItem>& step)
{
    step.isValid = co_await items->moveNext();
    if (step.isValid)
        step.result = UserItemBase::create(items->current());
}

} // namespace

Task<> FilesController::onInitialize()
{
    _recentFiles.emplace(serviceFactory().localStorage(), "RecentFiles.json");
    _directories.emplace(serviceFactory().localStorage(), "Directories.json");
    const auto files = serviceFactory().createFileService();
    const auto findRememberedFile = [files](const QString& key) { return files->getRememberedFile(key); };
    const auto findRememberedDirectory = [files](const QString& key) { return files->getRememberedDirectory(key); };
    const auto loadRecentFiles = load<UserPdfFile, IFile>(*_recentFiles, findRememberedFile);
    const auto loadDirectories = load<UserDirectory, IDirectory>(*_directories, findRememberedDirectory);
    co_await collectFailure(loadRecentFiles);
    co_await collectFailure(loadDirectories);

    const auto findFile = [files](QString key) { return files->getFile(key); };
    const auto findDirectory = [files](QString key) { return files->getDirectory(key); };
    const auto token = _stopSource.get_token();
    withLoggedFailure(removeMissing<UserPdfFile, IFile>(*_recentFiles, findFile, findRememberedFile, token)).forget();
    withLoggedFailure(
        removeMissing<UserDirectory, IDirectory>(*_directories, findDirectory, findRememberedDirectory, token))
        .forget();
}

Task<> FilesController::onSuspend()
{
    std::vector<Task<>> writes{_recentFiles->flush(), _directories->flush()};
    std::ranges::move(std::exchange(_tileUpdates, {}), std::back_inserter(writes));
    co_await all(std::move(writes));
}

Task<> FilesController::onReset()
{
    co_await clearRecent();
}

const ReadOnlyObservableCollection<std::shared_ptr<UserPdfFile>>& FilesController::recentFiles() const
{
    throwIfNotInitialized();
    return _recentFiles->items();
}

Task<IFiles::Response<UserPdfFile>> FilesController::getRecent(QString token)
{
    const int index = findIndex(recentFiles(), [&](const auto& file) { return file->key == token; });
    if (index < 0)
        co_return ContextResponseType::NotFound;
    co_return recentFiles().at(index);
}

Task<IFiles::Response<UserPdfFile>> FilesController::addRecent(QString token)
{
    throwIfNotInitialized();
    const auto source = co_await serviceFactory().createFileService()->getFile(token);
    if (!source)
        co_return ContextResponseType::NotFound;
    const auto file = co_await updateOrCreateRecentFile(token, source);
    co_await _recentFiles->saveNow();
    co_return file;
}

Task<std::shared_ptr<UserPdfFile>> FilesController::updateOrCreateRecentFile(QString key, std::shared_ptr<IFile> source)
{
    const auto recent = co_await _recentFiles->write();
    const int index = findIndex(recent.items, [&](const auto& file) { return file->key == key; });
    if (index >= 0) {
        recent.items.move(index, 0);
        co_return recent.items.at(0);
    }
    const auto file = UserPdfFile::create(std::move(source));
    file->key = std::move(key);
    if (recent.items.count() == maxRecentFiles) { // not `>=`, so that a list that is already longer stays complete
        int oldest = maxRecentFiles - 1;
        // Keeps pinned files, because their desktop shortcuts need the list entry.
        while (oldest > 0 && co_await isPinned(recent.items.at(oldest)))
            --oldest;
        recent.items.removeAt(oldest);
    }
    recent.items.insert(0, file);
    co_return file;
}

Task<ContextResponse> FilesController::removeRecent(std::shared_ptr<UserPdfFile> file)
{
    Guard::isNotNull(file, "file");
    throwIfNotInitialized();
    const auto removed = co_await removeFromRecent(file);
    if (!removed)
        co_return ContextResponseType::NotFound;
    std::vector<Task<>> tasks{_recentFiles->saveNow(), unpinIfPinned(removed)};
    co_await all(std::move(tasks));
    co_return ContextResponseType::Successful;
}

Task<ContextResponse> FilesController::clearRecent()
{
    throwIfNotInitialized();
    std::vector<Task<>> tasks;
    {
        const auto recent = co_await _recentFiles->write();
        const auto files = recent.items.items();
        recent.items.clear();
        for (const auto& file : files)
            tasks.push_back(unpinIfPinned(file));
    }
    tasks.push_back(_recentFiles->saveNow());
    co_await all(std::move(tasks));
    co_return ContextResponseType::Successful;
}

// Returns the removed record, or null.
Task<std::shared_ptr<UserPdfFile>> FilesController::removeFromRecent(std::shared_ptr<UserPdfFile> file)
{
    return removeRecord(*_recentFiles, std::move(file));
}

Task<> FilesController::unpinIfPinned(std::shared_ptr<UserPdfFile> file)
{
    if (co_await isPinned(file))
        co_await unpin(file);
}

const ReadOnlyObservableCollection<std::shared_ptr<UserDirectory>>& FilesController::directories() const
{
    throwIfNotInitialized();
    return _directories->items();
}

Task<IFiles::Response<UserDirectory>> FilesController::addDirectory()
{
    throwIfNotInitialized();
    const auto files = serviceFactory().createFileService();
    const auto chosen = co_await files->browseForDirectory();
    if (!chosen)
        co_return ContextResponseType::Canceled;
    const int index = findIndex(directories(), [&](const auto& directory) { return directory->equals(*chosen); });
    if (index >= 0)
        co_return Response<UserDirectory>(ContextResponseType::AlreadyExists, directories().at(index));

    const auto directory = UserDirectory::create(chosen);
    directory->key = co_await files->addFutureAccess(chosen);
    co_await _directories->add(directory);
    co_await _directories->saveNow();
    co_return directory;
}

Task<ContextResponse> FilesController::removeDirectory(std::shared_ptr<UserDirectory> directory)
{
    Guard::isNotNull(directory, "directory");
    throwIfNotInitialized();
    const auto removed = co_await removeRecord(*_directories, directory);
    if (!removed)
        co_return ContextResponseType::NotFound;
    co_await serviceFactory().createFileService()->removeFutureAccess(removed->key);
    co_await _directories->saveNow();
    co_return ContextResponseType::Successful;
}

AsyncEnumerator<UserItem> FilesController::getItems(std::shared_ptr<UserDirectory> directory)
{
    Guard::isNotNull(directory, "directory");
    const auto items = std::make_shared<AsyncEnumerator<std::shared_ptr<IDirectoryItem>>>(
        serviceFactory().createFileService()->getItems(
            directory->data, fileTypes(AcceptedFiles::DocumentAndImageFileTypes)));
    return AsyncEnumerator<UserItem>([items](AsyncEnumeratorArgs<UserItem>& step) { return nextRecord(items, step); });
}
