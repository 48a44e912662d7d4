#pragma once

#include <framework/Event.h>
#include <geometry/Line2D.h>
#include <viewer/IStrokeGuide.h>

#include <functional>
#include <optional>
#include <vector>

class QQuickItem;

// Bends strokes that begin near one of the protractor's rulers: they run along it to their end, wherever the hand goes.
// A stroke keeps the lines that it began with, and may outlive the protractor.
class RadialDialStroke : public IStrokeGuide {
public:
    // The edges of the rulers, in that item's coordinates. None once the protractor has gone.
    std::function<std::vector<Line2D>(const QQuickItem& item)> findRulers;
    Event<bool> isDrawing; // a stroke has begun, or ended

    void setPage(DocumentViewer& viewer, int pageNumber) override;
    void start(const PointerInput& input) override;
    void end() override;
    PointerInput transform(const PointerInput& input) override;

private:
    std::vector<Line2D> _rulers; // in the page's coordinates
    std::optional<Line2D> _followed;
};
