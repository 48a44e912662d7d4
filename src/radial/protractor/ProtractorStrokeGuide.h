#pragma once

#include <framework/Event.h>
#include <geometry/Line2D.h>
#include <viewer/IStrokeGuide.h>

#include <functional>
#include <optional>
#include <vector>

class QQuickItem;

// Snaps strokes to the protractor's rulers: a stroke that begins near a ruler follows it until the stroke ends. The
// positions of the rulers are read once per stroke. The viewer also owns the guide, which may therefore outlive the
// protractor.
class ProtractorStrokeGuide : public IStrokeGuide {
public:
    // Returns the edges of the rulers in the coordinates of `item`, or nothing after the protractor was destroyed.
    std::function<std::vector<Line2D>(const QQuickItem& item)> findRulers;
    Event<bool> isDrawing; // true when a stroke begins, false when it ends

    void setPage(DocumentViewer& viewer, int pageNumber) override;
    void start(const PointerInput& input) override;
    void end() override;
    PointerInput transform(const PointerInput& input) override;

private:
    std::vector<Line2D> _rulers; // in page coordinates
    std::optional<Line2D> _followed;
};
