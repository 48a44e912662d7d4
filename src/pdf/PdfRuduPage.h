#pragma once

#include <atomic>
#include <document/IPdfPage.h>
#include <engine/Page.h>
#include <pdf/Published.h>
#include <pdf/RuduExtensions.h>

class DocumentChanges;
class PdfRuduAnnotationBase;
class PdfRuduDocument;
class PdfRuduElementBase;
class PdfRuduViewport;

// A page of an open document. There is one object for each page, and it stays with its page wherever that moves. What
// it publishes is read by anybody at any time; the operations for edits are called while the engine is held, and raise
// nothing: they enter what others must hear into the changes.
class PdfRuduPage : public IPdfPage, public std::enable_shared_from_this<PdfRuduPage> {
public:
    using AnnotationPtr = std::shared_ptr<PdfRuduAnnotationBase>;
    using Annotations = std::vector<AnnotationPtr>; // in the order of the file: the index is the place
    using ViewportPtr = std::shared_ptr<PdfRuduViewport>;
    using Viewports = std::vector<ViewportPtr>;

    PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, const rudu::Page& page);
    // A page that is read later; until then it looks like that one to the UI thread, which must not wait. Others wait.
    PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, quint32 pageNumber, const PdfRuduPage& similar);
    void read() const;
    bool isSimilar(const PdfRuduPage& other) const;

    std::shared_ptr<IPdfDocument> document() const override;
    quint32 pageNumber() const override { return _pageNumber; }
    PageRotation rotation() const override;
    PaperSize paperSize() const override;
    Rectangle2D bounds() const override;
    Rectangle2D cropBounds() const override;
    double resolution() const override;
    Matrix2D defaultMatrix() const override;
    bool hasAnnotations() const override;
    quint64 revision() const override;
    Task<QByteArray> renderThumbnail(
        quint32 width, quint32 height, bool includeAnnotations, bool invertColor, std::stop_token token) override;
    std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery& query) override;
    std::vector<std::shared_ptr<IPdfViewport>> searchViewports() override;
    std::vector<std::shared_ptr<IPdfWidget>> formFields() override;
    std::shared_ptr<const IPdfTextElement> extractText() override; // PdfRuduPageText.cpp

    rudu::Page ruduPage() const;
    std::shared_ptr<PdfRuduDocument> ruduDocument() const { return _document.lock(); }
    bool isGone() const; // deleted, or its document closed
    // Draws a picture. A failure is logged; one of a page that went meanwhile is none, as nobody needs the picture.
    template <class F> auto draw(F work) const
    {
        try {
            return work();
        } catch (const CanceledError&) {
            throw;
        } catch (...) {
            if (isGone())
                throw CanceledError();
            RuduExtensions::log(std::current_exception());
            throw;
        }
    }

    // For edits.
    void setPageNumber(quint32 pageNumber) { _pageNumber = pageNumber; }
    void rotate(PageRotation rotation, RotationDirection direction, DocumentChanges& changes);
    void setRotation(PageRotation absoluteRotation, DocumentChanges& changes);

    Annotations annotations(); // made from the file the first time
    AnnotationPtr annotation(int index); // throws when there is none
    // The one of this page that stands for the same annotation: another object may have been made for it, or the
    // annotation been replaced by one with its id. Null when there is none.
    AnnotationPtr liveAnnotation(const IPdfAnnotation& annotation);
    // Without a drawing the annotation looks as its values say.
    AnnotationPtr createAnnotation(const std::shared_ptr<IPdfAnnotation>& record, const rudu::Obj& drawing);
    void adopt(const AnnotationPtr& annotation); // it belongs to this page now, whether it shows there or not
    void attach(const AnnotationPtr& annotation); // at its index; a negative one means the end
    void detach(const AnnotationPtr& annotation);
    // After something else than these operations changed the page's annotations, as an import does. Objects of
    // annotations that are still there stay.
    void reloadAnnotations();
    // After the engine repaired the document: what stood inside the page was replaced.
    void followRepair(DocumentChanges& changes);

    Viewports viewports();
    ViewportPtr viewport(int index); // throws when there is none
    ViewportPtr createViewport(const std::shared_ptr<IPdfViewport>& record, DocumentChanges& changes);
    ViewportPtr appendViewport(const std::shared_ptr<IPdfViewport>& record); // measured shapes keep their scale
    void attach(const ViewportPtr& viewport, DocumentChanges& changes);
    void detach(const ViewportPtr& viewport);

    // PdfRuduPageFlattening.cpp.
    Annotations clearAnnotations(DocumentChanges& changes); // those that went
    void flattenAnnotations(bool includeForms, DocumentChanges& changes);
    void flattenAnnotations(Annotations annotations, DocumentChanges& changes); // whatever their kinds

    // When the page leaves the document: lets go of its annotations, which hold the page.
    void release();
    void comeBack() { _isReleased = false; }

private:
    struct Layout;

    std::shared_ptr<const Layout> layout() const;
    void readLayout(const rudu::Page& page) const;
    // Objects that are known already stay those of their annotations.
    Annotations readAnnotations(const Annotations& known);
    // Every change of a list ends here: the elements get their places as index, and readers the new list.
    void setAnnotations(Annotations annotations);
    rudu::Obj viewportArray(); // made if there is none
    void setViewports(Viewports viewports);
    void apply(const PdfRuduViewport& viewport, DocumentChanges& changes);

    const std::weak_ptr<PdfRuduDocument> _document;
    std::atomic<quint32> _pageNumber = 0;
    mutable Published<const rudu::Page> _ruduPage; // null until the page is read
    mutable Published<const Layout> _layout;
    mutable std::atomic<bool> _hasAnnotations = false;
    std::atomic<bool> _isReleased = false;
    Published<const Annotations> _annotations; // null until somebody asks
    Published<const Viewports> _viewports;
};
