#pragma once

#include <framework/ReplaceFile.h>
#include <services/IDirectoryItem.h>

#include <mutex>
#include <QDir>
#include <QFileInfo>

// Base class of files and folders in the file system. Stores the path, which changes when the item is renamed.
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

// Returns the path of an item with this name in the same folder. Throws if the name leads to another folder.
QString siblingPath(const QString& path, const QString& name);

void renameItem(const QString& from, const QString& to);

// Removes a file, a symlink, or a folder with its content.
void removePermanently(const QString& path);
// Moves one of the user's items to the trash. Deletes it permanently if its disk has no trash, or if it belongs to the
// program's own data.
void moveToTrash(const QString& path, StorageType storageType);
