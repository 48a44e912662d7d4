#pragma once

#include <context/documents/DataEditor.h>
#include <presentation/Presentation.h>

#include <QElapsedTimer>

class DocVM;

// Copies what is selected in a document, annotations for this program and text for the whole desktop, and brings onto
// its current page what comes from elsewhere: from the clipboard, from files and from the camera.
class DocClipboard {
public:
    explicit DocClipboard(DocVM& document);

    void copy();
    void cut(); // but for what cannot be pasted
    void clear() { _copiedElements->clear(); }
    Task<> keepCopies(); // the document may be closed next: records of what was copied outlive it

    Task<> paste();
    // Gives up what was pasted or inserted last, if that is still being read. Once it is, undo finds it in the history.
    bool breakOff();
    Task<> insertFromFile();
    Task<> insertFromCamera();

private:
    using Elements = Presentation::CopiedElements;
    using Record = std::shared_ptr<DataMarkupBase>;
    struct Clip {
        QString name; // for the user
        Record record;
    };

    Elements copyableElements() const; // of those that are selected

    // Copies that were moved, because their page is too small to show them where they were copied. Other pages may be
    // large enough, so the next paste there starts from copies of the sources.
    struct MovedPaste {
        Elements pasted;
        Elements sources;
    };

    using Reading = std::shared_ptr<bool>; // whether it is still wanted
    Reading beginReading();
    static bool endReading(Reading& reading); // just before it takes its turn among the edits; false: it was given up

    Task<> pasteOnto(std::shared_ptr<IPdfPage> page, Reading& reading);
    Task<DataEditor::Markups> addPasted(std::vector<Clip> clips, QStringList& failures);
    Task<> pasteCopies(std::shared_ptr<IPdfPage> page, Reading& reading);
    void present(const Elements& added, const std::shared_ptr<IPdfPage>& page);

    Task<std::vector<Clip>> readClipboard(std::shared_ptr<IPdfPage> page, QStringList& failures);
    Task<Record> createTextFromClipboard(std::shared_ptr<IPdfPage> page);
    Task<Record> createImageFromClipboard(std::shared_ptr<IPdfPage> page);
    Task<Record> createImageFromFile(std::shared_ptr<IFile> file); // null without a page
    Task<> insertImage(std::shared_ptr<IFile> file);

    DocVM& _document;
    Presentation& _presentation;
    const std::shared_ptr<Elements> _copiedElements = _presentation.copiedElements;
    MovedPaste _moved; // empty if the last paste kept its position, or its elements were copied again
    std::vector<std::weak_ptr<bool>> _readings;
    QElapsedTimer _asked; // for the newest of them
    AsyncLock _pasteLock; // the next copies lie beside those of the paste before
};
