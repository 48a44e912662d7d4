#pragma once

#include <atomic>
#include <document/IPdfPage.h>
#include <engine/Page.h>
#include <pdf/Published.h>
#include <pdf/RuduExtensions.h>

class DocumentChanges;
class PdfRuduAnnotationBase;
class PdfRuduDocument;
class PdfRuduViewport;

// A page of an open document. Each page has one object, which stays the same when the page moves. Published values can
// be read by any thread. The functions for edits require an EngineLock. They do not raise events, but add them to
// `changes`.
class PdfRuduPage : public IPdfPage, public std::enable_shared_from_this<PdfRuduPage> {
public:
    using AnnotationPtr = std::shared_ptr<PdfRuduAnnotationBase>;
    using Annotations = std::vector<AnnotationPtr>; // in the order of the file; the position of each is its `index`
    using ViewportPtr = std::shared_ptr<PdfRuduViewport>;
    using Viewports = std::vector<ViewportPtr>;

    PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, const rudu::Page& page);
    // Creates a page that is read later. Until then, the UI thread gets the layout of `similar`, because it must not
    // block. Other threads read the page when they need it.
    PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, quint32 pageNumber, const PdfRuduPage& similar);
    void read() const;
    bool isSimilar(const PdfRuduPage& other) const;

    std::shared_ptr<IPdfDocument> document() const override;
    quint32 pageNumber() const override { return _pageNumber; }
    PageRotation rotation() const override { return layout()->rotation; }
    PaperSize paperSize() const override;
    Rectangle2D bounds() const override { return layout()->bounds; }
    Rectangle2D cropBounds() const override { return layout()->cropBounds; }
    double resolution() const override { return layout()->resolution; }
    Matrix2D defaultMatrix() const override { return layout()->defaultMatrix; }
    bool hasAnnotations() const override;
    quint64 revision() const override;
    Task<QByteArray> renderThumbnail(
        quint32 width, quint32 height, bool includeAnnotations, bool invertColor, std::stop_token token) override;
    std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery& query) override;
    std::vector<std::shared_ptr<IPdfViewport>> searchViewports() override;
    std::vector<std::shared_ptr<IPdfWidget>> formFields() override;
    std::shared_ptr<const IPdfTextElement> extractText() override; // defined in PdfRuduPageText.cpp

    rudu::Page ruduPage() const;
    std::shared_ptr<PdfRuduDocument> ruduDocument() const { return _document.lock(); }
    bool isDeletedOrClosed() const;
    // Calls `work`, which draws the page, and logs failures. If the page was deleted or closed meanwhile, throws a
    // CanceledError instead, because the image is not needed any more.
    template <class F> auto draw(F work) const
    {
        try {
            return work();
        } catch (const CanceledError&) {
            throw;
        } catch (...) {
            if (isDeletedOrClosed())
                throw CanceledError();
            RuduExtensions::log(std::current_exception());
            throw;
        }
    }

    // For edits. These functions require an EngineLock.
    void setPageNumber(quint32 pageNumber) { _pageNumber = pageNumber; }
    void rotate(PageRotation rotation, RotationDirection direction, DocumentChanges& changes);
    void setRotation(PageRotation absoluteRotation, DocumentChanges& changes);

    Annotations annotations(); // read from the file on the first call
    AnnotationPtr annotation(int index); // throws if the index is invalid
    // Returns the annotation of this page that corresponds to the given one, or null. It may be another object for the
    // same annotation, or a new annotation with the same id.
    AnnotationPtr liveAnnotation(const IPdfAnnotation& annotation);
    // Without `appearance`, the appearance is generated from the values of the record.
    AnnotationPtr createAnnotation(const std::shared_ptr<IPdfAnnotation>& record, const rudu::Obj& appearance);
    void adopt(const AnnotationPtr& annotation); // moves an annotation to this page, but does not attach it
    void attach(const AnnotationPtr& annotation); // at its index, or at the end if that is negative
    void detach(const AnnotationPtr& annotation);
    // Call this after the annotations were changed in the engine, for example by an import. Reuses the C++ objects of
    // annotations that still exist.
    void reloadAnnotations();
    // Call this after the engine has repaired the document, because that replaces the direct objects of the page.
    void updateAfterRepair(DocumentChanges& changes);

    Viewports viewports();
    ViewportPtr viewport(int index); // throws if the index is invalid
    // Adds a viewport, and applies its scale to the measured shapes in it, except for those in a smaller viewport.
    ViewportPtr createViewport(const std::shared_ptr<IPdfViewport>& record, DocumentChanges& changes);
    // Adds a viewport after those that contain it. Measured shapes keep their scale.
    ViewportPtr insertViewport(const std::shared_ptr<IPdfViewport>& record);
    void attach(const ViewportPtr& viewport, DocumentChanges& changes);
    void detach(const ViewportPtr& viewport);

    // Defined in PdfRuduPageFlattening.cpp.
    Annotations clearAnnotations(DocumentChanges& changes); // returns the removed annotations
    void flattenAnnotations(bool includeForms, DocumentChanges& changes);
    void flattenAnnotations(Annotations annotations, DocumentChanges& changes); // regardless of their type

    // Call this when the page leaves the document. Releases its annotations, because the page and its annotations refer
    // to each other, and would otherwise never be destroyed.
    void release();
    // Call this before a deleted page is inserted again. Attaches the annotations that the undo history still refers
    // to, so that their C++ objects are reused.
    void restore();

private:
    struct Layout {
        PageRotation rotation;
        Rectangle2D bounds;
        Rectangle2D cropBounds;
        double resolution;
        Matrix2D defaultMatrix;

        bool operator==(const Layout&) const = default;
    };

    std::shared_ptr<const Layout> layout() const;
    void readLayout(const rudu::Page& page) const;
    Annotations releasedAnnotations() const; // those that still exist, because other objects refer to them
    // Reads the annotations from the file. Reuses the C++ objects in `known`.
    Annotations readAnnotations(const Annotations& known);
    // Publishes a new list of annotations, and updates their indexes. Must be called for every change of the list.
    void setAnnotations(Annotations annotations);
    rudu::Obj viewportArray(); // created if it is missing
    void setViewports(Viewports viewports);
    void apply(const PdfRuduViewport& viewport, DocumentChanges& changes);

    const std::weak_ptr<PdfRuduDocument> _document;
    std::atomic<quint32> _pageNumber = 0;
    mutable Published<const rudu::Page> _ruduPage; // null until the page is read
    mutable Published<const Layout> _layout;
    mutable std::atomic<bool> _hasAnnotations = false;
    std::atomic<bool> _isReleased = false;
    Published<const Annotations> _annotations; // null until the annotations are needed
    Published<const std::vector<std::weak_ptr<PdfRuduAnnotationBase>>> _releasedAnnotations; // null before `release`
    Published<const Viewports> _viewports;
};
