#pragma once

#include <framework/AsyncEnumerator.h>
#include <platform/FutureAccessList.h>
#include <services/IFileService.h>

#include <optional>
#include <QFileDialog>

// Returns the initial folder of a file dialog: the first one that can be read within a second, out of the `preferred`
// folders, the last used folder, and the documents folder. Skips read-only folders if `isForSaving` is true.
Task<QString> folderForDialog(QStringList preferred = {}, bool isForSaving = false);
// Creates a file dialog above this window. Opening it accesses only this folder, and closing it does not wait for any
// disk. Qt's own dialogs also access other folders on the UI thread, where an unresponsive network mount would block
// the program.
std::shared_ptr<QFileDialog> makeFileDialog(const QString& folder, QWindow* window);
// Shows the dialog, and returns the chosen paths; none if the user cancels. Uses the native dialog of the desktop if
// there is one.
Task<QStringList> showFileDialog(std::shared_ptr<QFileDialog> dialog);
const std::vector<QString>& imageExtensions();

// Provides the program's folders, the file dialogs, and the list of items that can be opened again after a restart.
class FileService : public IFileService, public std::enable_shared_from_this<FileService> {
public:
    FileService();

    std::vector<QString> supportedImageFileTypes() const override;
    std::shared_ptr<IDirectory> localStore() const override { return _localStore; }
    std::shared_ptr<IDirectory> roamingStore() const override { return _roamingStore; }
    std::shared_ptr<IDirectory> temporaryStore() const override { return _temporaryStore; }

    Task<std::shared_ptr<IFile>> browseForFile(std::vector<QString> fileTypes) override;
    Task<std::vector<std::shared_ptr<IFile>>> browseForFiles(std::vector<QString> fileTypes) override;
    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes) override;
    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice> fileTypes, QString suggestedName,
        QString folder = {}, bool needsNewName = false) override;
    Task<std::shared_ptr<IDirectory>> browseForDirectory() override;

    Task<QString> addFutureAccess(std::shared_ptr<IDirectoryItem> item) override;
    Task<> removeFutureAccess(QString token) override;
    Task<> clearFutureAccess() override;
    Task<QString> checkFutureAccess(std::shared_ptr<IDirectoryItem> item) override;
    std::vector<QString> trimFutureAccess(const std::vector<QString>& tokens) override;
    Task<std::shared_ptr<IFile>> getFile(QString token) override;
    Task<std::shared_ptr<IDirectory>> getDirectory(QString token) override;
    std::shared_ptr<IFile> getRememberedFile(const QString& token) override;
    std::shared_ptr<IDirectory> getRememberedDirectory(const QString& token) override;

    AsyncEnumerator<std::shared_ptr<IDirectoryItem>> getItems(
        std::shared_ptr<IDirectory> directory, std::vector<QString> fileTypes) override;

private:
    Task<std::shared_ptr<QFileDialog>> createDialog(QFileDialog::FileMode mode, QString folder = {});
    Task<> rememberFolder(QString folder);
    FutureAccessList& futureAccess();
    Task<> saveFutureAccess();
    // Returns the path for the token if the item exists. Otherwise, returns an empty string, and removes the entry,
    // unless the item may be on a disk that is not mounted.
    Task<QString> findItem(QString token, bool mayBeMountPoint);

    const std::shared_ptr<IDirectory> _localStore;
    const std::shared_ptr<IDirectory> _roamingStore;
    const std::shared_ptr<IDirectory> _temporaryStore;
    std::once_flag _isFutureAccessRead;
    std::optional<FutureAccessList> _futureAccess;
    QString _lastFolder; // empty before the first choice
    // Parent of the folder that was chosen last. The next dialog for choosing a folder starts there, because users
    // often choose several folders next to each other.
    QString _lastParentFolder;
};
