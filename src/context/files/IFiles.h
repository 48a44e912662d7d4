#pragma once

#include <context/ContextResponse.h>
#include <context/files/UserItems.h>
#include <document/BuildDocumentsData.h>
#include <framework/AsyncEnumerator.h>
#include <framework/ObservableCollectionX.h>

class ContextDoc;

namespace AcceptedFiless {
Q_NAMESPACE
QML_NAMED_ELEMENT(AcceptedFiles)
enum class AcceptedFiles { DocumentFileType = 0, ImageFileTypes = 1, DocumentAndImageFileTypes = 2 };
Q_ENUM_NS(AcceptedFiles)
} // namespace AcceptedFiless
using AcceptedFiless::AcceptedFiles;

// The user's files: those opened lately, pinned folders, and every way of opening a file. Called on the UI thread.
class IFiles {
public:
    template <class T> using Response = ContextResponseWith<std::shared_ptr<T>>;

    virtual ~IFiles() = default;

    // Ends with a tab that shows the file. `asCopy`, and every picture, makes a new document of it.
    virtual Task<ContextResponse> open(std::shared_ptr<UserFile> file, bool asCopy = false) = 0;
    virtual Task<ContextResponse> openViaFileBrowser(bool asCopy, AcceptedFiles acceptedFiles) = 0;
    virtual Task<Response<UserFile>> get(QString key) = 0;
    virtual Task<std::shared_ptr<IFile>> pickFile() = 0;
    virtual Task<std::vector<std::shared_ptr<IFile>>> pickFiles() = 0;
    // Without a tab of its own. Given one that is ready, it is read as that has it, and needs no password.
    virtual Task<std::shared_ptr<IPdfDocument>> openPdf(
        std::shared_ptr<IFile> file, std::shared_ptr<ContextDoc> tab = nullptr) = 0;
    // Tells its progress on the UI thread.
    virtual Task<> buildDocument(QString title, std::shared_ptr<IFile> target, BuildDocumentsData buildData,
        std::stop_token token, std::function<void(double)> percentComplete) = 0;

    virtual const ReadOnlyObservableCollection<std::shared_ptr<UserPdfFile>>& recentFiles() const = 0; // newest first
    virtual Task<Response<UserPdfFile>> getRecent(QString token) = 0;
    virtual Task<Response<UserPdfFile>> addRecent(QString token) = 0;
    virtual Task<ContextResponse> removeRecent(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<ContextResponse> clearRecent() = 0;

    virtual Task<ContextResponseWith<QByteArray>> getThumbnail(std::shared_ptr<UserFile> file, quint32 pageNumber,
        quint32 width, quint32 height, std::stop_token token = {}) = 0;

    // Start tiles
    virtual Task<ContextResponse> pin(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<ContextResponse> unpin(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<bool> isPinned(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<bool> isPinned(QString token) = 0;

    // Pinned folders
    virtual const ReadOnlyObservableCollection<std::shared_ptr<UserDirectory>>& directories() const = 0;
    virtual Task<Response<UserDirectory>> addDirectory() = 0; // asks the user which
    virtual Task<ContextResponse> removeDirectory(std::shared_ptr<UserDirectory> directory) = 0;
    virtual AsyncEnumerator<std::shared_ptr<UserItemBase>> getItems(std::shared_ptr<UserDirectory> directory) = 0;
};
