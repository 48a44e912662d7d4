#pragma once

#include <context/RecordsFile.h>
#include <framework/AsyncCapacitor.h>
#include <framework/AsyncCollection.h>
#include <framework/KnownValue.h>
#include <framework/Logger.h>
#include <framework/SharedObject.h>

// List of small records that is stored in one JSON file. The owner loads it once, and calls `save` after each change.
// `T` needs the functions `QJsonObject toJson() const` and `void readJson(const QJsonObject&)`, which throws if the
// record is invalid. Records that only a later version of the program can read (`LaterVersionError`) are written back
// unchanged, after the others.
template <class T> class DataCollection : public AsyncCollection<std::shared_ptr<T>> {
public:
    using Item = std::shared_ptr<T>;
    using Filter = std::function<Task<bool>(Item)>;

    DataCollection(std::shared_ptr<IDirectory> directory, QString fileName)
        : _file(std::move(directory), std::move(fileName))
    {
    }

    // Replaces the items with the records in the file, and returns their number. If the file is missing or malformed,
    // keeps the items and returns 0. Skips records that `onCreated` rejects, and logs and skips invalid ones.
    // `onCreated` must not await this list, because the list is locked meanwhile.
    //
    // If reading throws, later saves fail, too. Otherwise, they would overwrite the file, which may be readable at the
    // next start.
    Task<int> load(Filter onCreated = {});

    // Writes the file after a delay of one second, and finishes then. Further calls during the delay finish
    // immediately, because the same write covers them.
    Task<> save();

    // Writes the file without a delay. For changes that the user waits for.
    Task<> saveNow()
    {
        _isStale = true;
        _saveThrottler.endWindow();
        return writeFile();
    }

    // Writes pending changes without a delay, and waits for all running saves. Call it before the program ends.
    Task<> flush();

private:
    Task<int> readFile(Filter onCreated);
    std::vector<Item> parse(const std::vector<QJsonObject>& records);
    Task<> writeFile();

    RecordsFile _file;
    std::vector<QJsonObject> _unknownRecords;
    AsyncReadWriteLock _runningSaves; // read-locked by each running `save`, so that `flush` can wait for them
    AsyncCapacitor _saveThrottler{false, std::chrono::seconds(1)};
    AsyncLock _writeLock;
    bool _isStale = false; // the file lacks changes that are to be saved
    bool _hasReadFailed = false; // the file was not read successfully, so it must not be overwritten
};

template <class T> Task<int> DataCollection<T>::load(Filter onCreated)
{
    _hasReadFailed = true;
    const int count = co_await readFile(onCreated);
    _hasReadFailed = false;
    co_return count;
}

template <class T> Task<int> DataCollection<T>::readFile(Filter onCreated)
{
    const auto records = co_await _file.read();
    if (!records)
        co_return 0;

    const auto itemsLock = co_await this->internalLocker.lockWrite();
    co_await this->clearUnlocked();
    for (const Item& item : parse(*records)) {
        if (!onCreated || co_await onCreated(item))
            co_await this->addUnlocked(std::vector<Item>(1, item));
    }
    co_return this->count();
}

template <class T> std::vector<std::shared_ptr<T>> DataCollection<T>::parse(const std::vector<QJsonObject>& records)
{
    _unknownRecords.clear();
    std::vector<Item> items;
    for (const QJsonObject& record : records) {
        try {
            const auto item = makeShared<T>();
            item->readJson(record);
            items.push_back(item);
        } catch (const LaterVersionError&) {
            _unknownRecords.push_back(record);
        } catch (...) {
            Logger::write(std::current_exception(), true, _file.name());
        }
    }
    return items;
}

template <class T> Task<> DataCollection<T>::save()
{
    _isStale = true;
    const auto saveLock = co_await _runningSaves.lockRead();
    if (co_await _saveThrottler.requestExecute())
        co_await writeFile();
}

template <class T> Task<> DataCollection<T>::flush()
{
    _saveThrottler.endWindow();
    const auto allSavesLock = co_await _runningSaves.lockWrite();
    if (!_hasReadFailed) // otherwise `writeFile` would throw
        co_await writeFile();
}

template <class T> Task<> DataCollection<T>::writeFile()
{
    const auto writeLock = co_await _writeLock.lock();
    if (!std::exchange(_isStale, false))
        co_return;
    if (_hasReadFailed)
        throw StorageError(QStringLiteral("“%1” could not be read and was left as it is.").arg(_file.name()));
    std::vector<QJsonObject> records;
    {
        const auto itemsLock = co_await this->internalLocker.lockRead();
        for (const Item& item : this->items())
            records.push_back(item->toJson());
    }
    records.insert(records.end(), _unknownRecords.begin(), _unknownRecords.end());
    try {
        co_await _file.write(std::move(records));
    } catch (...) {
        _isStale = true; // so that the next `save` or `flush` tries again
        throw;
    }
}
