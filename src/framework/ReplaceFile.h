#pragma once

#include <functional>
#include <optional>
#include <QByteArray>
#include <QDateTime>
#include <QFileDevice>
#include <QString>

// Replaces the content of a file atomically: even after a failure or a power loss, the file has either its old or its
// new content. `write` fills a new file in the same folder, which then replaces the old one. Symlinks are kept, as are
// the owner, the permissions and the extended attributes.
//
// The old file is overwritten in place only if the folder is not writable, if the owner would change, or if the file
// has further hard links. If that fails midway, the new content is kept in a file “Saved …”, and the error names its
// path. On GVFS WebDAV mounts, the server keeps the old file until the new one is completely uploaded.
//
// Throws if the file is read-only, or if another program has changed it during this call or since the date
// `expectedDate`. So if several users save a file at once, the first one succeeds. Blocks until the content is on the
// disk, so do not call it on the UI thread.
void replaceFile(const QString& path, const std::function<void(QIODevice&)>& write, const QDateTime& expectedDate = {});
// For small files of the program itself. Does not check for changes by others: the last writer wins.
void replaceFile(const QString& path, const QByteArray& content);
// Whether `replaceFile` may write into the existing file instead of replacing it with a new one.
bool mayOverwriteInPlace(const QString& path);
// Removes temporary files that `replaceFile` has left next to this file because its process was killed. Keeps files
// that are less than an hour old.
void removeStaleTempFiles(const QString& path);

// Returns the content, or no value if the file does not exist. Throws if it exists but cannot be read, because callers
// would otherwise treat it as missing, and overwrite it.
std::optional<QByteArray> readFile(const QString& path);
constexpr QLatin1String malformedSuffix(".malformed");
// Appends `malformedSuffix` to the name of a file, so that a new file can be written without losing the old one.
void renameMalformedFile(const QString& path);

// Waits until the content of an open file is on the disk.
void syncFile(const QFileDevice& file);

bool isReadOnlyFile(const QString& path);
// Whether an existing file can be opened for writing. Returns false on GVFS mounts that can replace files, but not
// write into them. Throws if the file is missing or locked, or if access is denied.
bool canWriteInto(const QString& path);

// Whether the folder is a temporary place where other programs store files to open, such as mail attachments. Such
// files are deleted when that program or the session ends.
bool isTemporaryLocation(const QString& folder);

// Returns when the file was first created. `replaceFile` preserves this date.
QDateTime creationDate(const QString& path);

// Throws the type of `StorageError` that matches `errorNumber`, a value of errno.
[[noreturn]] void throwStorageError(const QString& path, int errorNumber);
