#pragma once

#include <viewer/DocumentViewer.h>
#include <viewer/selection/TextSelectionLayer.h>

// Shows selected text on a page, with a grip at each end to extend or shorten the selection. When a grip is released,
// the viewer selects the new range.
class TextSelectionGrips : public QObject {
public:
    using Selection = std::shared_ptr<const TextSelectionArgs>;
    static constexpr double gripExtent = 25; // how far grips extend beyond the text, in device-independent pixels

    TextSelectionGrips(DocumentViewer& viewer, std::shared_ptr<DocumentViewerPage> page, Selection selection);
    ~TextSelectionGrips() override;

    const Selection& selection() const { return _selection; }
    const std::shared_ptr<DocumentViewerPage>& page() const { return _page; }
    void place(); // call it when the view has changed

private:
    struct Grip;

    std::unique_ptr<Grip> makeGrip(bool isFirst);
    void drag(const Grip& grip, const Point2D& offset);
    void reselect();

    DocumentViewer& _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    Selection _selection;
    std::shared_ptr<TextSelectionLayer> _layer;
    std::vector<std::unique_ptr<Grip>> _grips; // at the first and at the last character
    Line2D _line; // start and end of the selection while a grip is being dragged
};
