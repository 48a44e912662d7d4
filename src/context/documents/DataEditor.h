#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/AnnotEditArgs.h>
#include <document/DataAnnotationBase.h>
#include <document/DataBookmark.h>
#include <document/PageStructureArgs.h>
#include <framework/AsyncLock.h>
#include <framework/NavigationCollection.h>
#include <framework/Observable.h>

// State of a file that was written from a document: the undo steps that it contains, and the number of steps between
// the file and the current document.
struct SavePoint {
    std::set<quint64> steps;
    quint32 changeCount = 0;
    bool isInScratch = true; // the working copy also contains these steps
};

// Edits a document, with undo and redo. Edits run one at a time, in the order of the calls.
//
// Call it on the UI thread, and await it there; the work runs on the thread pool. The history and the change count
// belong to the UI thread, and are up to date when the task is finished. If an edit fails, the task throws, and the
// document is unchanged. A failed redo is only logged.
class DataEditor : public NotifyBase, protected ICommandDelegate {
    Q_OBJECT

    Observable<DataEditor, quint32> _changeCount{this};

public:
    using Elements = IPdfDocument::Elements;
    using Markups = std::vector<std::shared_ptr<IPdfMarkup>>;
    using MakeAnnotation = std::function<std::shared_ptr<DataMarkupBase>()>;

    // Number of undo steps by which the document differs from its file; 0 if everything is saved.
    const ObservableReadOnly<DataEditor, quint32> changeCount{_changeCount};

    Task<> undo();
    Task<> redo();
    Task<> undoLocked(); // these three are for callers that already hold `lockEdits`
    Task<> redoLocked();
    Task<> deleteElementsLocked(Elements elements);

    // Returns the live annotation, which is the object in the document that was created from the passed record. The
    // second overload calls `makeAnnotation` on the pool after all earlier edits, so that annotations keep the order in
    // which they were drawn, even if it takes long to create one.
    Task<std::shared_ptr<IPdfMarkup>> addAnnotation(std::shared_ptr<DataMarkupBase> annotation);
    Task<std::shared_ptr<IPdfMarkup>> addAnnotation(MakeAnnotation makeAnnotation);
    Task<Markups> addAnnotations(std::vector<std::shared_ptr<DataMarkupBase>> annotations);
    // Updates live annotations with the records that were created from them.
    Task<> updateAnnotations(std::vector<std::shared_ptr<DataAnnotationBase>> annotations);
    Task<> updateAnnotationContents(std::shared_ptr<IPdfAnnotation> annotation, QString contents);
    Task<> editAnnots(std::vector<std::shared_ptr<const IAnnotEditArgs>> args);
    Task<> modifyShape(std::shared_ptr<IPdfPolygon> markup, Polygon2D shape);
    Task<> modifyShape(std::shared_ptr<IPdfLine> markup, Line2D line);
    Task<> clearAnnotations(quint32 pageNumber) { return clearAnnotations(Range(pageNumber, pageNumber)); }
    Task<> clearAnnotations(Range<quint32> pageRange);

    // Flattens annotations into the page content: all of the document, those of one page, or only the given ones.
    // Cannot be undone.
    Task<> flattenAnnotations(bool includeForms);
    Task<> flattenAnnotations(quint32 pageNumber, bool includeForms);
    Task<> flattenAnnotations(std::vector<std::shared_ptr<IPdfAnnotation>> annotations);

    Task<Elements> addElements(Elements elements); // returns the live elements
    // Adds copied elements. If the original of a copy was cut from this document, moves the original to the position of
    // the copy instead, together with its replies.
    Task<Elements> pasteElements(std::vector<std::shared_ptr<DataPageElementBase>> copies);
    // Adds measurement viewports, which set the scale of pages or of regions on them. A new viewport replaces existing
    // ones that lie within its region and cover most of it, but neither larger ones nor those of smaller details.
    Task<> calibratePages(std::vector<std::shared_ptr<IPdfViewport>> viewports);
    Task<> deleteElements(Elements elements);
    Task<> moveElements(Elements elements, quint32 targetPage, Point2D offset);
    Task<> transformElements(Elements elements, Matrix2D matrix);
    Task<> updateElements(Elements elements, std::vector<std::shared_ptr<DataPageElementBase>> newData);

    // Removes these text regions from text markup annotations of the given types. Deletes annotations without any
    // region left. Does nothing if no annotation covers the text.
    Task<> eraseTextMarkup(
        std::shared_ptr<IPdfPage> page, std::vector<TextQuad2D> text, std::vector<PdfAnnotationType> kinds);

    Task<> createPages(PagesAddArgs args);
    Task<> importPages(quint32 startingPage, std::vector<quint32> pagesToImport, std::shared_ptr<IPdfDocument> source);
    Task<> rotatePages(PagesRotateArgs pagesRotations);
    Task<> deletePages(PagesDeleteArgs pagesDeletions); // cannot be undone
    Task<> duplicatePages(PagesDuplicateArgs duplications);
    Task<> reorderPages(PagesReorderArgs args);

    using Pages = std::vector<std::shared_ptr<IPdfPage>>;
    // These overloads take page objects instead of page numbers, because a pending edit may still move or delete pages.
    // The numbers are determined when the edit starts. Pages that are deleted by then are ignored.
    Task<> rotatePages(Pages pages, RotationDirection direction); // by 90°
    Task<> deletePages(Pages pages); // cannot be undone
    Task<> duplicatePages(Pages pages); // inserts the copies after the last of these pages
    Task<> reorderPages(Pages pages); // arranges them in this order; all other pages keep their positions
    Task<> clearAnnotations(std::shared_ptr<IPdfPage> page);
    Task<> flattenAnnotations(std::shared_ptr<IPdfPage> page, bool includeForms);

    Task<std::shared_ptr<IPdfBookmark>> addBookmark(std::shared_ptr<DataBookmark> data); // returns the live bookmark
    Task<> updateBookmark(std::shared_ptr<IPdfBookmark> bookmark, std::shared_ptr<DataBookmark> data);
    Task<> deleteBookmark(std::shared_ptr<IPdfBookmark> bookmark); // cannot be undone

    Task<> updateTextBox(std::shared_ptr<IPdfWidgetTextBox> textBox, QString newValue);
    Task<> updateCheckBox(std::shared_ptr<IPdfWidgetCheckBox> checkBox, bool isChecked);
    Task<> updateRadioButton(std::shared_ptr<IPdfWidgetRadioButton> radioButton, bool isSelected);
    Task<> updateComboBox(std::shared_ptr<IPdfWidgetComboBox> comboBox, std::vector<QString> selected);

    // Cannot be undone, but earlier edits still can. Returns how many annotations were skipped because their pages do
    // not exist.
    Task<int> importXfdf(QByteArray content);

    // Undoes a step, and removes it from the history unless `canRedo` is set. Used while the user types: each new
    // version of a text replaces the step of the previous version, so that all of them are one step for undo. Returns
    // false, without any change, if the step is no longer the newest one.
    Task<bool> retract(quint64 stepId, bool canRedo = false);
    quint64 newestStep() const { return _history.hasCurrent() ? _history.current().id : 0; }

    // Waits for pending edits, and blocks later ones until the returned object is released. Hold it while checking for
    // unsaved changes. Do not await an edit or a save to a file while holding it, because that would deadlock.
    Task<ScopedRelease> lockEdits() { return _editLock.lock(); }

    // Rejects all further edits, including pending ones.
    void closeEditor() { _isClosed = true; }
    bool isClosed() const { return _isClosed; }

    Task<> setMaxHistoryCount(quint32 max); // maximum number of steps that can be undone

protected:
    // `requiresSave`: the document counts as changed from the start, because it has no file yet.
    explicit DataEditor(bool requiresSave);

    virtual QString currentAuthor() const = 0;
    // Commits text that is still being typed. Called before pages are rotated, moved or deleted, because the text was
    // placed on the pages as they are now.
    virtual Task<> finishTyping() = 0;

    // Call the following functions on the UI thread. Only `applyLocked` can be called from any thread.

    // Adds an empty step, because the first step of the history cannot be undone. With `needsSave`, it counts as a
    // change.
    void pushStub(bool needsSave);
    void forceHasChanges();
    Task<> applyLocked(std::shared_ptr<IDocumentCommand> command); // for callers that already hold `lockEdits`
    void clearHistory() { _history = {}; }
    // Whether an edit is running. The document may already contain its change, although `changeCount` does not include
    // it yet.
    bool isEditing() const { return _isEditing; }
    bool isModified() const { return changeCount.value() > 0; } // does not include text that is still being typed
    // Whether a step was retracted, and its replacement is still to come.
    bool isReplacingStep() const { return _isReplacingStep; }
    void endReplacingStep() { _isReplacingStep = false; } // call it if no replacement will follow

    // Records the current state of the document, which is about to be written to a file. Edits made during the write
    // still count as changes after `resetChangeCounter`.
    std::shared_ptr<SavePoint> createSavePoint();
    void resetChangeCounter(std::shared_ptr<SavePoint> saved);

private:
    struct Step {
        quint64 id; // 0 if there is no step
        std::shared_ptr<IDocumentCommand> command;
    };

    template <class Command, class... A> Task<std::shared_ptr<Command>> apply(A... arguments);
    template <class Command, class... A> Task<> applyToPages(A... arguments);
    // `pageNumbers` has the order of the passed pages, and is never empty.
    using MakeCommand = std::function<std::shared_ptr<IDocumentCommand>(std::vector<quint32> pageNumbers)>;
    Task<> applyToPages(Pages pages, MakeCommand makeCommand);

    ScopedRelease beginEdit();
    void addToHistory(std::shared_ptr<IDocumentCommand> command);
    void updateChangeCounts(quint64 stepId, bool isForward);
    void publishChangeCount();

    AsyncLock _editLock;
    std::atomic<bool> _isClosed = false;
    std::atomic<bool> _isEditing = false;
    bool _isReplacingStep = false;
    NavigationCollection<Step> _history;
    quint64 _lastStepId = 0;
    std::shared_ptr<SavePoint> _saved; // state of the document's own file
    std::vector<std::weak_ptr<SavePoint>> _savePoints; // `_saved`, and files that are still being written
};
