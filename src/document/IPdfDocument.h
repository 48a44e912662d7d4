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

// An open PDF document. All functions are thread-safe. Functions that change the document or search it may have to wait
// for other threads, so do not call them on the UI thread. Properties never block. Events are raised on the thread of
// the edit, after the lock on the document was released. If a function fails halfway, it still raises the events for
// what has changed.
//
// Page numbers start at 1. Elements, pages and bookmarks that are passed in must be part of this document, unless a
// comment mentions records.
class IPdfDocument : public IPdfDocForView {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;
    using Measures = std::vector<std::shared_ptr<const IPdfMeasure>>;

    virtual bool isPasswordProtected() const = 0;
    virtual quint32 pageCount() const = 0;
    virtual QString title() const = 0;
    virtual std::optional<QDateTime> dateCreated() const = 0;
    virtual std::optional<QDateTime> dateModified() const = 0;
    // Whether the file was damaged, and its repair lost pages or a signature. If so, the original file should be kept.
    // This may only become known with the first edit.
    virtual bool hasLostContent() const = 0;
    virtual bool isInitialized() const = 0;
    virtual bool isDisposed() const = 0;

    Event<> docModified;
    Event<const std::set<quint32>&> pageAppearanceChanged; // page numbers

    virtual void initialize() = 0; // prepares an opened document for use; further calls do nothing
    // Reads the whole document, which may take seconds. If this was not called, the first edit does it.
    virtual void prepareEdits() = 0;
    virtual bool setPassword(const QString& password) = 0; // returns false if the password is wrong
    // Closes the document. Calls that still wait for its lock behave as if they were made afterwards.
    virtual void dispose() = 0;

    virtual Task<QByteArray> renderThumbnail(
        quint32 pageNumber, quint32 width, quint32 height, std::stop_token token = {}) = 0; // a PNG image

    // If another save is running, this one starts after it.
    virtual Task<> save(std::stop_token token = {}, bool reduceFileSize = false) = 0; // to the document's file
    // Saves to the document's file as an incremental update. The file must be a working copy, to which no other program
    // writes. Returns false if this document cannot be saved incrementally. In this case, the whole file is written if
    // the document was modified, which takes longer.
    virtual Task<bool> saveChanges() = 0;
    // Writes a copy of the document with all changes, if possible as an incremental update, which can preserve digital
    // signatures. Rewrites it as a whole if `reduceFileSize` is set, or if removed content would remain in the file of
    // an unsigned document.
    virtual Task<> writeTo(QIODevice& copy, bool reduceFileSize) = 0;
    virtual bool losesContent(bool reduceFileSize) const = 0; // whether `writeTo` drops objects that MuPDF cannot read
    virtual bool invalidatesSignature(bool reduceFileSize) const = 0; // whether `writeTo` invalidates a signature
    // Whether `writeTo` leaves removed content in the file to preserve a valid signature.
    virtual bool keepsRemovedContent() const = 0;
    virtual Task<> saveAs(std::shared_ptr<IFile> target) = 0; // `target` becomes the document's file
    virtual void setFileLocation(std::shared_ptr<IFile> moved) = 0; // sets the new location after the file was moved
    virtual Task<> copyTo(std::shared_ptr<IFile> target) = 0; // copies the file as last saved

    virtual void rotatePages(const PagesRotateArgs& args) = 0;
    // Returns the deleted pages, which `attachPages` can insert again with everything on them.
    virtual std::vector<std::shared_ptr<IPdfPage>> deletePages(const PagesDeleteArgs& args) = 0;
    virtual void attachPages(quint32 startPage, const std::vector<std::shared_ptr<IPdfPage>>& pages) = 0;
    virtual void duplicatePages(const PagesDuplicateArgs& args) = 0;
    virtual void createPages(const PagesAddArgs& args) = 0;
    virtual void importPages(
        quint32 startPage, const std::vector<quint32>& pagesToImport, const std::shared_ptr<IPdfDocument>& source) = 0;
    virtual void reorderPages(const PagesReorderArgs& args) = 0;

    // Adds a bookmark, and returns it. To restore a removed bookmark, pass it instead of a record. Existing pointers to
    // it stay valid.
    virtual std::shared_ptr<IPdfBookmark> add(const std::shared_ptr<IPdfBookmark>& record) = 0;
    // Returns the previous values.
    virtual DataBookmark update(const std::shared_ptr<IPdfBookmark>& bookmark, const DataBookmark& data) = 0;
    virtual void remove(const std::shared_ptr<IPdfBookmark>& bookmark) = 0;

    virtual void modifyLinePoints(const std::shared_ptr<IPdfLine>& markup, const Line2D& line) = 0;
    virtual void modifyShape(const std::shared_ptr<IPdfPolygon>& markup, const Polygon2D& shape) = 0;
    virtual void remove(const std::shared_ptr<IPdfAnnotation>& annotation) = 0;
    // Applies the values of records to the annotations from which the records were created.
    virtual void update(const std::vector<std::shared_ptr<DataAnnotationBase>>& updates) = 0;

    virtual void update(const std::shared_ptr<IPdfWidgetTextBox>& textBox, const QString& newValue) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetComboBox>& comboBox, const std::vector<QString>& selected) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetCheckBox>& checkBox, bool isChecked) = 0;
    virtual void update(const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected) = 0;

    // Returns the removed annotations, which `attachElements` can add again.
    virtual std::vector<std::shared_ptr<IPdfAnnotation>> clearAnnotations(const std::set<quint32>& pages) = 0;
    // Flattening draws annotations into the page's content, and removes them.
    virtual void flattenAnnotations(const std::set<quint32>& pages, bool includeForms) = 0;
    virtual void flattenAnnotations(const std::vector<std::shared_ptr<IPdfAnnotation>>& annotations) = 0;

    // Returns the number of annotations that were skipped because the document has too few pages.
    virtual int importXfdf(const QByteArray& content) = 0;

    virtual std::vector<Path2D> getPaths(const std::shared_ptr<const IPdfAppearance>& appearance) = 0;
    virtual std::vector<std::shared_ptr<const IPdfImage>> getImages(
        const std::shared_ptr<const IPdfAppearance>& appearance) = 0;

    // Adds records, and attaches detached elements again. Returns the elements in the document, ordered by index.
    virtual Elements addElements(const Elements& records) = 0;
    // Adds a viewport before the existing ones, so that these take precedence. Does nothing if an existing viewport
    // covers the whole area of the new one. Existing measurements keep their scale, unlike with `addElements`.
    virtual void insertViewport(const std::shared_ptr<IPdfViewport>& record) = 0;
    // Detached elements keep their index, and are attached there again.
    virtual void attachElements(const Elements& elements) = 0;
    virtual void detachElements(const Elements& elements) = 0;
    // Detached elements stay detached, and get their new position when they are attached.
    virtual void moveElements(const std::vector<ElementMoveRequest>& items) = 0;
    // Measurements that move to a region with another scale adopt that scale. Returns their previous scales, and null
    // for the other elements. To undo this, pass the inverse matrix and these scales.
    virtual Measures transformElements(
        const Elements& elements, const Matrix2D& matrix, const Measures& measuresToRestore = {}) = 0;
    virtual void updateElements(const std::vector<std::shared_ptr<DataPageElementBase>>& records) = 0;

    // Changes the style of annotations. Returns arguments that undo this.
    virtual std::vector<std::shared_ptr<const IAnnotEditArgs>> editAnnots(
        const std::vector<std::shared_ptr<const IAnnotEditArgs>>& args) = 0;
};
