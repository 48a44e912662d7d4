#include <context/RecordsFile.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>

#include <QJsonArray>
#include <QJsonDocument>

Task<std::optional<std::vector<QJsonObject>>> RecordsFile::read()
{
    const auto file = co_await _directory->getFile(_name);
    if (!file)
        co_return std::nullopt;

    const QByteArray text = (co_await file->readText()).trimmed().toUtf8();
    if (text.isEmpty() || text == "null")
        co_return std::nullopt;
    const auto json = QJsonDocument::fromJson(text);
    if (!json.isArray()) {
        Logger::write(SeverityLevel::Error, _name + " is malformed and was moved aside.");
        renameMalformedFile(file->path());
        co_return std::nullopt;
    }

    std::vector<QJsonObject> records;
    for (const auto& record : json.array()) {
        if (record.isObject())
            records.push_back(record.toObject());
    }
    co_return records;
}

Task<> RecordsFile::write(std::vector<QJsonObject> records)
{
    QJsonArray array;
    for (QJsonObject& record : records)
        array.append(std::move(record));
    const auto file = co_await _directory->createFile(_name, CollisionOption::OpenIfExists);
    co_await file->writeText(QString::fromUtf8(QJsonDocument(array).toJson(QJsonDocument::Compact)));
}
