#pragma once

#include <geometry/Circle2D.h>
#include <toolkit/DragGesture.h>
#include <toolkit/PathCapture.h>

#include <QPointer>

class ContextDoc;
class DocumentViewer;
class DocumentViewerPage;

// A pointer event over the document, as passed to tools and selectors. Copies can be kept as long as the viewer exists.
class DocumentInput {
public:
    // `sample` is a press or a move, in window coordinates.
    DocumentInput(DocumentViewer& viewer, const PointerSample& sample);
    // Creates the input of a tap. It cannot capture the pointer, and ignores all keys and buttons except Control.
    static DocumentInput fromTap(DocumentViewer& viewer, const PointerSample& tap);

    quint32 pointerId() const { return _sample.pointerId; }
    PointerType type() const { return _sample.type; }
    // Position relative to the viewer's top left corner.
    const Point2D& point() const { return _point; }
    ProportionF pressure() const { return _sample.pressure; }

    // Whether the pen's eraser or the right mouse button is used.
    bool isEraser() const;
    // Whether the pen's barrel button is held, or Shift with the mouse. Shape tools then draw squares, circles, and
    // lines at fixed angles.
    bool isConstrained() const;
    // Whether freehand tools select instead of drawing: with the pen's barrel button, or with Control and the left
    // mouse button. For a tap, whether Control is held.
    bool isSelecting() const;
    // Whether Control is held, which adds to the selection instead of replacing it.
    bool isAdding() const { return _sample.modifiers & Qt::ControlModifier; }
    // Whether the user has enabled drawing with fingers.
    bool isTouchEnabled() const;
    // Whether a handler may process this input. `acceptTouch` allows fingers even if drawing with fingers is disabled.
    bool canHandle(bool pageRequired, bool acceptTouch) const;

    // Sets the mouse cursor until the next move.
    void showCursor(Qt::CursorShape shape) const;

    DocumentViewer& viewer() const { return *_viewer; }
    // The open document, for edits.
    std::shared_ptr<ContextDoc> docEditor() const;
    // The visible page under the point, if any.
    const std::shared_ptr<DocumentViewerPage>& page() const;
    // Returns the point in page coordinates. Requires a page.
    Point2D pagePoint() const;
    // Returns a circle around the point for hit testing. It is larger for fingers than for pens. Requires a page.
    Circle2D pageRegion() const;

    // Capture the pointer for a gesture, whose points are in page coordinates if `inPage` is set, and in viewer
    // coordinates otherwise. Return null if the pointer was released, if the input has no pointer (`fromTap`,
    // `withPoint`), or if `inPage` is set and the page is not ready for drawing.
    std::unique_ptr<DragGesture> captureDrag(bool inPage) const;
    std::unique_ptr<PathCapture> capturePath(bool inPage) const;

    // Returns a copy that refers to `page`, even if the point is on another page.
    DocumentInput withPage(std::shared_ptr<DocumentViewerPage> page) const;
    // Returns a copy that has another point, and cannot capture the pointer.
    DocumentInput withPoint(const Point2D& point) const;
    // Returns a copy with the point of `input`, a later event of the same gesture. If `ifConstrained` is set and
    // `input.isConstrained()`, the line from this point to the new one is rotated to the nearest multiple of
    // `interval`.
    DocumentInput snapInput(const DocumentInput& input, Angle interval, bool ifConstrained) const;

private:
    QQuickItem* captureTarget(bool inPage) const;

    QPointer<DocumentViewer> _viewer;
    PointerSample _sample; // in window coordinates
    Point2D _point;
    bool _hasPointer = true;
    bool _isTap = false;
    mutable std::optional<std::shared_ptr<DocumentViewerPage>> _page; // cache for `page()`
};
