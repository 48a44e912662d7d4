#pragma once

#include <context/documents/ContextDoc.h>
#include <document/IPdfDocument.h>
#include <presentation/Presentation.h>

// A file from which pages are taken, opened once for all of them.
struct DocBuilderSource {
    std::shared_ptr<IFile> file;
    std::shared_ptr<IPdfDocument> pdf;
    std::shared_ptr<ThumbCache> cache;
};

// The files that are open for the new document: each of them once, and anew when somebody has written in its tab.
class DocBuilderSourceManager {
public:
    using Source = std::shared_ptr<const DocBuilderSource>;
    using Tab = std::shared_ptr<ContextDoc>;

    explicit DocBuilderSourceManager(Presentation& presentation);

    // The file as its tab has it, or as it was saved there. Opens what is not open yet, and asks for its password if
    // need be; null when the user gives none.
    Task<Source> registerReference(std::shared_ptr<IFile> file);
    // This file was made of a tab: what is written there belongs to it.
    void follow(const IFile& copy, const Tab& tab) { _copy = {copy.path(), tab, nullptr}; }
    // Closes the others.
    void keepOnly(const std::set<Source>& keepers);

private:
    struct Copy {
        QString path;
        std::weak_ptr<ContextDoc> tab;
        std::shared_ptr<IFile> savedFile; // in which that tab has left its edits
    };

    Tab findTab(const QString& path) const; // that is ready
    void noteClosed(const Tab& tab);
    void noteEdits(const QString& path, ContextDoc& tab);
    Task<Source> open(std::shared_ptr<IFile> file, Tab tab);
    Task<bool> unlock(std::shared_ptr<IPdfDocument> pdf, QString fileName);

    Presentation& _presentation;
    std::map<QString, Task<Source>> _sources; // by version, also those that are still being opened
    std::map<QString, QString> _versions; // by path: the last edit in a tab, or only the path
    Copy _copy;
    Subscription _tabsChanged;
};
