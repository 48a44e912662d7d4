#pragma once

#include <framework/AsyncEnumerator.h>
#include <platform/FutureAccessList.h>
#include <services/IFileService.h>

#include <optional>
#include <QFileDialog>

// Where a dialog for files begins: in the first of these folders that answers, or else where the user has chosen one
// last, also before a restart. Nobody saves in one that is read-only.
Task<QString> folderForDialog(QStringList wanted = {}, bool isForSaving = false);
// A dialog above this window. It begins with a look at this folder alone, and its end waits for no disk: Qt's own
// dialogs ask others, too, on the UI thread, where nobody may wait for a share.
std::shared_ptr<QFileDialog> makeFileDialog(const QString& folder, QWindow* window);
// Shows the desktop's own dialog where there is one. Empty when the user cancels.
Task<QStringList> choose(std::shared_ptr<QFileDialog> dialog);
const std::vector<QString>& pictureTypes(); // how the names of pictures end that the program takes

// The desktop's storage: the program's folders, the file dialogs, and the list of items to open again.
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
        QString folder = {}, bool isBeside = false) override;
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
    // The path under the token if an item is there; an entry whose item is gone leaves the list.
    Task<QString> findItem(QString token, bool mayBeDisk);

    const std::shared_ptr<IDirectory> _localStore;
    const std::shared_ptr<IDirectory> _roamingStore;
    const std::shared_ptr<IDirectory> _temporaryStore;
    std::once_flag _isFutureAccessRead;
    std::optional<FutureAccessList> _futureAccess;
    QString _lastFolder; // empty before the first choice
    QString _placeOfFolders; // where the last folder was chosen: the next one often lies beside it
};
