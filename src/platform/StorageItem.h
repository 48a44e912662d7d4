#pragma once

#include <framework/ReplaceFile.h>
#include <services/IDirectoryItem.h>

#include <mutex>
#include <QDir>
#include <QFileInfo>

// What the files and folders of the disk share: a path that follows a new name.
template <class TInterface> class StorageItem : public DirectoryItemBase<TInterface> {
public:
    QString name() const final { return QFileInfo(path()).fileName(); }
    QString path() const final
    {
        const std::lock_guard guard(_mutex);
        return _path;
    }
    QDateTime dateCreated() const final { return creationDate(path()); }

protected:
    StorageItem(const QString& path, StorageType storageType, DirectoryItemType itemType)
        : DirectoryItemBase<TInterface>(storageType, itemType),
          _path(QDir::cleanPath(QFileInfo(path).absoluteFilePath()))
    {
    }

    void setPath(const QString& path)
    {
        const std::lock_guard guard(_mutex);
        _path = path;
    }

private:
    mutable std::mutex _mutex;
    QString _path;
};

// The path of the same folder's item of that name; a name that leads elsewhere is refused.
QString siblingPath(const QString& path, const QString& name);

void renameItem(const QString& from, const QString& to);

// A file, a link, or a folder with everything in it.
void removePermanently(const QString& path);
// The user's own items go to the desktop's bin. The program's have none, nor have some disks: there they go for good.
void removeToBin(const QString& path, StorageType storageType);
