#pragma once

#include <context/ContextResponse.h>
#include <context/documents/ContextDoc.h>
#include <framework/ObservableCollection.h>

struct SaveAsOptions {
    bool isOptimized = false; // makes the file smaller, but takes longer
    bool isAnnotatedPagesOnly = false;
};

// Manages the open documents, one for each tab. Call it on the UI thread. If an operation needs a decision of the user,
// it shows the dialog itself.
class IDocuments {
public:
    using Documents = ReadOnlyObservableCollection<std::shared_ptr<ContextDoc>>;
    using DocumentResponse = ContextResponseWith<std::shared_ptr<ContextDoc>>;

    virtual ~IDocuments() = default;

    virtual const ObservableReadOnly<IDocuments, std::shared_ptr<ContextDoc>>& selectedContextDoc() const = 0;
    virtual const Documents& tabbedDocs() const = 0; // in the order of the tabs
    virtual std::shared_ptr<ContextDoc> findTab(const QString& path) const = 0; // tab that shows this file, or null

    // Creates a document for a file or, if `file` is null, for the working copy of an earlier run. Does not add a tab.
    virtual Task<DocumentResponse> createContextDoc(std::shared_ptr<UserPdfFile> file, ContextDocStub stub) = 0;
    // Create a document without a file, blank or from a PDF or an image, and select its tab.
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, ColorComponents backgroundColor) = 0;
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, PageOverlayMode backgroundPattern) = 0;
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, std::shared_ptr<IFile> source) = 0;

    virtual Task<ContextResponse> tabDocument(std::shared_ptr<ContextDoc> doc) = 0;
    // Cancels earlier requests that are not finished. Without an ID, deselects the current document.
    virtual Task<ContextResponse> selectDocument(std::optional<QUuid> documentId) = 0;
    virtual Task<> selectNextDoc() = 0;
    virtual Task<> selectPreviousDoc() = 0;
    virtual Task<ContextResponse> unlockDocument(std::shared_ptr<ContextDoc> document, QString password) = 0;

    // Close documents. Both ask about unsaved changes, except with `forceClose`.
    virtual Task<ContextResponse> removeContextDoc(std::shared_ptr<ContextDoc> document, bool forceClose = false) = 0;
    virtual Task<ContextResponse> removeAllContextDocs() = 0;
    // Waits until a document is completely closed. Its working copy is deleted after its tab has disappeared.
    virtual Task<> untilClosed(QString sourceKey, std::stop_token token) = 0;

    virtual Task<ContextResponse> saveDocument(std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<ContextResponse> saveDocumentAs(std::shared_ptr<ContextDoc> document, SaveAsOptions options = {}) = 0;

    virtual Task<ContextResponseWith<std::shared_ptr<IFile>>> cloneDocScratchToTempFile(
        std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<> share(std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<> print(std::shared_ptr<ContextDoc> document, bool isAnnotatedOnly) = 0;
};
