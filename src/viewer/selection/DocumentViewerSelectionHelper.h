#pragma once

#include <document/ElementChangeArgs.h>
#include <framework/Task.h>
#include <viewer/DocumentViewer.h>
#include <viewer/selection/SelectionVisual.h>
#include <viewer/selection/TextSelectionGrips.h>

class IPdfTextReview;
class ViewerHighlight;

// Shows the selection of a viewer, and turns each gesture on it into one edit of the document. All selected items are
// on the same page: selecting something on another page deselects the others.
class DocumentViewerSelectionHelper : public QObject {
public:
    // The viewer owns this object, and creates a new one for another document or other collections.
    DocumentViewerSelectionHelper(
        DocumentViewer& viewer, DocumentViewer::SelectedAnnotations& annotations, DocumentViewer::SelectedText& text);
    ~DocumentViewerSelectionHelper() override;

    bool hasSelection() const { return !_annotations.isEmpty(); }
    // The page of the current or last selection. Null if there was none, or if the page is no longer shown.
    std::shared_ptr<DocumentViewerPage> page() const;
    const Rectangle2D& bounds() const { return _bounds; }
    // The area of the selection and its handles in the viewer. Empty while the selection is not visible, or while a
    // gesture is changing it.
    Rectangle2D area() const;

    // Cancels the current drag of the frame, without changing the selection. Returns false if there is none.
    bool cancelDrag();
    // Selects text, and deselects everything else.
    void selectText(std::shared_ptr<const TextSelectionArgs> selection);
    // Lets a pen write on the selection. Before this call, the pen moves items that were just selected or inserted.
    void letPenWrite() { _isMovableByPen = false; }
    // Call it when the view or the pages have changed.
    void onViewChanged();

private:
    struct Frame;

    void onAnnotationsSelected(const CollectionChange<std::shared_ptr<IPdfElement>>& change);
    void keepOnly(const std::function<bool(const std::shared_ptr<IPdfElement>&)>& isKept);
    void setPage(const std::shared_ptr<IPdfPage>& page);
    void onAnnotationsModified(const ElementChangeArgs& change);

    void updateVisual();
    void showSelection();
    void detachVisual();
    bool makeFrame(); // false if the viewer was not created from QML
    void showFrame();
    void showOutline(const IPdfTextReview& mark);
    Frame frameOf(const IPdfElement& element) const;

    void onDragging(const Point2D& pointer, const Point2D& offset);
    void onTransformed(const Matrix2D& change);
    void onVerticesChanged(const std::vector<Point2D>& vertices);
    Task<> submit(Task<> edit);
    Task<> transformGroup(std::vector<std::shared_ptr<IPdfElement>> elements, Matrix2D matrix);

    DocumentViewer& _viewer;
    DocumentViewer::SelectedAnnotations& _annotations;
    DocumentViewer::SelectedText& _text;
    std::vector<Subscription> _events;

    bool _isMovableByPen = true;
    std::shared_ptr<IPdfPage> _page;
    Subscription _pageEvents;
    Rectangle2D _bounds;

    std::unique_ptr<SelectionVisual> _frame;
    std::vector<Subscription> _frameEvents;
    Matrix2D _placement; // from the frame to the canvas
    // From the frame to the coordinates in which a line or polygon stores its points. The rotation of the appearance is
    // not applied to these points.
    Matrix2D _toShape;
    std::shared_ptr<DocumentViewerPage> _framePage; // page that shows the frame; null if none is shown

    // Frame around several selected elements. When the user rotates them, the frame is rotated as well, so that the
    // next rotation has the same center. If the elements have changed in another way, a new frame is created.
    struct GroupFrame {
        std::vector<Rectangle2D> elements; // bounds of each element
        Rectangle2D bounds;
        Matrix2D transform; // rotation of the bounds, on the page
    };
    GroupFrame _group;

    // Geometry of the page when the selection was last displayed. If it has changed, the selection has to be displayed
    // again.
    struct PageGeometry {
        const QQuickItem* container = nullptr;
        double scale = 0;
        Matrix2D layoutMatrix;

        bool operator==(const PageGeometry&) const = default;
    };
    PageGeometry _placedGeometry;
    static PageGeometry geometryOf(const DocumentViewerPage* page);
    std::unique_ptr<QQuickItem> _outline;

    // State of a drag that moves the selection, possibly to another page.
    std::shared_ptr<DocumentViewerPage> _dropPage;
    Point2D _dropPoint; // new center of the selection, in canvas coordinates
    std::unique_ptr<ViewerHighlight> _dropMark;

    std::unique_ptr<TextSelectionGrips> _textGrips; // null unless the selected text is on a page near the view
};
