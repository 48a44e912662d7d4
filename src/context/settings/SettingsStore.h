#pragma once

#include <framework/Task.h>

#include <map>
#include <memory>
#include <QUuid>
#include <variant>

using SettingValue = std::variant<bool, int, quint32, quint8, QString, QUuid>;

// Small values that outlive the program, by their keys, in one file. Each comes back with the type that it was stored
// with. Belongs to the UI thread; changes are written soon after they were made.
class SettingsStore : public std::enable_shared_from_this<SettingsStore> {
public:
    // Reads the file at once, if there is one. One that cannot be understood is moved aside. One that cannot be read is
    // left as it is: what is set then lasts until the program ends.
    static std::shared_ptr<SettingsStore> open(QString path);

    // Null when there is no such value, or one of another type.
    template <class T> const T* find(const QString& key) const
    {
        const auto found = _values.find(key);
        return found == _values.end() ? nullptr : std::get_if<T>(&found->second);
    }
    bool contains(const QString& key) const { return _values.contains(key); }
    // There were values, and they are missing here.
    bool isIncomplete() const { return _isMalformed || _readFailure; }
    const std::exception_ptr& readFailure() const { return _readFailure; }
    void set(const QString& key, SettingValue value);
    void remove(const QString& key);

    // Done when the file holds every change made so far.
    Task<> save();

private:
    explicit SettingsStore(QString path) : _path(std::move(path)) { }

    void read();
    void onChanged();
    Task<> write();

    const QString _path;
    std::map<QString, SettingValue> _values;
    bool _isMalformed = false;
    std::exception_ptr _readFailure;
    quint64 _revision = 0;
    quint64 _writtenRevision = 0;
    std::optional<Task<>> _writing;
};
