#pragma once

#include <QDateTime>
#include <QString>

// `External` items belong to the user. The others are in the data folders of the program.
enum class StorageType { External = 0, Temporary = 1, Local = 2, Roaming = 3 };

enum class DirectoryItemType { Directory = 0, File = 1 };

// Common interface of files and folders.
class IDirectoryItem {
public:
    virtual ~IDirectoryItem() = default;

    virtual StorageType storageType() const = 0;
    virtual DirectoryItemType itemType() const = 0;
    virtual QString name() const = 0;
    virtual QString path() const = 0;
    virtual QDateTime dateCreated() const = 0;
};

// Base class for implementations of `IFile` and `IDirectory`.
template <class TInterface> class DirectoryItemBase : public TInterface {
public:
    StorageType storageType() const final { return _storageType; }
    DirectoryItemType itemType() const final { return _itemType; }

protected:
    DirectoryItemBase(StorageType storageType, DirectoryItemType itemType)
        : _storageType(storageType), _itemType(itemType)
    {
    }

private:
    const StorageType _storageType;
    const DirectoryItemType _itemType;
};
