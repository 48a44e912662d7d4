#pragma once

#include <framework/AsyncReadWriteLock.h>
#include <platform/StorageItem.h>
#include <services/IDirectory.h>

#include <QFileSystemWatcher>
#include <QScopedPointer>

// A folder of the disk.
class DirectoryWrapper : public StorageItem<IDirectory>, public std::enable_shared_from_this<DirectoryWrapper> {
public:
    DirectoryWrapper(const QString& path, StorageType storageType);

    // The program's own folders: data, configuration and cache of this user.
    static std::shared_ptr<DirectoryWrapper> createLocal();
    static std::shared_ptr<DirectoryWrapper> createRoaming();
    static std::shared_ptr<DirectoryWrapper> createTemporary();

    // A full path below this folder as a name in it.
    QString getKey(const QString& path) const;

    Subscription subscribeChanged(std::function<void()> handler) override;
    Task<std::shared_ptr<IFile>> getFile(QString name) override;
    Task<std::shared_ptr<IFile>> createFile(QString name, CollisionOption option) override;
    Task<std::shared_ptr<IFile>> addCopy(std::shared_ptr<IFile> source, QString name) override;
    Task<bool> remove(QString name) override;
    Task<quint32> deleteAny(QString filter) override;
    Task<bool> exists(QString name) override;
    Task<std::shared_ptr<IDirectory>> createOrOpenDirectory(QString name) override;
    Task<> rename(QString newName) override;
    Task<std::vector<std::shared_ptr<IDirectoryItem>>> getItems() override;

private:
    QString pathOf(const QString& name) const;
    Task<> updateWatcher();

    AsyncReadWriteLock _lock;
    Event<> _changed;
    QScopedPointer<QFileSystemWatcher, QScopedPointerDeleteLater> _watcher; // lives on the UI thread
};

// The program's folder below a base folder of this user. It is created when missing, and nobody else may look into it.
QString ownFolder(const QString& base, const QString& name = QStringLiteral("quillmark"));

// A folder's subfolders and files, folders first, in the order of their names. With extensions, only files that have
// one of them. Hidden items, and what is neither file nor folder, are left out.
std::vector<std::shared_ptr<IDirectoryItem>> itemsOf(
    const QString& folder, StorageType storageType, const std::vector<QString>& extensions = {});

// Creates an empty file, with the folders on the way to it, and tells its path: another one when the name was taken and
// may not be.
QString createFileAt(const QString& path, CollisionOption option);

// “Notes (2).pdf” for “Notes.pdf”.
QString numbered(const QString& path, int number);
