#pragma once

#include <QDateTime>
#include <QString>

// Where an item belongs: `External` is the user's own, the others are the program's data folders.
enum class StorageType { External = 0, Temporary = 1, Local = 2, Roaming = 3 };

enum class DirectoryItemType { Directory = 0, File = 1 };

// What files and folders have in common.
class IDirectoryItem {
public:
    virtual ~IDirectoryItem() = default;

    virtual StorageType storageType() const = 0;
    virtual DirectoryItemType itemType() const = 0;
    virtual QString name() const = 0;
    virtual QString path() const = 0;
    virtual QDateTime dateCreated() const = 0;
};

// A file or folder that knows where it belongs.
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
