#pragma once

#include <context/ControllerBase.h>
#include <context/DataCollection.h>
#include <context/files/IFiles.h>
#include <framework/AsyncLock.h>
#include <services/ITileService.h>

class ContextDoc;

// Opens files in tabs, manages the lists of recent files and pinned folders, and creates thumbnails and desktop
// shortcuts (tiles).
class FilesController : public ControllerBase, public IFiles {
public:
    static constexpr int maxRecentFiles = 100;

    using ControllerBase::ControllerBase;
    ~FilesController() override { _stopSource.request_stop(); }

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
    std::shared_ptr<ContextDoc> findTab(const QString& key) const; // null if the key is empty
    // Compares paths, because the file may be open under another key.
    std::shared_ptr<ContextDoc> findTab(const UserFile& file) const;
    Task<bool> confirmAnotherTab();
    Task<ContextResponse> openInPlace(std::shared_ptr<UserFile> file);
    Task<ContextResponse> openAsNewDocument(std::shared_ptr<UserFile> file);
    Task<std::shared_ptr<ContextDoc>> getOrCreateContextDoc(std::shared_ptr<UserPdfFile> file);
    Task<bool> releaseChangedFile(std::shared_ptr<ContextDoc> tab);
    static std::shared_ptr<IFile> requireFile(const UserFile& file);
    Task<> ensureKey(std::shared_ptr<UserFile> file);
    void showOpenFailure(QString reason);
    std::vector<QString> fileTypes(AcceptedFiles acceptedFiles) const;

    // Lists
    Task<std::shared_ptr<UserPdfFile>> updateOrCreateRecentFile(QString key, std::shared_ptr<IFile> source);
    Task<std::shared_ptr<UserPdfFile>> removeFromRecent(std::shared_ptr<UserPdfFile> file);
    Task<> unpinIfPinned(std::shared_ptr<UserPdfFile> file);

    // Desktop shortcuts and thumbnails
    Task<> createPinThumbnails(QString key, std::shared_ptr<IFile> file);
    ITileService::CreateThumbnail tileImages() const;
    Task<> saveRecentAndShowOnTile();
    Task<> updatePrimaryTile();
    Task<QByteArray> findOrCreateThumbnail(
        std::shared_ptr<UserFile> file, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token);
    Task<QByteArray> renderWithCrashMark(QString key, std::function<Task<QByteArray>()> render);

    // Created in `onInitialize`.
    std::optional<DataCollection<UserPdfFile>> _recentFiles;
    std::optional<DataCollection<UserDirectory>> _directories;

    KeyedAsyncLock<size_t> _openLock; // key: `UserFile::hash`; prevents opening a file twice at the same time
    // Key: `UserFile::key`. Held while looking for a cached thumbnail, so that only one request per file blocks if the
    // disk of the file does not respond.
    KeyedAsyncLock<QString> _cacheReadLock;
    KeyedAsyncLock<QString> _thumbnailLock; // key: `UserFile::key`, or the path of a file without a key
    AsyncSemaphore _thumbnailSlots{3}; // limits how many thumbnails are rendered at the same time
    AsyncLock _manyTabsQuestionLock; // held while the user is asked whether to open many documents
    bool _isManyTabsConfirmed = false; // the user has agreed to open many documents
    std::vector<Task<>> _tileUpdates; // updates that may still be running
    std::stop_source _stopSource;
};
