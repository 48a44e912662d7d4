#pragma once

#include <context/documents/ThumbCache.h>
#include <document/IPdfDocument.h>
#include <presentation/Presentation.h>

// A file from which pages are taken, opened once for all of them.
struct DocBuilderSource {
    std::shared_ptr<IFile> file;
    std::shared_ptr<IPdfDocument> pdf;
    std::shared_ptr<ThumbCache> cache;
};

// The files that are open for the new document, one for each path.
class DocBuilderSourceManager {
public:
    using Source = std::shared_ptr<const DocBuilderSource>;

    explicit DocBuilderSourceManager(Presentation& presentation) : _presentation(presentation) { }

    // Opens a file that is not open yet, and asks for its password if need be; null when the user gives none.
    Task<Source> registerReference(std::shared_ptr<IFile> file);
    // Closes the others.
    void keepOnly(const std::set<Source>& keepers);

private:
    Task<Source> open(std::shared_ptr<IFile> file);
    Task<bool> unlock(std::shared_ptr<IPdfDocument> pdf, QString fileName);

    Presentation& _presentation;
    std::map<QString, Task<Source>> _sources; // by path, also those that are still being opened
};
