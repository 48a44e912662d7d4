#pragma once

#include <mutex>
#include <QString>
#include <vector>

// The files and folders that the program may open again after a restart, each under a token. Kept in their order in a
// file of its own, outside the data folders, which others may empty.
class FutureAccessList {
public:
    // Of one run, which may last for months: the next start keeps what is still in use.
    static constexpr std::size_t maximumCount = 20'000;

    explicit FutureAccessList(QString path);

    // A full list drops its first entry.
    QString add(const QString& itemPath);
    QString findToken(const QString& itemPath) const; // empty without one
    // Empty without one. While the list of earlier runs is there but cannot be read, an unknown token is an error.
    QString findPath(const QString& token) const;
    void remove(const QString& token);
    // Keeps these tokens only, and answers the removed ones.
    std::vector<QString> trim(const std::vector<QString>& tokens);

    // Writes the list as it is by now. Blocks.
    void save() const;

private:
    struct Entry {
        QString token;
        QString path;
    };

    const QString _path;
    QString _readFailure; // of the list that earlier runs left
    mutable std::mutex _mutex;
    mutable std::mutex _saving;
    std::vector<Entry> _entries;
};
