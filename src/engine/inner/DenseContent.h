#pragma once

#include <engine/inner/Context.h>

#include <map>
#include <mutex>

namespace rudu::inner {

using DisplayListPtr = std::shared_ptr<fz_display_list>;

// Divides the content of a page with very many elements, such as a map, into a display list for each row of tiles. The
// tiles are drawn by several threads. With a single list, each thread would process all elements, and take MuPDF's
// locks for each of them, to find the few on its tile.
class DenseContent {
public:
    DenseContent(DisplayListPtr whole, double pageHeight) : _whole(std::move(whole)), _pageHeight(float(pageHeight)) { }

    // Returns a display list with all elements in this region of the page, and possibly more.
    DisplayListPtr listFor(const fz_rect& region);

private:
    DisplayListPtr recordRows(float top, float bottom) const;

    const DisplayListPtr _whole;
    const float _pageHeight;
    std::mutex _mutex;
    float _rowHeight = 0; // changes with the zoom level; `_rows` is cleared then
    std::map<int, DisplayListPtr> _rows; // by row number; each includes the next row, into which a tile may extend
};

} // namespace rudu::inner
