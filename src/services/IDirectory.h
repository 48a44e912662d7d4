#pragma once

#include <framework/Event.h>
#include <services/IFile.h>

// Handling of an existing file with the same name.
enum class CollisionOption { GenerateUniqueName = 0, ReplaceExisting = 1, FailIfExists = 2, OpenIfExists = 3 };

// A folder. Names may contain subfolders ("v2/Document.pdf"), but cannot refer to anything outside of the folder.
class IDirectory : public IDirectoryItem {
public:
    // Calls the handler on any thread when the content of the folder changes.
    virtual Subscription subscribeChanged(std::function<void()> handler) = 0;

    virtual Task<std::shared_ptr<IFile>> getFile(QString name) = 0; // null if it does not exist
    virtual Task<std::shared_ptr<IFile>> createFile(QString name, CollisionOption option) = 0;
    // Copies `source` into this folder, and replaces an existing file of this name. Call `sync` on the copy to flush it
    // to disk. Otherwise, a power failure may damage it.
    virtual Task<std::shared_ptr<IFile>> addCopy(std::shared_ptr<IFile> source, QString name) = 0;
    virtual Task<bool> remove(QString name) = 0; // deletes permanently; returns false if there is no such item
    // Permanently deletes all files and subfolders that match a filter such as "*.jpg", and returns their number. "*.*"
    // matches everything.
    virtual Task<quint32> deleteAny(QString filter) = 0;
    virtual Task<bool> exists(QString name) = 0;
    virtual Task<std::shared_ptr<IDirectory>> createOrOpenDirectory(QString name) = 0;
    virtual Task<> rename(QString newName) = 0;
    virtual Task<std::vector<std::shared_ptr<IDirectoryItem>>> getItems() = 0;
};
