#pragma once

#include <mutex>
#include <QString>
#include <vector>

// List of the files and folders that the program can open again after a restart, each with a token. Stored in a file,
// in the order in which they were added.
class FutureAccessList {
public:
    // Limits the number of entries during one run, which may last for months. The next start removes unused entries.
    static constexpr std::size_t maximumCount = 20'000;

    explicit FutureAccessList(QString path);

    // Removes the oldest entry if the list is full.
    QString add(const QString& itemPath);
    QString findToken(const QString& itemPath) const; // empty if there is none
    // Returns an empty string for an unknown token. Throws instead if the stored list could not be read, because it may
    // contain the token.
    QString findPath(const QString& token) const;
    void remove(const QString& token);
    // Keeps only these tokens, and returns the removed ones.
    std::vector<QString> trim(const std::vector<QString>& tokens);

    // Blocks until the list is written to its file.
    void save() const;

private:
    struct Entry {
        QString token;
        QString path;
    };

    const QString _path;
    // Error message if the stored list could not be read.
    QString _readFailure;
    mutable std::mutex _mutex;
    mutable std::mutex _saving;
    std::vector<Entry> _entries;
};
