#pragma once

#include <document/BuildDocumentsData.h>
#include <document/IPdfDocument.h>
#include <framework/AsyncLock.h>
#include <geometry/PaperSize.h>
#include <map>
#include <pdf/EngineLock.h>
#include <pdf/Published.h>
#include <source_location>

class DocumentChanges;
class IPrintManager;
class PageCache;
class PdfRuduBookmark;
class PdfRuduPage;

// An open PDF document. Its functions are spread over several source files, such as PdfRuduDocumentPages.cpp.
//
// Frequently used data, such as the pages and the title, is published, so that reading it never blocks. Everything else
// locks the engine for a short time: use `lockEngine` for reading, and `edit` for changes.
class PdfRuduDocument : public IPdfDocument, public std::enable_shared_from_this<PdfRuduDocument> {
public:
    using Ptr = std::shared_ptr<PdfRuduDocument>;

    static Ptr create(std::shared_ptr<rudu::PDFDoc> engine, std::shared_ptr<IPrintManager> printManager = nullptr,
        std::shared_ptr<IFile> file = nullptr);
    // `autoFix` repairs a damaged file on disk, if it is writable. A password-protected file is repaired after it was
    // unlocked.
    static Task<Ptr> open(std::shared_ptr<IFile> file, bool autoFix, std::shared_ptr<IPrintManager> printManager,
        bool isUntrusted = false);
    ~PdfRuduDocument() override;

    // Create new documents, which have no file yet. Defined in PdfRuduDocumentCreation.cpp.
    static Ptr createNew(const QString& producer, const QString& author, const QString& title, quint32 pageCount,
        const PaperSize& size, ColorComponents background, const std::vector<IVectorElement2D>& pattern);
    // Creates pages that show the image, rotated by `rotation`. Their size is derived from the resolution in the image
    // file.
    static Ptr createFromImage(const QByteArray& image, Angle rotation, const QString& producer, const QString& author,
        const QString& title, quint32 pageCount);
    static Task<Ptr> buildDocument(QString producer, QString author, QString title, BuildDocumentsData buildData,
        std::stop_token token, std::function<void(double)> percentComplete);

    // The functions from here to `livePages` are only for other classes in src/pdf.

    // These two functions throw if the document is disposed. `lockEngine` also throws if this happens while it waits
    // for the lock.
    std::shared_ptr<rudu::PDFDoc> ruduDocument() const;
    EngineLock lockEngine() const;

    // All edits go through this function. It locks the engine and calls `work`, which changes the document and reports
    // that to `changes`. The events are raised after unlocking, even if `work` throws. There is no rollback, so `work`
    // must check everything before its first change.
    using EditWork = std::function<void(rudu::PDFDoc& engine, DocumentChanges& changes)>;
    void edit(const EditWork& work, std::source_location caller = std::source_location::current());
    // Like `edit`, but for work that does not change the document, and only reports changes that were detected while
    // reading it.
    void reportChanges(const EditWork& work, std::source_location caller = std::source_location::current());

    // Returns the page as a PdfRuduPage. Throws if it is not part of this document, or was deleted.
    std::shared_ptr<PdfRuduPage> livePage(const std::shared_ptr<IPdfPage>& page) const;
    std::shared_ptr<PdfRuduPage> livePage(quint32 pageNumber) const; // throws if there is no such page
    std::shared_ptr<PdfRuduPage> findPage(int pageNumber) const; // null if there is no such page
    std::vector<std::shared_ptr<PdfRuduPage>> livePages() const;

    // Opening, closing, properties and saving. Defined in PdfRuduDocument.cpp.
    bool isPasswordProtected() const override { return _isPasswordProtected; }
    quint32 pageCount() const override;
    QString author() const override { return _info.get()->author; }
    QString title() const override { return _info.get()->title; }
    std::optional<QDateTime> dateCreated() const override { return _info.get()->dateCreated; }
    std::optional<QDateTime> dateModified() const override { return _info.get()->dateModified; }
    bool hasLostContent() const override { return _hasLostContent; }
    bool isInitialized() const override { return _isInitialized && !isDisposed(); }
    bool isDisposed() const override { return !_engine.get(); }
    void initialize() override;
    void prepareEdits() override { prepareEdit(); }
    bool setPassword(const QString& password) override;
    void dispose() override;
    std::shared_ptr<IPdfPage> getPage(quint32 pageNumber) override;
    std::vector<std::shared_ptr<IPdfPage>> getPages() override;
    Task<QByteArray> renderThumbnail(quint32 pageNumber, quint32 width, quint32 height, std::stop_token token) override;
    Task<> save(std::stop_token token, bool reduceFileSize) override;
    Task<bool> saveChanges() override;
    Task<> writeTo(QIODevice& copy, bool reduceFileSize) override;
    bool losesContent(bool reduceFileSize) const override;
    bool invalidatesSignature(bool reduceFileSize) const override;
    bool keepsRemovedContent() const override;
    Task<> saveAs(std::shared_ptr<IFile> target) override;
    void setFileLocation(std::shared_ptr<IFile> moved) override;
    Task<> copyTo(std::shared_ptr<IFile> target) override;

    // Changes of the pages. Defined in PdfRuduDocumentPages.cpp.
    void rotatePages(const PagesRotateArgs& args) override;
    std::vector<std::shared_ptr<IPdfPage>> deletePages(const PagesDeleteArgs& args) override;
    void attachPages(quint32 startPage, const std::vector<std::shared_ptr<IPdfPage>>& pages) override;
    void duplicatePages(const PagesDuplicateArgs& args) override;
    void createPages(const PagesAddArgs& args) override;
    void importPages(quint32 startPage, const std::vector<quint32>& pagesToImport,
        const std::shared_ptr<IPdfDocument>& source) override;
    void reorderPages(const PagesReorderArgs& args) override;

    // Defined in PdfRuduDocumentPrinting.cpp.
    Task<> print(std::function<void()> printCompletedCallback, QString documentName) override;

    // Annotations and viewports. Defined in PdfRuduDocumentElements.cpp.
    void modifyLinePoints(const std::shared_ptr<IPdfLine>& markup, const Line2D& line) override;
    void modifyShape(const std::shared_ptr<IPdfPolygon>& markup, const Polygon2D& shape) override;
    void remove(const std::shared_ptr<IPdfAnnotation>& annotation) override;
    void update(const std::vector<std::shared_ptr<DataAnnotationBase>>& updates) override;
    std::vector<Path2D> getPaths(const std::shared_ptr<const IPdfAppearance>& appearance) override;
    std::vector<std::shared_ptr<const IPdfImage>> getImages(
        const std::shared_ptr<const IPdfAppearance>& appearance) override;
    Elements addElements(const Elements& records) override;
    void insertViewport(const std::shared_ptr<IPdfViewport>& record) override;
    void attachElements(const Elements& elements) override;
    void detachElements(const Elements& elements) override;
    void moveElements(const std::vector<ElementMoveRequest>& items) override;
    Measures transformElements(
        const Elements& elements, const Matrix2D& matrix, const Measures& measuresToRestore = {}) override;
    void updateElements(const std::vector<std::shared_ptr<DataPageElementBase>>& records) override;
    std::vector<std::shared_ptr<const IAnnotEditArgs>> editAnnots(
        const std::vector<std::shared_ptr<const IAnnotEditArgs>>& args) override;

    // Defined in PdfRuduDocumentFlattening.cpp.
    std::vector<std::shared_ptr<IPdfAnnotation>> clearAnnotations(const std::set<quint32>& pages) override;
    void flattenAnnotations(const std::set<quint32>& pages, bool includeForms) override;
    void flattenAnnotations(const std::vector<std::shared_ptr<IPdfAnnotation>>& annotations) override;

    // Defined in PdfRuduDocumentHistory.cpp.
    MarkupHistoryData getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token) override;

    // Defined in PdfRuduDocumentXfdf.cpp.
    QString exportXfdf(const QString& documentName) override;
    int importXfdf(const QByteArray& content) override;

    // Form fields. Defined in PdfRuduDocumentForms.cpp.
    void update(const std::shared_ptr<IPdfWidgetTextBox>& textBox, const QString& newValue) override;
    void update(const std::shared_ptr<IPdfWidgetComboBox>& comboBox, const std::vector<QString>& selected) override;
    void update(const std::shared_ptr<IPdfWidgetCheckBox>& checkBox, bool isChecked) override;
    void update(const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected) override;

    // Defined in PdfRuduDocumentBookmarks.cpp.
    std::shared_ptr<IPdfBookmark> add(const std::shared_ptr<IPdfBookmark>& record) override;
    DataBookmark update(const std::shared_ptr<IPdfBookmark>& bookmark, const DataBookmark& data) override;
    void remove(const std::shared_ptr<IPdfBookmark>& bookmark) override;
    std::vector<std::shared_ptr<IPdfBookmark>> searchBookmarks(const std::shared_ptr<IPdfBookmark>& parent) override;

    // Defined in PdfRuduDocumentSearch.cpp.
    void searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
        const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token) override;
    std::vector<std::shared_ptr<IPdfPage>> searchPages(const PageSearchQuery& query) override;

private:
    struct Info {
        QString author;
        QString title;
        std::optional<QDateTime> dateCreated;
        std::optional<QDateTime> dateModified;
    };

    PdfRuduDocument(
        std::shared_ptr<rudu::PDFDoc> engine, std::shared_ptr<IPrintManager> printManager, std::shared_ptr<IFile> file);

    void readContent(const rudu::PDFDoc& engine);
    // Reads the whole document before its first change. Do not call this while holding an EngineLock, because drawing
    // would have to wait until everything is read.
    void prepareEdit(std::source_location caller = std::source_location::current());
    void updateAfterRepair(const rudu::PDFDoc& engine, DocumentChanges& changes);
    void openPages();
    static bool repair(rudu::PDFDoc& engine, const QString& path);
    std::shared_ptr<PageCache> pageCache() const; // throws if the document still needs its password
    // `work` receives the list of page objects, and must make the same changes to this list and to the pages of the
    // engine. The list is published afterwards.
    void changePages(
        DocumentChanges& changes, const std::function<void(std::vector<std::shared_ptr<PdfRuduPage>>&)>& work);
    void insertPages(
        rudu::PDFDoc& engine, quint32 number, const std::vector<rudu::Page>& newPages, DocumentChanges& changes);
    void insertPages(rudu::PDFDoc& engine, quint32 number, const std::vector<std::shared_ptr<PdfRuduPage>>& newPages,
        DocumentChanges& changes);
    // Returns the object for an outline entry, with the current values in the file. Returns null for an entry that has
    // neither a target page nor children.
    std::shared_ptr<IPdfBookmark> bookmarkOf(
        const rudu::Bookmark& entry, int index, const std::shared_ptr<IPdfBookmark>& parent);

    const std::shared_ptr<IPrintManager> _printManager;
    const bool _isPasswordProtected;
    bool _isRepairDue = false; // the file has to be repaired after it was unlocked
    bool _isRepairHandled = false; // whether the pages were updated after a repair by the engine; guarded by its lock
    std::atomic<bool> _hasLostContent = false;
    Published<rudu::PDFDoc> _engine; // null once the document is disposed
    Published<PageCache> _pages; // null until the document is unlocked, and once it is disposed
    std::map<int, std::weak_ptr<PdfRuduBookmark>> _bookmarks; // by object number; guarded by the engine's lock
    std::atomic<bool> _isInitialized = false;
    Published<const Info> _info;
    Published<IFile> _file; // null for a document that was never saved
    AsyncLock _saveLock;
};
