#pragma once

#include <framework/Task.h>

#include <map>
#include <memory>
#include <QUuid>
#include <variant>

using SettingValue = std::variant<bool, int, quint32, quint8, QString, QUuid>;

// Key-value store in a JSON file. Each value keeps its type. Lives on the UI thread. Changes are written automatically,
// soon after they are made.
class SettingsStore : public std::enable_shared_from_this<SettingsStore> {
public:
    // Reads the file synchronously, if it exists. Renames a malformed file. If the file cannot be read, it is never
    // overwritten, and changes are lost when the program ends.
    static std::shared_ptr<SettingsStore> open(QString path);

    // Returns null if there is no such value, or if it has another type.
    template <class T> const T* find(const QString& key) const
    {
        const auto found = _values.find(key);
        return found == _values.end() ? nullptr : std::get_if<T>(&found->second);
    }
    bool contains(const QString& key) const { return _values.contains(key); }
    // Whether stored values could not be loaded.
    bool isIncomplete() const { return _isMalformed || _readFailure; }
    const std::exception_ptr& readFailure() const { return _readFailure; }
    void set(const QString& key, SettingValue value);
    void remove(const QString& key);

    // Finishes when the file contains all changes made so far.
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
