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

// One page of an open document. Its properties are read without waiting for the engine, on any thread. Events arrive on
// the thread of the edit, after the engine is free again.
//
// A long document is on screen before all of its pages are read. Until then a page far behind looks like the first one
// to the UI thread; if it turns out different, `layoutChanged` tells.
class IPdfPage {
public:
    virtual ~IPdfPage() = default;

    virtual std::shared_ptr<IPdfDocument> document() const = 0; // null once the document is gone
    virtual quint32 pageNumber() const = 0; // 1 is the first
    virtual PageRotation rotation() const = 0;
    virtual PaperSize paperSize() const = 0;
    virtual Rectangle2D bounds() const = 0;
    virtual Rectangle2D cropBounds() const = 0;
    virtual double resolution() const = 0; // points to one unit of the page
    virtual Matrix2D defaultMatrix() const = 0;
    virtual bool hasAnnotations() const = 0;
    // Grows with every change of the document: a picture of a later revision shows the change.
    virtual quint64 revision() const = 0;

    Event<const std::shared_ptr<IPdfPage>&> layoutChanged; // size or rotation
    Event<const std::shared_ptr<IPdfPage>&, const ElementChangeArgs&> annotationsChanged;
    Event<const std::shared_ptr<IPdfPage>&, const ElementChangeArgs&> viewportsChanged;

    // A PNG picture.
    virtual Task<QByteArray> renderThumbnail(
        quint32 width, quint32 height, bool includeAnnotations, bool invertColor, std::stop_token token = {}) = 0;

    // These may wait for the engine the first time. The lists are finished: nothing stays locked behind them.
    virtual std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery& query) = 0;
    virtual std::vector<std::shared_ptr<IPdfViewport>> searchViewports() = 0;
    // Those that can be seen, in the order in which keys lead through them.
    virtual std::vector<std::shared_ptr<IPdfWidget>> formFields() = 0;

    // The root of a new text tree. Reads the whole page: not for the UI thread.
    virtual std::shared_ptr<const IPdfTextElement> extractText() = 0;
};
