#include <context/files/UserItems.h>

#include <framework/Guard.h>

#include <QRegularExpression>
#include <QUrl>

namespace {

template <class T> auto populated(const std::shared_ptr<T>& record, const auto& source)
{
    Guard::isNotNull(source, "source");
    record->populateFrom(source);
    return record;
}

} // namespace

std::shared_ptr<UserItemBase> UserItemBase::create(const std::shared_ptr<IDirectoryItem>& item)
{
    if (auto directory = std::dynamic_pointer_cast<IDirectory>(item))
        return UserDirectory::create(std::move(directory));
    return UserFile::create(std::dynamic_pointer_cast<IFile>(item));
}

bool UserItemBase::equals(StorageType otherStorageType, const QString& otherPath) const
{
    return storageType == otherStorageType && path == otherPath;
}

bool UserItemBase::operator==(const UserItemBase& other) const
{
    return typeid(*this) == typeid(other) && equals(other.storageType, other.path);
}

size_t UserItemBase::hash() const
{
    return qHashMulti(0, int(storageType), path);
}

QJsonObject UserItemBase::toJson() const
{
    return {{"StorageType", int(storageType)}, {"Key", key}};
}

void UserItemBase::readJson(const QJsonObject& json)
{
    const int type = json[u"StorageType"].toInt(-1);
    if (type < int(StorageType::External) || type > int(StorageType::Roaming))
        throw FormatError(QStringLiteral("There is no such kind of storage."));
    storageType = StorageType(type);
    key = json[u"Key"].toString();
}

void UserItemBase::readItem(const IDirectoryItem& item)
{
    storageType = item.storageType();
    path = item.path();
    name = item.name();
}

std::shared_ptr<UserFile> UserFile::create(const std::shared_ptr<IFile>& file)
{
    Guard::isNotNull(file, "file");
    if (determineIsPdf(*file))
        return UserPdfFile::create(file);
    return populated(std::make_shared<UserImageFile>(), file);
}

bool UserFile::determineIsPdf(const IFile& file)
{
    return file.contentType().compare(u"application/pdf", Qt::CaseInsensitive) == 0
        || file.extension().compare(u".pdf", Qt::CaseInsensitive) == 0;
}

void UserFile::populateFrom(std::shared_ptr<IFile> source)
{
    readItem(*source);
    extension = source->extension();
    fileType = source->fileType();
    data = std::move(source);
}

std::shared_ptr<UserPdfFile> UserPdfFile::create(std::shared_ptr<IFile> file)
{
    return populated(std::make_shared<UserPdfFile>(), file);
}

std::shared_ptr<UserDirectory> UserDirectory::create(std::shared_ptr<IDirectory> directory)
{
    return populated(std::make_shared<UserDirectory>(), directory);
}

void UserDirectory::populateFrom(std::shared_ptr<IDirectory> source)
{
    readItem(*source);
    data = std::move(source);
    // Names SMB shares as GNOME does, such as "music on nas". GVFS mounts them in folders with names such as
    // "smb-share:server=nas,share=music".
    static const QRegularExpression share(QStringLiteral("^smb-share:.*server=([^,]+),share=([^,]+)"));
    if (const auto found = share.match(name); found.hasMatch())
        name = QUrl::fromPercentEncoding(QStringLiteral("%2 on %1").arg(found.captured(1), found.captured(2)).toUtf8());
}
