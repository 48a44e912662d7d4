#pragma once

#include <framework/Task.h>

#include <optional>
#include <QLockFile>

// The data folder belongs to one process at a time. But on some shares a lock holds on one computer alone: whoever has
// left the program open, and starts it on another computer, takes the folder from it. The first one goes on without.
class DataLock {
public:
    // Waits for a program that is ending: its window has gone, but it still stores what its user did. An
    // `InvalidOperationError` when it does not end.
    static Task<std::shared_ptr<DataLock>> take(QString folder);
    ~DataLock() { leave(); }

    // How the folder was taken, in words for the user; empty as long as it is ours, or without a lock. Asks the disk,
    // and ends on the UI thread.
    static Task<QString> findTakeover(std::shared_ptr<const DataLock> lock);
    void leave();

private:
    DataLock(const QString& folder, std::unique_ptr<QLockFile> file);
    QString takeover() const;

    const QString _folder;
    const std::optional<QByteArray> _lastTaking; // before this process, or by it
    std::unique_ptr<QLockFile> _file;
};
