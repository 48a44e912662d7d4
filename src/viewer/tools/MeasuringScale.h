#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Point2D.h>

#include <memory>

class DocumentViewerPage;

// Provides the scale for a measurement on a page. If the page has none, adds the scale of the paper (1:1), also for
// later measurements.
class MeasuringScale {
public:
    // Starts a measurement at that point, which determines the scale if the page has several.
    void begin(std::shared_ptr<DocumentViewerPage> page, const Point2D& start, bool isMetric);
    // Returns null until the measuring regions of the page have been read.
    const std::shared_ptr<const IPdfMeasure>& findOrAddScale();

private:
    std::shared_ptr<DocumentViewerPage> _page;
    Point2D _start;
    bool _isMetric = false;
    std::shared_ptr<const IPdfMeasure> _measure;
};
