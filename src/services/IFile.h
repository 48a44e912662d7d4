#pragma once

#include <framework/Task.h>
#include <services/FilePropertiesImage.h>
#include <services/IDirectoryItem.h>

#include <memory>
#include <QBuffer>
#include <stop_token>

// File with thread-safe functions. Reads through the same object may run concurrently, writes are exclusive. Failures
// are thrown as `StorageError`, for example `AccessDeniedError` or `NotFoundError`.
class IFile : public IDirectoryItem {
public:
    virtual QString contentType() const = 0; // the MIME type
    virtual QString extension() const = 0; // with the dot: ".pdf"
    virtual QString fileType() const = 0; // localized description of the type
    virtual bool isReadOnly() const = 0;

    virtual Task<quint64> getSize() = 0; // returns 0 after a failure
    virtual Task<QDateTime> getDateModified() = 0; // returns an invalid date after a failure
    virtual Task<FilePropertiesImage> getImageProperties() = 0;
    virtual Task<> setReadOnlyProperty(bool readOnly) = 0;

    // The file stays locked until the stream is destroyed. A caller that keeps one stream while it opens the next may
    // wait forever. `openWrite` overwrites the existing content from position 0.
    virtual Task<std::unique_ptr<QIODevice>> openRead() = 0;
    virtual Task<std::unique_ptr<QIODevice>> openWrite() = 0;

    // Replacing the content is atomic: after a failure, the file has its old content. Streams that are passed to a
    // function must outlive its task. `copyFrom` fails if the file was modified since `expectedDate`.
    virtual Task<QString> readText() = 0;
    virtual Task<> writeText(QString text) = 0;
    virtual Task<> appendText(QString text) = 0;
    virtual Task<> copyFrom(QIODevice& source, QDateTime expectedDate = {}) = 0;
    virtual Task<> copyFrom(std::shared_ptr<IFile> source) = 0;
    virtual Task<> copyTo(QIODevice& destination) = 0;
    virtual Task<> copyTo(std::shared_ptr<IFile> destination, std::stop_token token = {}) = 0;
    virtual Task<> sync() = 0; // flushes the content to disk

    // Moves the file to the trash. Deletes it if there is no trash, or if `isPermanentDelete` is true.
    virtual Task<> remove(bool isPermanentDelete = false) = 0;
    virtual Task<> rename(QString newName) = 0; // replaces an existing file
};

inline Task<QByteArray> readBytes(std::shared_ptr<IFile> file)
{
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    co_await file->copyTo(content);
    co_return content.data();
}
