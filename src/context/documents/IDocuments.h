#pragma once

#include <context/ContextResponse.h>
#include <context/documents/ContextDoc.h>
#include <framework/ObservableCollectionX.h>

struct SaveAsOptions {
    bool isOptimized = false; // smaller, and slower to write
    bool isAnnotatedPagesOnly = false;
};

// The open documents, one for each tab. Called on the UI thread; the questions that an operation raises, it asks
// itself.
class IDocuments {
public:
    using Documents = ReadOnlyObservableCollection<std::shared_ptr<ContextDoc>>;
    using DocumentResponse = ContextResponseWith<std::shared_ptr<ContextDoc>>;

    virtual ~IDocuments() = default;

    virtual const ObservableReadOnly<IDocuments, std::shared_ptr<ContextDoc>>& selectedContextDoc() const = 0;
    virtual const Documents& tabbedDocs() const = 0; // in the order of the tabs
    virtual std::shared_ptr<ContextDoc> findTab(const QString& path) const = 0; // that shows this file; or null

    // Wraps a file, or only a working copy that an earlier run left. Neither tabbed nor selected yet.
    virtual Task<DocumentResponse> createContextDoc(std::shared_ptr<UserPdfFile> file, ContextDocStub stub) = 0;
    // New documents without a file of their own: blank ones, or made from a PDF or a picture.
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, ColorComponents backgroundColor) = 0;
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, PaperSize size, PageOverlayMode backgroundPattern) = 0;
    virtual Task<DocumentResponse> createAndSelectContextDoc(
        QString title, quint32 pageCount, std::shared_ptr<IFile> source) = 0;

    virtual Task<ContextResponse> tabDocument(std::shared_ptr<ContextDoc> doc) = 0;
    // The newest request wins, earlier ones are cancelled. No id: nothing is selected.
    virtual Task<ContextResponse> selectDocument(std::optional<QUuid> documentId) = 0;
    virtual Task<> selectNextDoc() = 0;
    virtual Task<> selectPreviousDoc() = 0;
    virtual Task<ContextResponse> unlockDocument(std::shared_ptr<ContextDoc> document, QString password) = 0;

    // Closing asks about unsaved changes, unless it is forced.
    virtual Task<ContextResponse> removeContextDoc(std::shared_ptr<ContextDoc> document, bool forceClose = false) = 0;
    virtual Task<ContextResponse> removeAllContextDocs() = 0;
    // Its tab goes first, its working copy afterwards.
    virtual Task<> whenClosed(QString sourceKey, std::stop_token token) = 0;

    virtual Task<ContextResponse> saveDocument(std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<ContextResponse> saveDocumentAs(std::shared_ptr<ContextDoc> document, SaveAsOptions options = {}) = 0;

    virtual Task<ContextResponseWith<std::shared_ptr<IFile>>> cloneDocScratchToTempFile(
        std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<> share(std::shared_ptr<ContextDoc> document) = 0;
    virtual Task<> print(std::shared_ptr<ContextDoc> document, bool isAnnotatedOnly) = 0;
};
