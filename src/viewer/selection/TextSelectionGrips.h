#pragma once

#include <viewer/DocumentViewer.h>
#include <viewer/selection/TextSelectionLayer.h>

// Selected text on a page: its colour, and a grip at each end to drag that along the text. When the hand lets go of a
// grip, the viewer selects what it holds then.
class TextSelectionGrips : public QObject {
public:
    using Selection = std::shared_ptr<const TextSelectionArgs>;
    static constexpr double reach = 25; // of the grips beyond the text, in view pixels

    TextSelectionGrips(DocumentViewer& viewer, std::shared_ptr<DocumentViewerPage> page, Selection selection);
    ~TextSelectionGrips() override;

    const Selection& selection() const { return _selection; }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _page; }
    void place(); // anew, as the view has changed

private:
    struct Grip;

    std::unique_ptr<Grip> makeGrip(bool isFirst);
    void drag(const Grip& grip, const Point2D& way);
    void reselect();

    DocumentViewer& _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    Selection _selection;
    std::shared_ptr<TextSelectionLayer> _layer;
    std::vector<std::unique_ptr<Grip>> _grips; // at the first letter, and at the last
    Line2D _line; // along which the text is selected, while a grip is being dragged
};
