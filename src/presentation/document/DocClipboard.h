#pragma once

#include <context/documents/DataEditor.h>
#include <presentation/Presentation.h>

#include <QElapsedTimer>

class DocVM;

// Copies the selection of a document: annotations within this program, text to the system clipboard. Pastes both onto
// the current page. Also inserts images from the system clipboard, from files and from the camera.
class DocClipboard {
public:
    explicit DocClipboard(DocVM& document);

    void copy();
    void cut(); // does not delete elements that cannot be pasted
    void clear() { _copiedElements->clear(); }
    // Must be called before the document is closed. Otherwise, the copied elements could not be pasted any more.
    Task<> replaceCopiesByRecords();

    Task<> paste();
    // Cancels the latest paste or insertion while its data is still being read. Returns false if there is none, so that
    // undo has to revert the latest change of the document.
    bool cancelPending();
    Task<> insertFromFile();
    Task<> insertFromCamera();

private:
    using Elements = Presentation::CopiedElements;
    using Record = std::shared_ptr<DataMarkupBase>;
    struct Clip {
        QString name; // for error messages
        Record record;
    };

    Elements copyableElements() const; // the selected elements, except for those that cannot be pasted

    // Pasted elements that were moved into the page, because it is too small for their original position. The next
    // paste on another page copies `sources` instead, which are still at the original position.
    struct MovedPaste {
        Elements pasted;
        Elements sources;
    };

    using PendingPaste = std::shared_ptr<bool>; // its value becomes false when the user cancels
    PendingPaste beginPaste();
    // Must be called directly before the document is changed. Returns false if the user has canceled.
    static bool completePaste(PendingPaste& pending);

    Task<> pasteOnto(std::shared_ptr<IPdfPage> page, PendingPaste& pending);
    Task<DataEditor::Markups> addPasted(std::vector<Clip> clips, QStringList& failures);
    Task<> pasteCopies(std::shared_ptr<IPdfPage> page, PendingPaste& pending);
    void selectAndShow(const Elements& added, const std::shared_ptr<IPdfPage>& page);

    Task<std::vector<Clip>> readClipboard(std::shared_ptr<IPdfPage> page, QStringList& failures);
    Task<Record> createTextFromClipboard(std::shared_ptr<IPdfPage> page);
    Rectangle2D maxImageBounds(const IPdfPage& page) const;
    Task<Record> createImageFromClipboard(std::shared_ptr<IPdfPage> page);
    // Returns null if `page` is null, as in a document without pages.
    Task<Record> createImageFromFile(std::shared_ptr<IFile> file, std::shared_ptr<IPdfPage> page);
    Task<> insertImage(std::shared_ptr<IFile> file);

    DocVM& _document;
    Presentation& _presentation;
    const std::shared_ptr<Elements> _copiedElements = _presentation.copiedElements;
    MovedPaste _moved; // empty if the last paste was not moved, or if the user has copied since
    std::vector<std::weak_ptr<bool>> _pendingPastes;
    QElapsedTimer _sinceLatestPaste; // time since the user started the latest paste or insertion
    AsyncLock _pasteLock; // serializes pastes, because the position of copies depends on the previous paste
};
