#pragma once

#include <services/IDirectory.h>

template <class T> class AsyncEnumerator;

// One choice of a save dialog: "PDF document" with { ".pdf" }.
struct FileTypeChoice {
    QString label;
    std::vector<QString> extensions;
};

// The way to storage: the program's data folders, the user's choice of files and folders, and the list of items that
// the program may open again after a restart, each under a token. Extensions carry their dot.
class IFileService {
public:
    virtual ~IFileService() = default;

    virtual std::vector<QString> supportedImageFileTypes() const = 0;
    virtual std::shared_ptr<IDirectory> localStore() const = 0;
    virtual std::shared_ptr<IDirectory> roamingStore() const = 0;
    virtual std::shared_ptr<IDirectory> temporaryStore() const = 0;

    // Called on the UI thread; null, or nothing, when the user cancels.
    virtual Task<std::shared_ptr<IFile>> browseForFile(std::vector<QString> fileTypes) = 0;
    virtual Task<std::vector<std::shared_ptr<IFile>>> browseForFiles(std::vector<QString> fileTypes) = 0;
    virtual Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes) = 0;
    // Without a folder, the dialog begins where the user was last. There, or with `isBeside`, no file has that name.
    virtual Task<std::shared_ptr<IFile>> browseForSave(
        std::vector<FileTypeChoice> fileTypes, QString suggestedName, QString folder = {}, bool isBeside = false) = 0;
    virtual Task<std::shared_ptr<IDirectory>> browseForDirectory() = 0;

    // A full list drops its first entry. An empty token stands for "none".
    virtual Task<QString> addFutureAccess(std::shared_ptr<IDirectoryItem> item) = 0;
    virtual Task<> removeFutureAccess(QString token) = 0;
    virtual Task<> clearFutureAccess() = 0;
    virtual Task<QString> checkFutureAccess(std::shared_ptr<IDirectoryItem> item) = 0;
    // Keeps these tokens only, and answers the removed ones.
    virtual std::vector<QString> trimFutureAccess(const std::vector<QString>& tokens) = 0;

    // Null for a token that is not in the list, or whose item is gone: that one leaves the list.
    virtual Task<std::shared_ptr<IFile>> getFile(QString token) = 0;
    virtual Task<std::shared_ptr<IDirectory>> getDirectory(QString token) = 0;
    // The same items without a look at the disk, which may be unplugged: what is asked of them fails until it is back.
    virtual std::shared_ptr<IFile> getRememberedFile(const QString& token) = 0;
    virtual std::shared_ptr<IDirectory> getRememberedDirectory(const QString& token) = 0;

    // The folder's subfolders and its files of these types, as they arrive.
    virtual AsyncEnumerator<std::shared_ptr<IDirectoryItem>> getItems(
        std::shared_ptr<IDirectory> directory, std::vector<QString> fileTypes) = 0;
};
