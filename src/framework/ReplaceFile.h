#pragma once

#include <functional>
#include <optional>
#include <QByteArray>
#include <QDateTime>
#include <QFileDevice>
#include <QString>

// Gives a file new content whole: whatever fails, also the power, it holds the old content or the new, never a part.
// `write` fills a new file beside it, which then takes its place: the one that a link points to, with the old one's
// owner, mode and attributes. Only where the folder lets nobody in, the owner would change, or the file has other
// names, is the old file written over; if that fails midway, the new content stays as “Saved …”, and the error tells
// where. On WebDAV shares of GNOME the desktop sends the new file, and it is the server that keeps the old one until
// all has come. A read-only file is refused, and so is one that somebody else writes meanwhile, or has written since it
// had the date `known`: of several who save one file at once, the first succeeds. Blocks until the disk has it: not for
// the UI thread.
void replaceFile(const QString& path, const std::function<void(QIODevice&)>& write, const QDateTime& known = {});
// For the program's own small files: where two parts of it write one at once, the later one wins.
void replaceFile(const QString& path, const QByteArray& content);
bool isWrittenOver(const QString& path); // whether that may happen to this file
// Removes the hidden files that killed programs left beside this one an hour ago or more, right before they took its
// place.
void removeLeftCopies(const QString& path);

// The whole content, or nothing when there is no such file. One that is there and cannot be read is an error: who took
// it for missing would write a new one over it.
std::optional<QByteArray> readFile(const QString& path);
// Clears the way for a new file, and keeps one that cannot be understood under another name with this end.
constexpr QLatin1String malformedSuffix(".malformed");
void moveMalformedAside(const QString& path);

// Waits until the disk has the content of an open file.
void syncFile(const QFileDevice& file);

bool isReadOnlyFile(const QString& path);
// False on shares that GNOME has opened: they take a new file in the place of the old one, but write into none. Fails
// when the file is gone, or somebody keeps it from being written.
bool canWriteInto(const QString& path);

// There lies what other programs hand over, such as the attachment of a mail. It goes with them, or with the session.
bool isPassing(const QString& folder);

// When the file first came to be: replacing it does not make it younger.
QDateTime creationDate(const QString& path);

// Throws the kind of storage error that fits the system's error number.
[[noreturn]] void throwStorageError(const QString& path, int errorNumber);
