#pragma once

#include <framework/AsyncReadWriteLock.h>
#include <platform/StorageItem.h>
#include <services/IFile.h>

// File in the file system. Stores only its path, and reads everything else from the disk for each call.
class FileWrapper : public StorageItem<IFile>, public std::enable_shared_from_this<FileWrapper> {
public:
    FileWrapper(const QString& path, StorageType storageType);

    QString toString() const; // type and name, for debugging

    QString contentType() const override;
    QString extension() const override;
    QString fileType() const override;
    bool isReadOnly() const override;
    Task<quint64> getSize() override;
    Task<QDateTime> getDateModified() override;
    Task<FilePropertiesImage> getImageProperties() override;
    Task<> setReadOnlyProperty(bool readOnly) override;

    Task<std::unique_ptr<QIODevice>> openRead() override;
    Task<std::unique_ptr<QIODevice>> openWrite() override;
    Task<QString> readText() override;
    Task<> writeText(QString text) override;
    Task<> appendText(QString text) override;
    Task<> copyFrom(QIODevice& source, QDateTime expectedDate = {}) override;
    Task<> copyFrom(std::shared_ptr<IFile> source) override;
    Task<> copyTo(QIODevice& destination) override;
    Task<> copyTo(std::shared_ptr<IFile> destination, std::stop_token token) override;
    Task<> sync() override;

    Task<> remove(bool isPermanentDelete) override;
    Task<> rename(QString newName) override;

private:
    Task<std::unique_ptr<QIODevice>> open(int flags, ScopedRelease lock);
    Task<> replaceContent(std::function<void(const QString&)> replace);
    void throwIfReadOnly() const;

    AsyncReadWriteLock _lock;
};

// Overwrites the existing file `to` with the content of `from`. After a failure, `to` is incomplete.
void copyContent(const QString& from, const QString& to);
