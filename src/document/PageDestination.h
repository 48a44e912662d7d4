#pragma once

#include <document/DocumentEnums.h>
#include <geometry/Point2D.h>

// A page, and the part of it that a view shows.
struct PageDestination {
    int pageNumber = 0; // 0 if there is no destination
    PageFitMode fitMode = PageFitMode::FitWidth;
    std::optional<double> zoom = std::nullopt;
    std::optional<Point2D> zoomPoint = std::nullopt; // point of the page that is in the upper left corner of the view

    bool operator==(const PageDestination&) const = default;
};
