#pragma once

#include <context/RecordsFile.h>
#include <framework/AsyncCapacitor.h>
#include <framework/AsyncCollection.h>
#include <framework/KnownValue.h>
#include <framework/Logger.h>
#include <framework/SharedObject.h>

// A list of small records that is kept in one file. Its owner loads it once, and saves it after each change that shall
// last. A record type has `QJsonObject toJson() const` and `void readJson(const QJsonObject&)`; the latter throws for
// what it cannot use. What a later version has written stays in the file, behind the others.
template <class T> class DataCollection : public AsyncCollection<std::shared_ptr<T>> {
public:
    using Item = std::shared_ptr<T>;
    using Acceptance = std::function<Task<bool>(Item)>;

    DataCollection(std::shared_ptr<IDirectory> directory, QString fileName)
        : _file(std::move(directory), std::move(fileName))
    {
    }

    // Takes the records of the file in place of what the list holds, and answers how many. When there is no file, or a
    // malformed one, nothing changes, and the answer is 0. Records that `onCreated` refuses are left out, as are those
    // that make no sense, which the log tells. `onCreated` must not wait for this list.
    //
    // After a failure to read them the file is left as it is, and saving fails: the records may be there next time.
    Task<int> load(Acceptance onCreated = {});

    // Writes the list. A burst of calls is one write: the first call ends with it, about a second later, the others at
    // once.
    Task<> save();

    // Writes the list at once: for what the user has just asked for, and waits for.
    Task<> saveNow()
    {
        _isStale = true;
        _saving.endWindow();
        return writeFile();
    }

    // Writes now what a save still waits to write, and ends all saves: before the program may end.
    Task<> flush();

private:
    Task<int> readFile(Acceptance onCreated);
    std::vector<Item> understood(const std::vector<QJsonObject>& records);
    Task<> writeFile();

    RecordsFile _file;
    std::vector<QJsonObject> _ofLaterVersions;
    AsyncReadWriteLock _saves; // those that run: the list must not go before them
    AsyncCapacitor _saving{false, std::chrono::seconds(1)};
    AsyncLock _writing;
    bool _isStale = false; // a save was asked for, and the file lacks it
    bool _isUnread = false; // the file holds what this list lacks
};

template <class T> Task<int> DataCollection<T>::load(Acceptance onCreated)
{
    _isUnread = true;
    const int count = co_await readFile(onCreated);
    _isUnread = false;
    co_return count;
}

template <class T> Task<int> DataCollection<T>::readFile(Acceptance onCreated)
{
    const auto records = co_await _file.read();
    if (!records)
        co_return 0;

    const auto hold = co_await this->internalLocker.lockWrite();
    co_await this->clearUnlocked();
    for (const Item& item : understood(*records)) {
        if (!onCreated || co_await onCreated(item))
            co_await this->addUnlocked(std::vector<Item>(1, item));
    }
    co_return this->count();
}

template <class T>
std::vector<std::shared_ptr<T>> DataCollection<T>::understood(const std::vector<QJsonObject>& records)
{
    _ofLaterVersions.clear();
    std::vector<Item> items;
    for (const QJsonObject& record : records) {
        try {
            const auto item = makeShared<T>();
            item->readJson(record);
            items.push_back(item);
        } catch (const LaterVersionError&) {
            _ofLaterVersions.push_back(record);
        } catch (...) {
            Logger::write(std::current_exception(), true, _file.name());
        }
    }
    return items;
}

template <class T> Task<> DataCollection<T>::save()
{
    _isStale = true;
    const auto running = co_await _saves.lockRead();
    if (co_await _saving.requestExecute())
        co_await writeFile();
}

template <class T> Task<> DataCollection<T>::flush()
{
    _saving.endWindow();
    const auto others = co_await _saves.lockWrite();
    if (!_isUnread) // or the save fails
        co_await writeFile();
}

template <class T> Task<> DataCollection<T>::writeFile()
{
    const auto turn = co_await _writing.lock();
    if (!std::exchange(_isStale, false))
        co_return;
    if (_isUnread)
        throw StorageError(QStringLiteral("“%1” could not be read and was left as it is.").arg(_file.name()));
    std::vector<QJsonObject> records;
    {
        const auto hold = co_await this->internalLocker.lockRead();
        for (const Item& item : this->items())
            records.push_back(item->toJson());
    }
    records.insert(records.end(), _ofLaterVersions.begin(), _ofLaterVersions.end());
    try {
        co_await _file.write(std::move(records));
    } catch (...) {
        _isStale = true; // the next save, or the end of the program, tries again
        throw;
    }
}
