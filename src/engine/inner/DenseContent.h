#pragma once

#include <engine/inner/Context.h>

#include <map>
#include <mutex>

namespace rudu::inner {

using DisplayListPtr = std::shared_ptr<fz_display_list>;

// Content of a page with very many elements, such as a map. The page is drawn in tiles by several threads. Each thread
// would process all elements, and take MuPDF's locks for each of them, to find the few on its tile. So all tiles of a
// row share a display list that contains only the elements there.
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
    std::map<int, DisplayListPtr> _rows; // by row number; includes the next row, into which a tile may extend
};

} // namespace rudu::inner
