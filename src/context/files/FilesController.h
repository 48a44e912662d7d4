#pragma once

#include <context/ControllerBase.h>
#include <context/DataCollection.h>
#include <context/files/IFiles.h>
#include <framework/AsyncLock.h>
#include <services/ITileService.h>

class ContextDoc;

// Opens files into tabs, keeps the lists of recent files and pinned folders, and gives files their tiles and pictures.
class FilesController : public ControllerBase, public IFiles {
public:
    static constexpr int maxRecentFiles = 100;

    using ControllerBase::ControllerBase;
    ~FilesController() override { _ending.request_stop(); }

    Task<ContextResponse> open(std::shared_ptr<UserFile> file, bool asCopy) override;
    Task<ContextResponse> openViaFileBrowser(bool asCopy, AcceptedFiles acceptedFiles) override;
    Task<Response<UserFile>> get(QString key) override;
    Task<std::shared_ptr<IFile>> pickFile() override;
    Task<std::vector<std::shared_ptr<IFile>>> pickFiles() override;
    Task<std::shared_ptr<IPdfDocument>> openPdf(std::shared_ptr<IFile> file, std::shared_ptr<ContextDoc> tab) override;
    Task<> buildDocument(QString title, std::shared_ptr<IFile> target, BuildDocumentsData buildData,
        std::stop_token token, std::function<void(double)> percentComplete) override;

    const ReadOnlyObservableCollection<std::shared_ptr<UserPdfFile>>& recentFiles() const override;
    Task<Response<UserPdfFile>> getRecent(QString token) override;
    Task<Response<UserPdfFile>> addRecent(QString token) override;
    Task<ContextResponse> removeRecent(std::shared_ptr<UserPdfFile> file) override;
    Task<ContextResponse> clearRecent() override;

    Task<ContextResponseWith<QByteArray>> getThumbnail(std::shared_ptr<UserFile> file, quint32 pageNumber,
        quint32 width, quint32 height, std::stop_token token) override;

    Task<ContextResponse> pin(std::shared_ptr<UserPdfFile> file) override;
    Task<ContextResponse> unpin(std::shared_ptr<UserPdfFile> file) override;
    Task<bool> isPinned(std::shared_ptr<UserPdfFile> file) override;
    Task<bool> isPinned(QString token) override;

    const ReadOnlyObservableCollection<std::shared_ptr<UserDirectory>>& directories() const override;
    Task<Response<UserDirectory>> addDirectory() override;
    Task<ContextResponse> removeDirectory(std::shared_ptr<UserDirectory> directory) override;
    AsyncEnumerator<std::shared_ptr<UserItemBase>> getItems(std::shared_ptr<UserDirectory> directory) override;

private:
    Task<> onInitialize() override;
    Task<> onSuspend() override;
    Task<> onReset() override;

    // Opening
    std::shared_ptr<ContextDoc> findTab(const QString& key) const; // null without a key
    std::shared_ptr<ContextDoc> findTab(const UserFile& file) const; // also one that was opened in another way
    Task<bool> confirmAnotherTab();
    Task<ContextResponse> openInPlace(std::shared_ptr<UserFile> file);
    Task<ContextResponse> openAsNewDocument(std::shared_ptr<UserFile> file);
    Task<std::shared_ptr<ContextDoc>> getOrCreateContextDoc(std::shared_ptr<UserPdfFile> file);
    Task<bool> makeWayForNewVersion(std::shared_ptr<ContextDoc> tab);
    static std::shared_ptr<IFile> storedFile(const UserFile& file);
    Task<> ensureKey(std::shared_ptr<UserFile> file);
    void showOpenFailure(QString reason);
    std::vector<QString> fileTypes(AcceptedFiles acceptedFiles) const;

    // Lists
    Task<std::shared_ptr<UserPdfFile>> updateOrCreateRecentFile(QString key, std::shared_ptr<IFile> source);
    Task<std::shared_ptr<UserPdfFile>> takeOutRecent(std::shared_ptr<UserPdfFile> file);
    Task<> unpinIfPinned(std::shared_ptr<UserPdfFile> file);

    // Tiles and pictures
    Task<> createPinThumbnails(QString key, std::shared_ptr<IFile> file);
    ITileService::CreateThumbnail tilePictures() const;
    Task<> saveRecentAndShowOnTile();
    Task<> updatePrimaryTile();
    Task<QByteArray> findOrCreateThumbnail(
        std::shared_ptr<UserFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token);
    Task<QByteArray> drawMarked(QString key, std::function<Task<QByteArray>()> draw);

    // They exist once the controller is being initialised.
    std::optional<DataCollection<UserPdfFile>> _recentFiles;
    std::optional<DataCollection<UserDirectory>> _directories;

    KeyedAsyncLock<size_t> _openLock; // by the file's hash
    KeyedAsyncLock<QString> _askingLock; // for the picture that is there, which takes a look at the file; by its key
    KeyedAsyncLock<QString> _thumbnailLock; // by the file's key, or its path
    AsyncSemaphore _thumbnailSlots{3}; // pictures drawn at a time
    AsyncLock _areManyLock; // the user is being asked
    bool _areManyWanted = false; // the user has been asked
    std::vector<Task<>> _tileUpdates; // that may still run
    std::stop_source _ending;
};
