#pragma once

#include <engine/inner/Context.h>

#include <map>
#include <mutex>

namespace rudu::inner {

using ListHold = std::shared_ptr<fz_display_list>;

// What a page with very many elements paints, such as a map. It is drawn in cells, by several threads, and each of them
// would walk through all elements, and take the engine's locks at each, to find the few that it needs. So the cells of
// a row share a list of what lies there.
class DenseContent {
public:
    DenseContent(ListHold whole, double pageHeight) : _whole(std::move(whole)), _pageHeight(float(pageHeight)) { }

    // All that lies in this region of the page, and more.
    ListHold around(const fz_rect& region);

private:
    ListHold listOf(float top, float bottom) const;

    const ListHold _whole;
    const float _pageHeight;
    std::mutex _mutex;
    float _rowHeight = 0; // of those that are kept
    std::map<int, ListHold> _rows; // each reaches into the next one
};

} // namespace rudu::inner
