#pragma once

#include <framework/AsyncReadWriteLock.h>
#include <platform/StorageItem.h>
#include <services/IDirectory.h>

#include <QFileSystemWatcher>
#include <QScopedPointer>

class DirectoryWrapper : public StorageItem<IDirectory>, public std::enable_shared_from_this<DirectoryWrapper> {
public:
    DirectoryWrapper(const QString& path, StorageType storageType);

    // Return the program's folders for the data, the configuration and the temporary files of this user.
    static std::shared_ptr<DirectoryWrapper> createLocal();
    static std::shared_ptr<DirectoryWrapper> createRoaming();
    static std::shared_ptr<DirectoryWrapper> createTemporary();

    // Converts an absolute path in this folder to a relative one. Throws for any other path.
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

// Returns the program's folder in a base folder. Creates it if necessary, and denies access to other users.
QString createAppFolder(const QString& base, const QString& name = QStringLiteral("quillmark"));

// Returns the subfolders and files of a folder, folders first, sorted by name. If `extensions` is not empty, includes
// only files with one of them. Skips hidden items, and anything that is neither a file nor a folder.
std::vector<std::shared_ptr<IDirectoryItem>> itemsOf(
    const QString& folder, StorageType storageType, const std::vector<QString>& extensions = {});

// Creates an empty file, and returns its path. `option` decides what happens if the file exists. With
// `GenerateUniqueName`, the returned path then differs from `path`.
QString createFileAt(const QString& path, CollisionOption option);

// Adds a number to the name of a file: “Notes.pdf” becomes “Notes (2).pdf”.
QString numbered(const QString& path, int number);
