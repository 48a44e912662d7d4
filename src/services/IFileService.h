#pragma once

#include <services/IDirectory.h>

template <class T> class AsyncEnumerator;

// A file type in a save dialog, such as "PDF document" with { ".pdf" }.
struct FileTypeChoice {
    QString label;
    std::vector<QString> extensions;
};

// Access to storage: the data folders of the program, file dialogs, and a persistent list of files and folders that can
// be opened again after a restart by their token. File extensions include the dot.
class IFileService {
public:
    virtual ~IFileService() = default;

    virtual std::vector<QString> supportedImageFileTypes() const = 0;
    virtual std::shared_ptr<IDirectory> localStore() const = 0;
    virtual std::shared_ptr<IDirectory> roamingStore() const = 0;
    virtual std::shared_ptr<IDirectory> temporaryStore() const = 0;

    // Show a file dialog. Return null or an empty list if the user cancels. Call these functions on the UI thread.
    virtual Task<std::shared_ptr<IFile>> browseForFile(std::vector<QString> fileTypes) = 0;
    virtual Task<std::vector<std::shared_ptr<IFile>>> browseForFiles(std::vector<QString> fileTypes) = 0;
    virtual Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes) = 0;
    // Starts in `folder`, or in the last used folder if `folder` is empty or not available. Adds a number to the
    // suggested name if a file with this name exists. In `folder`, does this only if `needsNewName` is true.
    virtual Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes, QString suggestedName,
        QString folder = {}, bool needsNewName = false) = 0;
    virtual Task<std::shared_ptr<IDirectory>> browseForDirectory() = 0;

    // Adds an item to the persistent list and returns its token. If the list is full, the oldest entry is removed.
    virtual Task<QString> addFutureAccess(std::shared_ptr<IDirectoryItem> item) = 0;
    virtual Task<> removeFutureAccess(QString token) = 0;
    virtual Task<> clearFutureAccess() = 0;
    // Returns the token of the item, or an empty string if the item is not in the list.
    virtual Task<QString> checkFutureAccess(std::shared_ptr<IDirectoryItem> item) = 0;
    // Removes all tokens except these, and returns the removed ones.
    virtual std::vector<QString> trimFutureAccess(const std::vector<QString>& tokens) = 0;

    // Return null for an unknown token, or if the item does not exist. The token of a missing item is removed, unless
    // the item may be on a disk that is not mounted.
    virtual Task<std::shared_ptr<IFile>> getFile(QString token) = 0;
    virtual Task<std::shared_ptr<IDirectory>> getDirectory(QString token) = 0;
    // Return the item without checking whether it exists, because its disk may be slow or not mounted.
    virtual std::shared_ptr<IFile> getRememberedFile(const QString& token) = 0;
    virtual std::shared_ptr<IDirectory> getRememberedDirectory(const QString& token) = 0;

    // Enumerates subfolders, and files of these types.
    virtual AsyncEnumerator<std::shared_ptr<IDirectoryItem>> getItems(
        std::shared_ptr<IDirectory> directory, std::vector<QString> fileTypes) = 0;
};
