#pragma once

#include <services/IDirectory.h>

#include <optional>
#include <QJsonObject>
#include <vector>

// File with a list of records, stored as a JSON array of objects.
class RecordsFile {
public:
    // Does not access the folder yet.
    RecordsFile(std::shared_ptr<IDirectory> directory, QString name)
        : _directory(std::move(directory)), _name(std::move(name))
    {
    }

    const QString& name() const { return _name; }

    // Returns no value if the file is missing, empty or malformed. A malformed file is renamed, so that the next write
    // does not overwrite it.
    Task<std::optional<std::vector<QJsonObject>>> read();
    Task<> write(std::vector<QJsonObject> records);

private:
    std::shared_ptr<IDirectory> _directory;
    const QString _name;
};
