#pragma once

#include <framework/Task.h>
#include <services/FilePropertiesImage.h>
#include <services/IDirectoryItem.h>

#include <memory>
#include <QIODevice>
#include <stop_token>

// A file, wherever it lies. Operations may be called from any thread. Reads of one object may overlap, a write excludes
// everything else. Access refused is an `AccessDeniedError`, a file that is gone a `NotFoundError`.
class IFile : public IDirectoryItem {
public:
    virtual QString contentType() const = 0; // the MIME type
    virtual QString extension() const = 0; // with its dot: ".pdf"
    virtual QString fileType() const = 0; // the kind of file in the user's words
    virtual bool isReadOnly() const = 0;

    // These two never fail: 0 and the empty date stand for "unknown".
    virtual Task<quint64> getSize() = 0;
    virtual Task<QDateTime> getDateModified() = 0;
    virtual Task<FilePropertiesImage> getImageProperties() = 0;
    virtual Task<> setReadOnlyProperty(bool readOnly) = 0;

    // The file stays open, and locked, until the stream is destroyed: let go of one before asking for the next.
    // Writing begins at position 0 of what is there.
    virtual Task<std::unique_ptr<QIODevice>> openRead() = 0;
    virtual Task<std::unique_ptr<QIODevice>> openWrite() = 0;

    // Whatever replaces the content replaces it whole: after a failure the old content stands. The streams must outlive
    // the task. `known`: fails when the file has another date by then, as somebody else has written it.
    virtual Task<QString> readText() = 0;
    virtual Task<> writeText(QString text) = 0;
    virtual Task<> appendText(QString text) = 0;
    virtual Task<> copyFrom(QIODevice& source, QDateTime known = {}) = 0;
    virtual Task<> copyFrom(std::shared_ptr<IFile> source) = 0;
    virtual Task<> copyTo(QIODevice& destination) = 0;
    virtual Task<> copyTo(std::shared_ptr<IFile> destination, std::stop_token token = {}) = 0;
    virtual Task<> sync() = 0; // waits until the disk has the content

    virtual Task<> remove(bool isPermanentDelete = false) = 0; // not permanent: into the bin, where there is one
    virtual Task<> rename(QString newName) = 0; // replaces a file of that name
};
