#pragma once

#include <context/settings/SettingsStore.h>
#include <framework/KnownValue.h>
#include <framework/Observable.h>

// Settings with string keys, in two stores: a local one for this device, and a roaming one that can be shared between
// the user's devices.
class SettingsBase {
public:
    // Local: always in the local store. Reset: removed by `ISettings::reset`.
    enum Option { Local = 1, Reset = 2 };

    SettingsBase(std::shared_ptr<SettingsStore> local, std::shared_ptr<SettingsStore> roaming)
        : _local(std::move(local)), _roaming(std::move(roaming))
    {
    }
    SettingsBase(const SettingsBase&) = delete;
    SettingsBase& operator=(const SettingsBase&) = delete;
    virtual ~SettingsBase() = default;

    // If the value is missing or has another type, stores and returns the default. If it is an enumerator that only a
    // later version knows, returns the default, but keeps the stored value.
    template <class T> T getValue(const char* key, const T& defaultValue, bool localOnly)
    {
        if (const auto* value = store(localOnly).template find<Stored<T>>(makeKey(key)))
            return isKnownValue(static_cast<T>(*value)) ? static_cast<T>(*value) : defaultValue;
        setValue(key, defaultValue, localOnly);
        return defaultValue;
    }
    template <class T> void setValue(const char* key, const T& value, bool localOnly)
    {
        store(localOnly).set(makeKey(key), static_cast<Stored<T>>(value));
    }
    bool hasValue(const char* key, bool localOnly) { return store(localOnly).contains(makeKey(key)); }
    void clearValue(const char* key, bool localOnly) { store(localOnly).remove(makeKey(key)); }

    // Finishes when all changes made so far are on the disk.
    Task<> save();

protected:
    static constexpr auto useRoamingKey = "UseRoamingSettings";

    void checkStores() const; // throws if one of the files exists but cannot be read
    void forget(const char* key); // removes the value from both stores
    const std::vector<const char*>& resettable() const { return _resettable; }

private:
    template <class T> friend class Setting;

    template <class T, bool isEnum = std::is_enum_v<T>> struct StoredAs : std::type_identity<T> { };
    template <class T> struct StoredAs<T, true> : std::underlying_type<T> { };
    template <class T> using Stored = typename StoredAs<T>::type;

    static QString makeKey(const char* key) { return QStringLiteral("QuillmarkPDF") + QLatin1String(key); }
    SettingsStore& store(bool localOnly);

    std::shared_ptr<SettingsStore> _local;
    std::shared_ptr<SettingsStore> _roaming;
    std::vector<const char*> _resettable;
};

// Setting that is read from its store at each access.
template <class T> class Setting {
public:
    Setting(SettingsBase& settings, const char* key, T defaultValue, int options = 0)
        : _settings(settings), _key(key), _default(std::move(defaultValue)), _isLocal(options & SettingsBase::Local)
    {
        if (options & SettingsBase::Reset)
            settings._resettable.push_back(key);
    }

    T value() const { return _settings.getValue(_key, _default, _isLocal); }
    void set(const T& value) { _settings.setValue(_key, value, _isLocal); }

private:
    SettingsBase& _settings;
    const char* const _key;
    const T _default;
    const bool _isLocal;
};

// Setting with change notifications. Reads its store only once, so later changes made directly in the store are visible
// only after a restart.
template <class T> class ObservableSetting : public Observable<T> {
public:
    ObservableSetting(SettingsBase& settings, const char* key, T defaultValue, int options = 0)
        : ObservableSetting(Setting<T>(settings, key, std::move(defaultValue), options))
    {
    }

private:
    explicit ObservableSetting(Setting<T> setting) : Observable<T>(setting.value()), _setting(std::move(setting)) { }

    void onValueChanged(const T& old, const T& now) override
    {
        _setting.set(now);
        Observable<T>::onValueChanged(old, now);
    }

    Setting<T> _setting;
};
