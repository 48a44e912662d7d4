#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/AnnotEditArgs.h>
#include <document/DataAnnotationBase.h>
#include <document/DataBookmark.h>
#include <document/PageStructureArgs.h>
#include <framework/AsyncLock.h>
#include <framework/NavigationCollection.h>
#include <framework/Observable.h>

// A file that was written from a document: which steps of the history it holds, and how many separate it from the
// document now.
struct SavePoint {
    std::set<quint64> steps;
    quint32 changeCount = 0;
    bool isInScratch = true; // the working copy has them, too
};

// Every change that a user makes to a document: one after the other in the order of the calls, with undo and redo.
//
// Call it on the UI thread and await it there; the work runs on the pool. History and change count are state of the UI
// thread and are up to date when the task is done. A change that fails has changed nothing, and fails its task.
class DataEditor : public NotifyBase, protected ICommandDelegate {
    Q_OBJECT

    Observable<DataEditor, quint32> _changeCount{this};

public:
    using Elements = IPdfDocument::Elements;
    using Markups = std::vector<std::shared_ptr<IPdfMarkup>>;
    using MakeAnnotation = std::function<std::shared_ptr<DataMarkupBase>()>;

    // The number of steps by which the document differs from its file.
    const ObservableReadOnly<DataEditor, quint32> changeCount{_changeCount};

    Task<> undo();
    Task<> redo();
    Task<> undoHeld(); // these two for whoever holds `lockEdits` already
    Task<> redoHeld();

    // Answers the live annotation. The second form makes the record on the pool, when its turn has come: what is drawn
    // first is then added first, however long its outline takes.
    Task<std::shared_ptr<IPdfMarkup>> addAnnotation(std::shared_ptr<DataMarkupBase> annotation);
    Task<std::shared_ptr<IPdfMarkup>> addAnnotation(MakeAnnotation makeAnnotation);
    Task<Markups> addAnnotations(std::vector<std::shared_ptr<DataMarkupBase>> annotations);
    // From records that were made of live annotations.
    Task<> updateAnnotations(std::vector<std::shared_ptr<DataAnnotationBase>> annotations);
    Task<> updateAnnotationContents(std::shared_ptr<IPdfAnnotation> annotation, QString contents);
    Task<> editAnnots(std::vector<std::shared_ptr<const IAnnotEditArgs>> args);
    Task<> modifyShape(std::shared_ptr<IPdfPolygon> markup, Polygon2D shape);
    Task<> modifyShape(std::shared_ptr<IPdfLine> markup, Line2D line);
    Task<> clearAnnotations(quint32 pageNumber) { return clearAnnotations(Range(pageNumber, pageNumber)); }
    Task<> clearAnnotations(Range<quint32> pageRange);

    // Burns annotations into their pages: of the whole document, of one page, or these. Cannot be undone.
    Task<> flattenAnnotations(bool includeForms);
    Task<> flattenAnnotations(quint32 pageNumber, bool includeForms);
    Task<> flattenAnnotations(std::vector<std::shared_ptr<IPdfAnnotation>> annotations);

    Task<Elements> addElements(Elements elements); // the live ones
    // The same for copies. Where one was made of what has been cut from this document, that comes back itself, with the
    // answers to it, to the place of the copy.
    Task<Elements> pasteElements(std::vector<std::shared_ptr<DataPageElementBase>> copies);
    // Regions to measure in, each in place of those that its page had.
    Task<> calibratePages(std::vector<std::shared_ptr<IPdfViewport>> viewports);
    Task<> deleteElements(Elements elements);
    Task<> moveElements(Elements elements, quint32 targetPage, Point2D offset);
    Task<> transformElements(Elements elements, Matrix2D matrix);
    Task<> updateElements(Elements elements, std::vector<std::shared_ptr<DataPageElementBase>> newData);

    // Takes text out of the marks of these kinds that lie on it. Marks without any text left go, and where there is
    // nothing to take out, nothing happens.
    Task<> eraseTextMarks(
        std::shared_ptr<IPdfPage> page, std::vector<TextQuad2D> text, std::vector<PdfAnnotationType> kinds);

    Task<> createPages(PagesAddArgs args);
    Task<> importPages(quint32 startingPage, std::vector<quint32> pagesToImport, std::shared_ptr<IPdfDocument> source);
    Task<> rotatePages(PagesRotateArgs pagesRotations);
    Task<> deletePages(PagesDeleteArgs pagesDeletions); // cannot be undone
    Task<> duplicatePages(PagesDuplicateArgs duplications);
    Task<> reorderPages(PagesReorderArgs args);

    // Lists of pages name the pages themselves, as an earlier edit may still move or delete some: they are counted when
    // this edit's turn has come. Those that are gone by then are left out, and without any nothing happens.
    using Pages = std::vector<std::shared_ptr<IPdfPage>>;
    Task<> rotatePages(Pages pages, RotationDirection direction); // by 90°
    Task<> deletePages(Pages pages); // cannot be undone
    Task<> duplicatePages(Pages pages); // the copies stand behind the last of them
    Task<> reorderPages(Pages pages); // into this order, on the places that they have among the others
    Task<> clearAnnotations(std::shared_ptr<IPdfPage> page);
    Task<> flattenAnnotations(std::shared_ptr<IPdfPage> page, bool includeForms);

    Task<std::shared_ptr<IPdfBookmark>> addBookmark(std::shared_ptr<DataBookmark> data); // the live one
    Task<> updateBookmark(std::shared_ptr<IPdfBookmark> bookmark, std::shared_ptr<DataBookmark> data);
    Task<> deleteBookmark(std::shared_ptr<IPdfBookmark> bookmark); // cannot be undone

    Task<> updateTextBox(std::shared_ptr<IPdfWidgetTextBox> textBox, QString newValue);
    Task<> updateCheckBox(std::shared_ptr<IPdfWidgetCheckBox> checkBox, bool isChecked);
    Task<> updateRadioButton(std::shared_ptr<IPdfWidgetRadioButton> radioButton, bool isSelected);
    Task<> updateComboBox(std::shared_ptr<IPdfWidgetComboBox> comboBox, std::vector<QString> selected);

    // Cannot be undone, but leaves the history as it is. Answers how many annotations are for pages that are not here.
    Task<int> importXfdf(QByteArray content);

    // Undoes that step and forgets it, as what somebody types is written again and again, but is one step. False, and
    // nothing is done, when it is not the newest one any more.
    Task<bool> retract(quint64 stepId);
    quint64 newestStep() const { return _history.hasCurrent() ? _history.current().id : 0; }

    // Waits for the edits that were asked for, and keeps later ones waiting while it is held. Whoever asks whether
    // there are unsaved changes, holds it while asking. Await no edit meanwhile, and no save into a file: these wait
    // for it themselves.
    Task<Hold> lockEdits(std::stop_token token = {}) { return _editLock.lock(std::move(token)); }

    // From now on edits are refused, also those that still wait for their turn.
    void closeEditor() { _isClosed = true; }
    bool isClosed() const { return _isClosed; }

    Task<> setMaxHistoryCount(quint32 max); // the number of steps that can be undone in a row

protected:
    // A document that has no file of its own yet counts as changed from the start.
    explicit DataEditor(bool requiresSave);

    virtual QString currentAuthor() const = 0;
    // Before pages turn, move or go: what is being typed on them was meant for them as they were.
    virtual Task<> finishTyping() = 0;

    // What follows belongs to the UI thread.

    // Adds a step that changes nothing: what lies before it cannot be undone. With `needsSave` it counts as a change.
    void pushStub(bool needsSave);
    void forceHasChanges();
    Task<> applyHeld(std::shared_ptr<IDocumentCommand> command); // for whoever holds `lockEdits` already
    void clearHistory() { _history = {}; }
    // The document may hold a change that is not counted yet.
    bool isEditing() const { return _isEditing; }
    bool isModified() const { return changeCount.value() > 0; } // but for what is being typed
    // A step was retracted, and the one that takes its place is still to come.
    bool isRewriting() const { return _isRewriting; }
    void endRewriting() { _isRewriting = false; } // none comes

    // Keeps in mind what the document holds now, as it is about to be written. Edits made while the file is being
    // written stay counted when that file becomes the document's own.
    std::shared_ptr<SavePoint> noteSavePoint();
    void resetChangeCounter(std::shared_ptr<SavePoint> saved);

private:
    struct Step {
        quint64 id; // 0: nothing yet
        std::shared_ptr<IDocumentCommand> command;
    };

    template <class Command, class... A> Task<std::shared_ptr<Command>> apply(A... arguments);
    template <class Command, class... A> Task<> applyToPages(A... arguments);
    // The numbers are in the order of the pages, at least one.
    using MakeCommand = std::function<std::shared_ptr<IDocumentCommand>(std::vector<quint32> pageNumbers)>;
    Task<> applyToPages(Pages pages, MakeCommand makeCommand);

    Hold beginEdit();
    void record(std::shared_ptr<IDocumentCommand> command);
    void count(quint64 stepId, bool isForward);
    void publishChangeCount();

    AsyncLock _editLock;
    std::atomic<bool> _isClosed = false;
    std::atomic<bool> _isEditing = false;
    bool _isRewriting = false;
    NavigationCollection<Step> _history;
    quint64 _lastStepId = 0;
    std::shared_ptr<SavePoint> _saved; // the document's own file
    std::vector<std::weak_ptr<SavePoint>> _savePoints; // that one, and files that are still being written
};
