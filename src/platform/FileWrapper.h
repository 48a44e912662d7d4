#pragma once

#include <framework/AsyncReadWriteLock.h>
#include <platform/StorageItem.h>
#include <services/IFile.h>

// A file of the disk. Nothing is remembered but its path: every answer is asked of the disk anew.
class FileWrapper : public StorageItem<IFile>, public std::enable_shared_from_this<FileWrapper> {
public:
    FileWrapper(const QString& path, StorageType storageType);

    QString toString() const; // for developers: what it is, and its name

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
    Task<> copyFrom(QIODevice& source, QDateTime known = {}) override;
    Task<> copyFrom(std::shared_ptr<IFile> source) override;
    Task<> copyTo(QIODevice& destination) override;
    Task<> copyTo(std::shared_ptr<IFile> destination, std::stop_token token) override;
    Task<> sync() override;

    Task<> remove(bool isPermanentDelete) override;
    Task<> rename(QString newName) override;

private:
    Task<std::unique_ptr<QIODevice>> open(int flags, Hold hold);
    Task<> replaceContent(std::function<void(const QString&)> replace);
    void refuseReadOnly() const;

    AsyncReadWriteLock _lock;
};

// Fills a file that is there, as fast as the disk can: what fails leaves a part.
void copyContent(const QString& from, const QString& to);
