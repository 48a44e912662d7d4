#include <framework/Errors.h>
#include <platform/StorageItem.h>

#include <cstdio>
#include <filesystem>
#include <QFile>

QString siblingPath(const QString& path, const QString& name)
{
    if (name.isEmpty() || name == u"." || name == u".." || name.contains(u'/') || name.contains(QChar::Null))
        throw ArgumentError(QStringLiteral("“%1” is not a valid name.").arg(name), QStringLiteral("name"));
    return QDir(QFileInfo(path).absolutePath()).filePath(name);
}

void renameItem(const QString& from, const QString& to)
{
    if (std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) != 0)
        throwStorageError(from, errno);
}

void removePermanently(const QString& path)
{
    std::error_code failure;
    std::filesystem::remove_all(QFile::encodeName(path).toStdString(), failure);
    if (failure)
        throwStorageError(path, failure.value());
}

void moveToTrash(const QString& path, StorageType storageType)
{
    if (storageType != StorageType::External || !QFile::moveToTrash(path))
        removePermanently(path);
}
