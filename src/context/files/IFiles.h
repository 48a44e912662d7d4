#pragma once

#include <context/ContextResponse.h>
#include <context/files/UserItems.h>
#include <document/BuildDocumentsData.h>
#include <framework/AsyncEnumerator.h>
#include <framework/ObservableCollection.h>

class ContextDoc;

namespace AcceptedFiless {
Q_NAMESPACE
QML_NAMED_ELEMENT(AcceptedFiles)
enum class AcceptedFiles { DocumentFileType = 0, ImageFileTypes = 1, DocumentAndImageFileTypes = 2 };
Q_ENUM_NS(AcceptedFiles)
} // namespace AcceptedFiless
using AcceptedFiless::AcceptedFiles;

// Opens files, and manages recent files, pinned folders and desktop shortcuts. Call it on the UI thread.
class IFiles {
public:
    template <class T> using Response = ContextResponseWith<std::shared_ptr<T>>;

    virtual ~IFiles() = default;

    // Opens the file in a tab, or selects the tab that already shows it. With `asCopy`, and for images, creates a new
    // document from the file.
    virtual Task<ContextResponse> open(std::shared_ptr<UserFile> file, bool asCopy = false) = 0;
    virtual Task<ContextResponse> openViaFileBrowser(bool asCopy, AcceptedFiles acceptedFiles) = 0;
    virtual Task<Response<UserFile>> get(QString key) = 0;
    virtual Task<std::shared_ptr<IFile>> pickFile() = 0;
    virtual Task<std::vector<std::shared_ptr<IFile>>> pickFiles() = 0;
    // Opens a document for reading, without a tab. Includes unsaved changes if the file is open in a tab. If `tab` is
    // given, uses the content and the password of that document.
    virtual Task<std::shared_ptr<IPdfDocument>> openPdf(
        std::shared_ptr<IFile> file, std::shared_ptr<ContextDoc> tab = nullptr) = 0;
    // Calls `percentComplete` on the UI thread.
    virtual Task<> buildDocument(QString title, std::shared_ptr<IFile> target, BuildDocumentsData buildData,
        std::stop_token token, std::function<void(double)> percentComplete) = 0;

    virtual const ReadOnlyObservableCollection<std::shared_ptr<UserPdfFile>>& recentFiles() const = 0; // newest first
    virtual Task<Response<UserPdfFile>> getRecent(QString token) = 0;
    virtual Task<Response<UserPdfFile>> addRecent(QString token) = 0;
    virtual Task<ContextResponse> removeRecent(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<ContextResponse> clearRecent() = 0;

    virtual Task<ContextResponseWith<QByteArray>> getThumbnail(std::shared_ptr<UserFile> file, quint32 pageNumber,
        quint32 width, quint32 height, std::stop_token token = {}) = 0;

    // Desktop shortcuts
    virtual Task<ContextResponse> pin(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<ContextResponse> unpin(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<bool> isPinned(std::shared_ptr<UserPdfFile> file) = 0;
    virtual Task<bool> isPinned(QString token) = 0;

    // Pinned folders
    virtual const ReadOnlyObservableCollection<std::shared_ptr<UserDirectory>>& directories() const = 0;
    virtual Task<Response<UserDirectory>> addDirectory() = 0; // asks the user to choose a folder
    virtual Task<ContextResponse> removeDirectory(std::shared_ptr<UserDirectory> directory) = 0;
    virtual AsyncEnumerator<std::shared_ptr<UserItemBase>> getItems(std::shared_ptr<UserDirectory> directory) = 0;
};
