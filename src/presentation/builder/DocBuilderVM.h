#pragma once

#include <presentation/builder/DocBuilderArrangementVM.h>
#include <presentation/builder/ReorderPayload.h>
#include <presentation/pages/PageManagerVM.h>

// Builds a new document from pages of several files. `pages` contains all pages of the new document. `arrangements`
// contains the same pages in blocks of consecutive pages from the same file. A change of one list updates the other.
class DocBuilderVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(DocBuilder)

    using Thumb = std::shared_ptr<IThumbVM>;
    using Thumbs = std::vector<Thumb>;
    using Arrangement = std::shared_ptr<DocBuilderArrangementVM>;
    using Files = std::vector<std::shared_ptr<IFile>>;
    using Source = DocBuilderSourceManager::Source;

    PROPERTY(QString, newDocumentTitle, setNewDocumentTitle, suggestedFileName())
    Q_PROPERTY(bool hasArrangement READ hasArrangement NOTIFY hasArrangementChanged)
    LIST(Arrangement, arrangements)
    LIST(Thumb, pages)
    COMMAND(commandPickFile, [this] { pickFile(); })
    COMMAND(commandBuildDocument, [this] { buildDocument().forget(); }, false) // enabled while there are pages
    COMMAND(commandExit, [this] { exit().forget(); })
    // The view executes these two commands after the user has reordered `arrangements` or `pages` by dragging.
    COMMAND_WITH(ReorderPayload<DocBuilderArrangementVM>, commandArrangementReorder, [this](const auto& payload) {
        if (payload.hasChange())
            arrangePages();
    })
    COMMAND_WITH(ReorderPayload<IThumbVM>, commandPageReorder, [this](const auto&) { rebuildArrangements(); })
    COMMAND_WITH(RotatePagesRequest, commandRotatePages, [this](const auto& request) { rotatePages(request); })
    COMMAND_WITH(Thumbs, commandDuplicatePages, [this](const Thumbs& chosen) { duplicatePages(chosen); })
    COMMAND_WITH(Thumbs, commandDiscardPages, [this](const Thumbs& chosen) { discardPages(chosen); })
    COMMAND_WITH(Arrangement, commandDeleteArrangement, [this](const auto& block) { deleteArrangement(block); })

public:
    explicit DocBuilderVM(Presentation& presentation);

    bool hasArrangement() const { return !arrangements.isEmpty(); }
    // Appends all pages of the files. Shows a message if some files cannot be opened.
    Task<> addFiles(Files files);
    // Like `addFiles`, but for a copy of the document in `tab`.
    Task<> addCopy(std::shared_ptr<IFile> copy, const std::shared_ptr<ContextDoc>& tab);
    Task<> refresh(); // includes edits that were made in tabs after the files were added
    // Discards all pages, after the user has confirmed that. Returns false if the user wants to keep them.
    Task<bool> confirmDiscard();

    Q_SIGNAL void hasArrangementChanged();

private:
    static QString suggestedFileName() { return QStringLiteral("Untitled Document"); }

    Task<> onDispose() override;
    Task<bool> discard(QString title, QString question);

    void pickFile();
    Task<> buildDocument();
    Task<bool> refreshOrAsk();
    Task<> buildAndOpen();
    BuildDocumentsData buildData() const;
    Task<> exit();
    void reset();

    void rotatePages(const RotatePagesRequest& request);
    void duplicatePages(const Thumbs& chosen);
    void discardPages(const Thumbs& chosen);
    void deleteArrangement(const Arrangement& block);

    Arrangement createArrangement(DocBuilderArrangementVM::Pages blockPages);
    void showFilteredPages(const DocBuilderArrangementVM& changed);
    void replaceSource(const Source& older, const Source& newer);
    void arrangePages();
    void rebuildArrangements();
    std::set<Source> usedSources() const;
    void closeUnusedSources();

    Presentation& _presentation;
    DocBuilderSourceManager _sources;
    // Number of running calls that open files. Sources may only be closed while it is 0, because the pages of a new
    // source may not be in the list yet.
    int _runningOpens = 0;
    int _resets = 0; // incremented when all pages are discarded, so that a running addFiles() adds no more
    std::map<const DocBuilderArrangementVM*, Subscription> _filterChanges;
    Subscription _arrangementsChanged;
};
