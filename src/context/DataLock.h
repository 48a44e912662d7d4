#pragma once

#include <framework/Task.h>

#include <optional>
#include <QLockFile>

// Locks the data folder for one process. On some network file systems, a lock is visible only on the computer that
// holds it. If the user starts the program on a second computer, the new instance then takes over the folder. The first
// instance detects this with `findTakeover`, and stops writing to the folder.
class DataLock {
public:
    // Waits for an instance that is closing, because it may still store data after its window has closed. Throws
    // `InvalidOperationError` if the folder stays locked.
    static Task<std::shared_ptr<DataLock>> acquire(QString folder);
    ~DataLock() { release(); }

    // Returns a message for the user if another computer has taken over the folder. Returns an empty string otherwise,
    // or if `lock` is null. Reads from the disk, and returns on the UI thread.
    static Task<QString> findTakeover(std::shared_ptr<const DataLock> lock);
    void release();

private:
    DataLock(const QString& folder, std::unique_ptr<QLockFile> file);
    QString takeoverMessage() const;

    const QString _folder;
    // Content of the takeover note when this process locked the folder. If the note has another content later, another
    // computer has taken over the folder. No value if the note could not be read.
    const std::optional<QByteArray> _ownTakeoverNote;
    std::unique_ptr<QLockFile> _file;
};
