#pragma once

#include <context/documents/ContextDoc.h>
#include <document/IPdfDocument.h>
#include <presentation/Presentation.h>

// An opened source file, shared by all pages that come from it.
struct DocBuilderSource {
    std::shared_ptr<IFile> file;
    std::shared_ptr<IPdfDocument> pdf;
    std::shared_ptr<ThumbCache> cache;
};

// Opens the source files of the new document, each of them only once. Opens a file again only if the user has edited it
// in a tab.
class DocBuilderSourceManager {
public:
    using Source = std::shared_ptr<const DocBuilderSource>;
    using Tab = std::shared_ptr<ContextDoc>;

    explicit DocBuilderSourceManager(Presentation& presentation);

    // Returns the current version of the file, including unsaved edits in its tab. Opens the file if necessary. Returns
    // null if a password is required and the user does not enter it.
    Task<Source> getOrOpen(std::shared_ptr<IFile> file);
    // Records that `copy` was created from the document in `tab`, so that later edits in that tab are included.
    void linkCopyToTab(const IFile& copy, const Tab& tab) { _copy = {copy.path(), tab, nullptr}; }
    void closeAllExcept(const std::set<Source>& used);

private:
    struct Copy {
        QString path;
        std::weak_ptr<ContextDoc> tab;
        std::shared_ptr<IFile> savedFile; // the file to which the edits were saved before the tab was closed
    };

    Tab findTab(const QString& path) const; // null if no tab shows the file, or if its document is not ready
    void onTabClosed(const Tab& tab);
    void updateVersion(const QString& path, ContextDoc& tab);
    Task<Source> open(std::shared_ptr<IFile> file, Tab tab);
    Task<bool> unlock(std::shared_ptr<IPdfDocument> pdf, QString fileName);

    Presentation& _presentation;
    // Tasks that open the files, by version (see `_versions`).
    std::map<QString, Task<Source>> _sources;
    // Version of each file, by path. It is an ID of the last edit in a tab, or the path if there was no edit.
    std::map<QString, QString> _versions;
    Copy _copy;
    Subscription _tabsChanged;
};
