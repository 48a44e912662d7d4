#pragma once

#include <framework/Event.h>
#include <services/IFile.h>

// What creating a file does when its name is taken.
enum class CollisionOption { GenerateUniqueName = 0, ReplaceExisting = 1, FailIfExists = 2, OpenIfExists = 3 };

// A folder. A name may lead into subfolders ("v2/Document.pdf"), never out of the folder.
class IDirectory : public IDirectoryItem {
public:
    // Hears of every change of the folder's content, without detail and on any thread, while the subscription lives.
    virtual Subscription subscribeChanged(std::function<void()> handler) = 0;

    virtual Task<std::shared_ptr<IFile>> getFile(QString name) = 0; // null when there is none
    virtual Task<std::shared_ptr<IFile>> createFile(QString name, CollisionOption option) = 0;
    // Replaces a file of that name by a copy of the source, without waiting for the disk: until the copy's `sync` is
    // done, a power cut may damage it.
    virtual Task<std::shared_ptr<IFile>> addCopy(std::shared_ptr<IFile> source, QString name) = 0;
    virtual Task<bool> remove(QString name) = 0; // for good; false when there was nothing of that name
    virtual Task<quint32> deleteAny(QString filter) = 0; // "*.jpg"; "*.*" is every item. Answers how many went
    virtual Task<bool> exists(QString name) = 0;
    virtual Task<std::shared_ptr<IDirectory>> createOrOpenDirectory(QString name) = 0;
    virtual Task<> rename(QString newName) = 0;
    virtual Task<std::vector<std::shared_ptr<IDirectoryItem>>> getItems() = 0;
};
