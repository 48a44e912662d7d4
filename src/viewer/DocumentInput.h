#pragma once

#include <geometry/Circle2D.h>
#include <toolkit/DragGesture.h>
#include <toolkit/PathCapture.h>

#include <QPointer>

class ContextDoc;
class DocumentViewer;
class DocumentViewerPage;

// One pointer event over the document, as tools and selectors see it. A copy stays good for as long as a gesture lasts,
// and keeps the page on which the gesture began.
class DocumentInput {
public:
    // A press or a move, in the window's coordinates.
    DocumentInput(DocumentViewer& viewer, const PointerSample& sample);
    // A tap holds no pointer. All that it can ask for is to select more.
    static DocumentInput fromTap(DocumentViewer& viewer, const PointerSample& tap);

    quint32 pointerId() const { return _sample.pointerId; }
    PointerType type() const { return _sample.type; }
    // From the viewer's top left corner.
    const Point2D& point() const { return _point; }
    ProportionF pressure() const { return _sample.pressure; }

    // The eraser end of a pen, or the right mouse button.
    bool isEraser() const;
    // The barrel button, or Shift: straight lines, squares.
    bool isConstrained() const;
    // The barrel button, or the left mouse button with Control: select instead of drawing. With a tap, Control alone
    // asks to add to the selection.
    bool isSelecting() const;
    // The Control key is held: what is selected now comes to what was selected before.
    bool isAdding() const { return _sample.modifiers & Qt::ControlModifier; }
    // Whether fingers draw, by the user's setting.
    bool isTouchEnabled() const;
    // Whether a handler may act on this input. `acceptTouch` lets fingers pass in spite of the setting.
    bool canHandle(bool pageRequired, bool acceptTouch) const;

    // For as long as the pointer hovers here.
    void showCursor(Qt::CursorShape shape) const;

    DocumentViewer& viewer() const { return *_viewer; }
    // The open document, for edits.
    std::shared_ptr<ContextDoc> docEditor() const;
    // The visible page under the point, if any.
    const std::shared_ptr<DocumentViewerPage>& page() const;
    // These need a page. The region stands for the reach of a finger or a tip.
    Point2D pagePoint() const;
    Circle2D pageRegion() const;

    // Take the pointer for a gesture, in the coordinates of the page or of the viewer. Null for a pointer that has
    // gone, for taps and copies, and on a page that cannot be drawn on yet.
    std::unique_ptr<DragGesture> captureDrag(bool inPage) const;
    std::unique_ptr<PathCapture> capturePath(bool inPage) const;

    // The same input for another page than the one under the point.
    DocumentInput withPage(std::shared_ptr<DocumentViewerPage> page) const;
    // Copies that hold no pointer. `snapInput` takes a later input of the gesture that began with this one and turns
    // it about this point to the nearest multiple of the interval, if it asks for that and may.
    DocumentInput withPoint(const Point2D& point) const;
    DocumentInput snapInput(const DocumentInput& input, Angle interval, bool ifConstrained) const;

private:
    QQuickItem* captureTarget(bool inPage) const;

    QPointer<DocumentViewer> _viewer;
    PointerSample _sample; // in the window's coordinates
    Point2D _point;
    bool _hasPointer = true;
    bool _isTap = false;
    mutable std::optional<std::shared_ptr<DocumentViewerPage>> _page; // looked up once
};
