#include <framework/Errors.h>
#include <framework/ReplaceFile.h>
#include <platform/FutureAccessList.h>

#include <algorithm>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

FutureAccessList::FutureAccessList(QString path) : _path(std::move(path))
{
    QJsonDocument json;
    try {
        const auto content = readFile(_path).value_or(QByteArray());
        json = QJsonDocument::fromJson(content);
        if (!json.isArray() && !content.isEmpty())
            renameMalformedFile(_path);
    } catch (const StorageError& failure) {
        _readFailure = failure.message();
    }
    for (const auto& value : json.array()) {
        Entry entry{value[u"token"].toString(), value[u"path"].toString()};
        if (!entry.token.isEmpty() && !entry.path.isEmpty())
            _entries.push_back(std::move(entry));
    }
}

QString FutureAccessList::add(const QString& itemPath)
{
    const std::lock_guard guard(_mutex);
    if (_entries.size() >= maximumCount)
        _entries.erase(_entries.begin());
    _entries.push_back({QUuid::createUuid().toString(QUuid::WithoutBraces), itemPath});
    return _entries.back().token;
}

QString FutureAccessList::findToken(const QString& itemPath) const
{
    const std::lock_guard guard(_mutex);
    const auto found = std::ranges::find(_entries, itemPath, &Entry::path);
    return found == _entries.end() ? QString() : found->token;
}

QString FutureAccessList::findPath(const QString& token) const
{
    const std::lock_guard guard(_mutex);
    const auto found = std::ranges::find(_entries, token, &Entry::token);
    if (found != _entries.end())
        return found->path;
    if (!_readFailure.isEmpty() && !token.isEmpty())
        throw StorageError(_readFailure); // callers must not treat the item as removed
    return {};
}

void FutureAccessList::remove(const QString& token)
{
    const std::lock_guard guard(_mutex);
    std::erase_if(_entries, [&](const Entry& entry) { return entry.token == token; });
}

std::vector<QString> FutureAccessList::trim(const std::vector<QString>& tokens)
{
    const std::lock_guard guard(_mutex);
    std::vector<QString> removed;
    std::erase_if(_entries, [&](const Entry& entry) {
        const bool isKept = std::ranges::find(tokens, entry.token) != tokens.end();
        if (!isKept)
            removed.push_back(entry.token);
        return !isKept;
    });
    return removed;
}

void FutureAccessList::save() const
{
    if (!_readFailure.isEmpty())
        return; // keeps the stored list, which may be readable again at the next start
    // Serialized, so that the last call writes the newest list.
    const std::lock_guard saving(_saving);
    QJsonArray list;
    {
        const std::lock_guard guard(_mutex);
        for (const auto& entry : _entries)
            list.append(QJsonObject{{"token", entry.token}, {"path", entry.path}});
    }
    replaceFile(_path, QJsonDocument(list).toJson());
}
