#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Point2D.h>

#include <memory>

class DocumentViewerPage;

// The scale for something that is measured on a page. Where the page has none it gets that of the paper, which stays
// there for what is measured later.
class MeasuringScale {
public:
    // Measuring begins at that point of the page.
    void begin(std::shared_ptr<DocumentViewerPage> page, const Point2D& start, bool isMetric);
    // Null until the page's regions are known.
    const std::shared_ptr<const IPdfMeasure>& measure();

private:
    std::shared_ptr<DocumentViewerPage> _page;
    Point2D _start;
    bool _isMetric = false;
    std::shared_ptr<const IPdfMeasure> _measure;
};
