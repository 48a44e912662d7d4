#pragma once

#include <document/IPdfDocForView.h>
#include <document/IPdfWidget.h>

#include <set>

class DataAnnotationBase;
class IPdfViewport;
class DataBookmark;
class DataPageElementBase;
class IFile;
class IPdfMeasure;
struct ElementMoveRequest;
struct IAnnotEditArgs;
struct PagesAddArgs;
struct PagesDeleteArgs;
struct PagesDuplicateArgs;
struct PagesReorderArgs;
struct PagesRotateArgs;

// An open PDF document. Every call may come from any thread; one that changes something, or searches, may wait for the
// engine, so the UI thread leaves those to the pool. Properties never wait. A call that fails has changed nothing and
// raises nothing; events arrive on the thread of the edit, after the engine is free again.
//
// Page numbers start at 1. Elements, pages and bookmarks that are handed in must be live ones of this document, unless
// a line speaks of records.
class IPdfDocument : public IPdfDocForView {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;
    using Measures = std::vector<std::shared_ptr<const IPdfMeasure>>;

    virtual bool isPasswordProtected() const = 0;
    virtual quint32 pageCount() const = 0;
    virtual QString title() const = 0;
    virtual std::optional<QDateTime> dateCreated() const = 0;
    virtual std::optional<QDateTime> dateModified() const = 0;
    // The file was damaged, and pages or a signature went with it: it is better kept as it is. An edit may bring that
    // to light.
    virtual bool hasLosses() const = 0;
    virtual bool isInitialized() const = 0;
    virtual bool isDisposed() const = 0;

    Event<> docModified;
    Event<const std::set<quint32>&> pageAppearanceChanged; // page numbers

    virtual void initialize() = 0; // prepares the opened document for use; the second time does nothing
    virtual void prepareEdits() = 0; // reads all of it, for seconds when it is long; otherwise the first edit does
    virtual bool setPassword(const QString& password) = 0; // false: not this one
    virtual void dispose() = 0; // calls that still wait are answered as for a document that is gone

    virtual Task<QByteArray> renderThumbnail(
        quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0; // a PNG picture

    // A save that is asked for during another one waits its turn, then runs as asked.
    virtual Task<> save(std::stop_token token = {}, bool reduceFileSize = false) = 0; // in place
    // The same for a working copy, which nobody else writes: the file grows by what has changed. False: this document
    // can only be written whole, which takes its time.
    virtual Task<bool> saveChanges() = 0;
    // The document as it is now. The copy keeps what the file had when it was opened, and a digital signature with it,
    // unless something was taken away since, or the size matters.
    virtual Task<> writeTo(QIODevice& copy, bool reduceFileSize) = 0;
    virtual bool losesContent(bool reduceFileSize) const = 0; // what only other programs can read is left out of it
    virtual bool endsSignature(bool reduceFileSize) const = 0; // whether a valid one ends in such a copy
    // Whether a valid signature keeps something readable in the copy that the document does not have any more.
    virtual bool leavesRemains() const = 0;
    virtual Task<> saveAs(std::shared_ptr<IFile> target) = 0;
    virtual void followFile(std::shared_ptr<IFile> moved) = 0; // the document's file has moved: saves go there
    virtual Task<> copyTo(std::shared_ptr<IFile> target) = 0; // the file as last saved

    virtual void rotatePages(const PagesRotateArgs& args) = 0;
    // The pages that went, able to be attached again with all that is on them.
    virtual std::vector<std::shared_ptr<IPdfPage>> deletePages(const PagesDeleteArgs& args) = 0;
    virtual void attachPages(quint32 startPage, const std::vector<std::shared_ptr<IPdfPage>>& pages) = 0;
    virtual void duplicatePages(const PagesDuplicateArgs& args) = 0;
    virtual void createPages(const PagesAddArgs& args) = 0;
    virtual void importPages(
        quint32 startPage, const std::vector<quint32>& pagesToImport, const std::shared_ptr<IPdfDocument>& source) = 0;
    virtual void reorderPages(const PagesReorderArgs& args) = 0;

    // Answers the live one. A bookmark that was removed comes back: those who still know it may go on using it.
    virtual std::shared_ptr<IPdfBookmark> add(const std::shared_ptr<IPdfBookmark>& record) = 0;
    // Answers what stood there before.
    virtual DataBookmark update(const std::shared_ptr<IPdfBookmark>& bookmark, const DataBookmark& data) = 0;
    virtual void remove(const std::shared_ptr<IPdfBookmark>& bookmark) = 0;

    virtual void modifyLinePoints(const std::shared_ptr<IPdfLine>& markup, const Line2D& line) = 0;
    virtual void modifyShape(const std::shared_ptr<IPdfPolygon>& markup, const Polygon2D& shape) = 0;
    virtual void remove(const std::shared_ptr<IPdfAnnotation>& annotation) = 0;
    // Gives live annotations the values of the records that were made from them.
    virtual void update(const std::vector<std::shared_ptr<DataAnnotationBase>>& updates) = 0;

    virtual void update(const std::shared_ptr<IPdfWidgetTextBox>& textBox, const QString& newValue) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetComboBox>& comboBox, const std::vector<QString>& selected) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetCheckBox>& checkBox, bool isChecked) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected) = 0;

    // The annotations that went, able to be attached again.
    virtual std::vector<std::shared_ptr<IPdfAnnotation>> clearAnnotations(const std::set<quint32>& pages) = 0;
    // Flattening burns annotations into the page.
    virtual void flattenAnnotations(const std::set<quint32>& pages, bool includeForms) = 0;
    virtual void flattenAnnotations(const std::vector<std::shared_ptr<IPdfAnnotation>>& annotations) = 0;

    // Answers how many annotations were left out, as their pages are not here.
    virtual int importXfdf(const QByteArray& content) = 0;

    virtual std::vector<Path2D> getPaths(const std::shared_ptr<const IPdfAppearance>& appearance) = 0;
    virtual std::vector<std::shared_ptr<const IPdfImage>> getImages(
        const std::shared_ptr<const IPdfAppearance>& appearance) = 0;

    virtual Elements addElements(const Elements& records) = 0; // the live ones, ordered by index
    // Adds a region to measure in, behind those that the page has and unless one of them covers that place already.
    // What is measured on the page keeps its scale, unlike after `addElements`.
    virtual void appendViewport(const std::shared_ptr<IPdfViewport>& record) = 0;
    // A detached element keeps its place, and comes back to it.
    virtual void attachElements(const Elements& elements) = 0;
    virtual void detachElements(const Elements& elements) = 0;
    // Detached ones stay so, and come to their new place when they are attached.
    virtual void moveElements(const std::vector<ElementMoveRequest>& items) = 0;
    // What comes to a part of its page with another scale is measured by that. Answers the scales that such elements
    // had, and null for the others: with these, the way back brings them back.
    virtual Measures transformElements(
        const Elements& elements, const Matrix2D& matrix, const Measures& former = {}) = 0;
    virtual void updateElements(const std::vector<std::shared_ptr<DataPageElementBase>>& records) = 0;

    // Restyles annotations, and answers with the arguments that undo it.
    virtual std::vector<std::shared_ptr<const IAnnotEditArgs>> editAnnots(
        const std::vector<std::shared_ptr<const IAnnotEditArgs>>& args) = 0;
};
