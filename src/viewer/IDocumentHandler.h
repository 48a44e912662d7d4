#pragma once

#include <memory>
#include <vector>

class DocumentInput;
class DocumentViewer;
class DocumentViewerPage;

// Acts on the input over a document. The viewer offers each event to its tool, then to its selector, then uses it to
// scroll; true takes the event. Presses come only while the document is open. Whoever needs the rest of a gesture takes
// the pointer from the input (`captureDrag`, `capturePath`).
class IDocumentHandler {
public:
    virtual ~IDocumentHandler() = default;

    virtual bool processPointerPressed(const DocumentInput&) { return false; }
    virtual bool processPointerMoved(const DocumentInput&) { return false; }
    virtual bool processTap(const DocumentInput&) { return false; }
    virtual bool processDoubleTap(const DocumentInput&) { return false; }

    // The rest is for the tool only. Layout scale and visible pages are told before the first event and after every
    // change.
    virtual void setScale(double) { }
    virtual void processVisiblePages(DocumentViewer&, const std::vector<std::shared_ptr<DocumentViewerPage>>&) { }
    // Pens and erasers write wherever they come down, also on what is selected.
    virtual bool isWriting() const { return false; }
    // A gesture is under way, which `cancel` would end.
    virtual bool isBusy() const { return false; }
    // A stroke is being drawn. The tool finishes it, even if another one is taken meanwhile.
    virtual bool isInStroke() const { return false; }
    // Keeps what was drawn up to now, and hears no more of the pointer until it comes down again.
    virtual void finishStroke() { }
    // It is no longer the tool: any other gesture under way ends here.
    virtual void cancel() { }
};
