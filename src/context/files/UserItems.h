#pragma once

#include <services/IDirectory.h>

#include <QJsonObject>

// File or folder that the user has opened or pinned. Only `storageType` and `key` are stored. The other members are set
// by `populateFrom`.
class UserItemBase {
public:
    virtual ~UserItemBase() = default;

    // Creates a record of the matching class, without a key.
    static std::shared_ptr<UserItemBase> create(const std::shared_ptr<IDirectoryItem>& item);

    virtual DirectoryItemType itemType() const = 0;

    QString key; // token for opening the item again; may be empty
    StorageType storageType = StorageType::External;
    QString path;
    QString name;

    // Whether the record refers to this item.
    bool equals(StorageType otherStorageType, const QString& otherPath) const;
    bool equals(const IDirectoryItem& item) const { return equals(item.storageType(), item.path()); }
    // Also compares the classes of the records.
    bool operator==(const UserItemBase& other) const;
    size_t hash() const;

    QJsonObject toJson() const;
    void readJson(const QJsonObject& json);

protected:
    void readItem(const IDirectoryItem& item);
};

class UserFile : public UserItemBase {
public:
    static std::shared_ptr<UserFile> create(const std::shared_ptr<IFile>& file);
    static bool determineIsPdf(const IFile& file);

    DirectoryItemType itemType() const final { return DirectoryItemType::File; }
    void populateFrom(std::shared_ptr<IFile> source);

    std::shared_ptr<IFile> data; // null until `populateFrom` is called
    QString extension;
    QString fileType;
};

class UserPdfFile : public UserFile {
public:
    static std::shared_ptr<UserPdfFile> create(std::shared_ptr<IFile> file);
};

// Any accepted file that is not a PDF.
class UserImageFile : public UserFile { };

class UserDirectory : public UserItemBase {
public:
    static std::shared_ptr<UserDirectory> create(std::shared_ptr<IDirectory> directory);

    DirectoryItemType itemType() const final { return DirectoryItemType::Directory; }
    void populateFrom(std::shared_ptr<IDirectory> source);

    std::shared_ptr<IDirectory> data; // null until `populateFrom` is called; reports changes of the folder's content
};
