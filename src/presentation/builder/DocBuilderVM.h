#pragma once

#include <presentation/builder/DocBuilderArrangementVM.h>
#include <presentation/builder/ReorderPayload.h>
#include <presentation/pages/PageManagerVM.h>

// Puts a new document together from pages of several files. `pages` is the new document; `arrangements` are its blocks
// of pages that come from one file. After each change of one, the other is brought in line.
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
    // The user has already moved the blocks, or the thumbnails.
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
    // All pages of each, behind those that are there. Files that cannot be opened are told.
    Task<> addFiles(Files files);
    Task<> addCopy(std::shared_ptr<IFile> copy, const std::shared_ptr<ContextDoc>& tab); // that was made of this tab
    Task<> refresh(); // takes over what was written in tabs meanwhile
    // Makes room for another arrangement, unless the user wants to keep what is there.
    Task<bool> beginAnew();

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
    int _additions = 0; // of files, that are running: a source may be open before its pages are shown
    int _resets = 0;
    std::map<const DocBuilderArrangementVM*, Subscription> _filterChanges;
    Subscription _arrangementsChanged;
};
