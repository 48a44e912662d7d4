#pragma once

#include <document/IPdfTextElement.h>
#include <document/IPdfViewport.h>
#include <framework/Event.h>
#include <framework/Task.h>
#include <geometry/PaperSize.h>

#include <stop_token>

class AnnotationSearchQuery;
class ElementChangeArgs;
class IPdfAnnotation;
class IPdfDocument;
class IPdfWidget;

// A page of an open document. Any thread can read its properties. Events are raised on the thread of the edit, after
// the lock on the document was released.
//
// A long document is displayed before all of its pages have been read. For a page that has not been read yet, the UI
// thread gets the properties of the first page, and `layoutChanged` is raised later if the page differs. Other threads
// wait until the page has been read.
class IPdfPage {
public:
    virtual ~IPdfPage() = default;

    virtual std::shared_ptr<IPdfDocument> document() const = 0; // null after the document was destroyed
    virtual quint32 pageNumber() const = 0; // starts at 1
    virtual PageRotation rotation() const = 0;
    virtual PaperSize paperSize() const = 0;
    virtual Rectangle2D bounds() const = 0;
    virtual Rectangle2D cropBounds() const = 0;
    virtual double resolution() const = 0; // size of a unit of page space, in points
    virtual Matrix2D defaultMatrix() const = 0;
    virtual bool hasAnnotations() const = 0;
    // Increases with every change of the document, so that outdated images of the page can be detected.
    virtual quint64 revision() const = 0;

    Event<const std::shared_ptr<IPdfPage>&> layoutChanged; // size, rotation or page number
    Event<const std::shared_ptr<IPdfPage>&, const ElementChangeArgs&> annotationsChanged;
    Event<const std::shared_ptr<IPdfPage>&, const ElementChangeArgs&> viewportsChanged;

    // Returns a PNG image.
    virtual Task<QByteArray> renderThumbnail(
        quint32 width, quint32 height, bool includeAnnotations, bool invertColor, std::stop_token token = {}) = 0;

    // These may block on the first call. They return copies of the lists, so nothing stays locked.
    virtual std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery& query) = 0;
    virtual std::vector<std::shared_ptr<IPdfViewport>> searchViewports() = 0;
    // Returns the visible form fields in tab order.
    virtual std::vector<std::shared_ptr<IPdfWidget>> formFields() = 0;

    // Builds a new text tree and returns its root. Reads the whole page, so do not call it on the UI thread.
    virtual std::shared_ptr<const IPdfTextElement> extractText() = 0;
};
