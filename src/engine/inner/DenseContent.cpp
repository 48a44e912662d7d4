#include <engine/inner/DenseContent.h>

#include <cmath>

namespace rudu::inner {

DisplayListPtr DenseContent::listFor(const fz_rect& region)
{
    // Rounded up to a power of two, so that all tiles of a zoom level use the same rows, wherever the tiles begin.
    const float rowHeight = std::exp2(std::ceil(std::log2(std::max(1.F, region.y1 - region.y0))));
    if (2 * rowHeight >= _pageHeight)
        return _whole;
    const std::lock_guard lock(_mutex);
    if (rowHeight != std::exchange(_rowHeight, rowHeight))
        _rows.clear();
    const int row = int(std::floor(region.y0 / rowHeight));
    DisplayListPtr& list = _rows[row];
    if (!list)
        list = recordRows(float(row) * rowHeight, float(row + 2) * rowHeight);
    return list;
}

DisplayListPtr DenseContent::recordRows(float top, float bottom) const
{
    const DisplayListPtr list(call([](fz_context* context) { return fz_new_display_list(context, fz_infinite_rect); }),
        Drop<fz_drop_display_list>());
    const std::unique_ptr<fz_device, Drop<fz_drop_device>> device(
        call([&](fz_context* context) { return fz_new_list_device(context, list.get()); }));
    call([&](fz_context* context) {
        const fz_rect row = fz_make_rect(fz_infinite_rect.x0, top, fz_infinite_rect.x1, bottom);
        fz_run_display_list(context, _whole.get(), device.get(), fz_identity, row, nullptr);
        fz_close_device(context, device.get());
    });
    return list;
}

} // namespace rudu::inner
