#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Point2D.h>

#include <memory>

class DocumentViewerPage;

// Provides the scale for a measurement on a page. If the page has none, adds the scale of the paper (1:1) to the page,
// so that later measurements use the same one.
class MeasuringScale {
public:
    // Starts a measurement. If the page has several scales, the one at `start` is used.
    void begin(std::shared_ptr<DocumentViewerPage> page, const Point2D& start, bool isMetric);
    // Returns null until the measuring regions of the page have been read.
    const std::shared_ptr<const IPdfMeasure>& findOrAddScale();

private:
    std::shared_ptr<DocumentViewerPage> _page;
    Point2D _start;
    bool _isMetric = false;
    std::shared_ptr<const IPdfMeasure> _measure;
};
