#include <context/settings/SettingsStore.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

// Each value is stored with the name of its type, for example ["uint", 50].
constexpr const char* typeNames[] = {"bool", "int", "uint", "byte", "text", "guid"};
static_assert(std::size(typeNames) == std::variant_size_v<SettingValue>);

QJsonArray toJson(const SettingValue& value)
{
    const auto plain = std::visit(
        [](const auto& v) {
            if constexpr (std::is_same_v<std::decay_t<decltype(v)>, QUuid>)
                return QJsonValue(v.toString(QUuid::WithoutBraces));
            else if constexpr (std::is_same_v<std::decay_t<decltype(v)>, quint32>)
                return QJsonValue(qint64(v));
            else
                return QJsonValue(v);
        },
        value);
    return {typeNames[value.index()], plain};
}

template <class T> std::optional<SettingValue> number(const QJsonValue& json)
{
    const qint64 value = json.toInteger();
    return json.isDouble() && std::in_range<T>(value) ? std::optional<SettingValue>(T(value)) : std::nullopt;
}

std::optional<SettingValue> fromJson(const QString& type, const QJsonValue& json)
{
    if (type == "bool" && json.isBool())
        return json.toBool();
    if (type == "int")
        return number<int>(json);
    if (type == "uint")
        return number<quint32>(json);
    if (type == "byte")
        return number<quint8>(json);
    if (type == "text" && json.isString())
        return json.toString();
    if (type == "guid")
        return QUuid(json.toString());
    return std::nullopt;
}

Task<> writeValues(QString path, std::map<QString, SettingValue> values)
{
    co_await toPool();
    QJsonObject object;
    for (const auto& [key, value] : values)
        object.insert(key, toJson(value));
    replaceFile(path, QJsonDocument(object).toJson());
}

} // namespace

std::shared_ptr<SettingsStore> SettingsStore::open(QString path)
{
    const std::shared_ptr<SettingsStore> store(new SettingsStore(std::move(path)));
    store->read();
    return store;
}

void SettingsStore::read()
{
    QJsonDocument json;
    try {
        const auto content = readFile(_path);
        if (!content)
            return;
        json = QJsonDocument::fromJson(*content);
        if (!json.isObject()) {
            renameMalformedFile(_path);
            _isMalformed = true;
            Logger::write(
                SeverityLevel::Error, QStringLiteral("The settings are malformed and were moved aside: ") + _path);
            return;
        }
    } catch (...) {
        _readFailure = std::current_exception();
        return;
    }
    const auto object = json.object();
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        const QJsonArray typed = entry.value().toArray();
        if (const auto value = fromJson(typed.at(0).toString(), typed.at(1)))
            _values.emplace(entry.key(), *value);
    }
}

void SettingsStore::set(const QString& key, SettingValue value)
{
    const auto found = _values.find(key);
    if (found != _values.end() && found->second == value)
        return;
    _values.insert_or_assign(key, std::move(value));
    onChanged();
}

void SettingsStore::remove(const QString& key)
{
    if (_values.erase(key) > 0)
        onChanged();
}

void SettingsStore::onChanged()
{
    Q_ASSERT(isOnUiThread());
    ++_revision;
    save().forget();
}

Task<> SettingsStore::save()
{
    if (!_writing || _writing->isDone())
        _writing = write();
    return *_writing;
}

Task<> SettingsStore::write()
{
    const auto self = shared_from_this();
    co_await toPool();
    co_await toUi(); // yields, so that changes made together are written together
    while (_writtenRevision != _revision && !_readFailure) {
        const quint64 revision = _revision;
        co_await writeValues(_path, _values);
        _writtenRevision = revision;
    }
}
