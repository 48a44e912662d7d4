#pragma once

#include <document/ElementChangeArgs.h>
#include <framework/Task.h>
#include <viewer/DocumentViewer.h>
#include <viewer/selection/SelectionVisual.h>
#include <viewer/selection/TextSelectionGrips.h>

class IPdfTextReview;
class ViewerHighlight;

// Shows what is selected in a viewer, and makes one edit of the document of each gesture on it. All that is selected
// lies on one page: whoever selects something on another page leaves the first.
class DocumentViewerSelectionHelper : public QObject {
public:
    // The viewer owns it, and makes another one for other collections.
    DocumentViewerSelectionHelper(
        DocumentViewer& viewer, DocumentViewer::SelectedAnnotations& annotations, DocumentViewer::SelectedText& text);
    ~DocumentViewerSelectionHelper() override;

    bool hasSelection() const { return !_annotations.isEmpty(); }
    // Of what is selected; null without a selection.
    std::shared_ptr<DocumentViewerPage> page() const;
    const Rectangle2D& bounds() const { return _bounds; }
    // Where the viewer shows it, with its handles. Empty while it does not, or while a gesture changes it.
    Rectangle2D area() const;

    // Ends a gesture on the frame, which leaves all as it was. False when there is none.
    bool breakOff();
    // In place of all that was selected.
    void selectText(std::shared_ptr<const TextSelectionArgs> selection);
    // What was just selected, or put on the page, follows a pen, until the pen has something else to do.
    void putDown() { _isInHand = false; }
    // The view has changed, and maybe the pages.
    void followView();

private:
    struct Frame;

    void onAnnotationsSelected(const CollectionChange<std::shared_ptr<IPdfElement>>& change);
    void keepOnly(const std::function<bool(const std::shared_ptr<IPdfElement>&)>& isKept);
    void setPage(const std::shared_ptr<IPdfPage>& page);
    void onAnnotationsModified(const ElementChangeArgs& change);

    void updateVisual();
    void showSelection();
    void detachVisual();
    bool makeFrame(); // false for a viewer that no markup knows
    void showFrame();
    void showOutline(const IPdfTextReview& mark);
    Frame frameOf(const IPdfElement& element) const;

    void onDragging(const Point2D& pointer, const Point2D& way);
    void onTransformed(const Matrix2D& change);
    void onVerticesChanged(const std::vector<Point2D>& vertices);
    Task<> submit(Task<> edit);
    Task<> transformGroup(std::vector<std::shared_ptr<IPdfElement>> elements, Matrix2D matrix);

    DocumentViewer& _viewer;
    DocumentViewer::SelectedAnnotations& _annotations;
    DocumentViewer::SelectedText& _text;
    std::vector<Subscription> _events;

    bool _isInHand = true;
    std::shared_ptr<IPdfPage> _page;
    Subscription _pageEvents;
    Rectangle2D _bounds;

    std::unique_ptr<SelectionVisual> _frame;
    std::vector<Subscription> _frameEvents;
    Matrix2D _placement; // from the frame to the canvas
    Matrix2D _toShape; // from the frame to the points of a line or polygon, which know nothing of how it is turned
    std::shared_ptr<DocumentViewerPage> _framePage; // on which the frame lies

    // Frame around several elements. It is rotated with them, so that the next rotation has the same center, until
    // their bounds change in another way.
    struct GroupFrame {
        Rectangle2D elements;
        Rectangle2D bounds;
        Matrix2D transform; // of the bounds, on the page
    };
    GroupFrame _group;

    // What the page looked like when the selection was shown on it.
    struct Ground {
        const QQuickItem* container = nullptr;
        double scale = 0;
        Matrix2D place;

        bool operator==(const Ground&) const = default;
    };
    Ground _ground;
    static Ground groundOf(const DocumentViewerPage* page);
    std::unique_ptr<QQuickItem> _outline;

    // A move to another page.
    std::shared_ptr<DocumentViewerPage> _dropPage;
    Point2D _dropPoint; // on the canvas, where the middle of the selection would lie
    std::unique_ptr<ViewerHighlight> _dropMark;

    std::unique_ptr<TextSelectionGrips> _textGrips; // while text is selected and in sight
};
