#pragma once

#include <services/IDirectory.h>

#include <optional>
#include <QJsonObject>
#include <vector>

// A file that holds a list of records: one JSON array of objects.
class RecordsFile {
public:
    // The folder is not touched before the first use.
    RecordsFile(std::shared_ptr<IDirectory> directory, QString name)
        : _directory(std::move(directory)), _name(std::move(name))
    {
    }

    const QString& name() const { return _name; }

    // Nothing when there is no file, or none that holds a list. A malformed one is moved aside, so that the next write
    // does not destroy it.
    Task<std::optional<std::vector<QJsonObject>>> read();
    Task<> write(std::vector<QJsonObject> records);

private:
    std::shared_ptr<IDirectory> _directory;
    const QString _name;
};
