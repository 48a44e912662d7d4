#pragma once

#include <memory>
#include <vector>

class DocumentInput;
class DocumentViewer;
class DocumentViewerPage;

// Handles pointer events over a document. The viewer offers each event to its tool, then to its selector, and finally
// uses it to scroll. A handler returns true to consume the event. Presses are only offered while the document is open.
// To receive the rest of a gesture, a handler captures the pointer with `captureDrag` or `capturePath`.
class IDocumentHandler {
public:
    virtual ~IDocumentHandler() = default;

    virtual bool processPointerPressed(const DocumentInput&) { return false; }
    virtual bool processPointerMoved(const DocumentInput&) { return false; }
    virtual bool processTap(const DocumentInput&) { return false; }
    virtual bool processDoubleTap(const DocumentInput&) { return false; }

    // The remaining functions are only called for tools. A tool receives the layout scale and the visible pages before
    // the first event, and after every change.
    virtual void setScale(double) { }
    virtual void processVisiblePages(DocumentViewer&, const std::vector<std::shared_ptr<DocumentViewerPage>>&) { }
    // Whether the tool writes or erases wherever the pointer is pressed, even on a selection.
    virtual bool isWriting() const { return false; }
    // Whether a gesture is in progress that `cancel` would end.
    virtual bool isBusy() const { return false; }
    // Whether a stroke is being drawn. The tool finishes it, even if the user selects another tool meanwhile.
    virtual bool isInStroke() const { return false; }
    // Ends the current stroke and keeps it. Ignores the pointer until the next press.
    virtual void finishStroke() { }
    // Cancels the current gesture, for example because the user has selected another tool. The viewer does not call it
    // during a stroke.
    virtual void cancel() { }
};
