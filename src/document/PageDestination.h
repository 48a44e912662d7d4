#pragma once

#include <document/DocumentEnums.h>
#include <geometry/Point2D.h>

// Where a view of the document is to go: a page, and what of it to show.
struct PageDestination {
    int pageNumber = 0; // 0 leads nowhere
    PageFitMode fitMode = PageFitMode::FitWidth;
    std::optional<double> zoom = std::nullopt;
    std::optional<Point2D> zoomPoint = std::nullopt; // on the page; comes to the upper left corner of the view

    bool operator==(const PageDestination&) const = default;
};
