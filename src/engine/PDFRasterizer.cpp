#include <engine/PDFRasterizer.h>

#include <engine/inner/Document.h>
#include <engine/inner/LoadedPage.h>

#include <cmath>
#include <cstring>
#include <mutex>

namespace rudu {

using inner::call;

namespace {

constexpr int maxSide = 1 << 15;
constexpr float fieldTint[] = {0xDE / 255.F, 0xE4 / 255.F, 1};

using PathPtr = std::unique_ptr<fz_path, inner::Drop<fz_drop_path>>;

// Tints the areas of form fields. The blend mode Multiply keeps their text readable.
void tint(fz_device& device, const std::vector<fz_rect>& fields, fz_matrix transform)
{
    for (const fz_rect& field : fields) {
        const PathPtr path(call([](fz_context* context) { return fz_new_path(context); }));
        call([&](fz_context* context) {
            fz_rectto(context, path.get(), field.x0, field.y0, field.x1, field.y1);
            const fz_rect area = fz_transform_rect(field, transform);
            fz_begin_group(context, &device, area, nullptr, 0, 0, FZ_BLEND_MULTIPLY, 1);
            fz_fill_path(context, &device, path.get(), 0, transform, fz_device_rgb(context), fieldTint, 1,
                fz_default_color_params);
            fz_end_group(context, &device);
        });
    }
}

// Converts between BGRA, as used for the screen, and RGBA, as used in images. MuPDF renders in RGBA, so that it does
// not have to convert images for each tile that shows a part of them.
void swapRedAndBlue(uchar* buffer, int width, int height, int stride)
{
    for (int row = 0; row < height; ++row) {
        uchar* const pixels = buffer + qsizetype(row) * stride;
        for (int x = 0; x < width; ++x) {
            // Treats the pixel as a single number, so that the compiler can vectorize the loop.
            quint32 pixel = 0;
            std::memcpy(&pixel, pixels + 4 * x, 4);
            pixel = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
            std::memcpy(pixels + 4 * x, &pixel, 4);
        }
    }
}

} // namespace

PDFRasterizer::PDFRasterizer() : _cancel(std::make_shared<inner::Cancel>()) { }

void PDFRasterizer::setCancel(bool isCanceled)
{
    _cancel->set(isCanceled);
}

struct PDFRasterizer::Painter {
    const PDFRasterizer& settings;

    void paint(const inner::PageDisplayList& displayList, fz_pixmap& pixmap, fz_matrix transform, fz_irect area) const
    {
        const inner::DevicePtr device(call([&](fz_context* context) {
            fz_set_aa_level(context, 8);
            fz_set_graphics_min_line_width(context, settings._thinLineAdjustment ? 1 : 0);
            return fz_new_draw_device_with_bbox(context, fz_identity, &pixmap, &area);
        }));

        const auto run = [&](const inner::DisplayListPtr& list) {
            call([&](fz_context* context) {
                fz_run_display_list(
                    context, list.get(), device.get(), transform, fz_rect_from_irect(area), settings._cancel->cookie());
            });
        };
        const fz_rect region = fz_transform_rect(fz_rect_from_irect(area), fz_invert_matrix(transform));
        run(displayList.denseContent ? displayList.denseContent->listFor(region) : displayList.content);
        for (const auto& [list, isFields, fillable] : displayList.layers) {
            if (isFields ? settings._drawFields : settings._drawAnnotations)
                run(list);
            if (settings._highlightFields)
                tint(*device, fillable, transform);
        }
        if (!settings._cancel->isSet())
            call([&](fz_context* context) { fz_close_device(context, device.get()); });
    }
};

bool PDFRasterizer::rasterize(const Page& page, uchar* buffer, int width, int height, int stride,
    const Matrix2D& deviceMatrix, const Rectangle2D& clip)
{
    if (width < 1 || height < 1 || width > maxSide || height > maxSide || stride < width * 4)
        throw ArgumentOutOfRangeError("width", QStringLiteral("The picture has no size, or is too large."));

    inner::State& document = inner::Access::state(*page.obj().document());
    const inner::UseStore use(document.store);
    document.store.markAsRecent();
    const inner::PageDisplayListPtr displayList = _isForPrinting
        ? document.displayLists.forPrinting(page, *_cancel)
        : document.displayLists.forPage(page, _caching, *_cancel);
    if (!displayList)
        return false;
    _drawnRevision = displayList->revision;

    const fz_matrix transform = inner::toMuPdf(deviceMatrix);
    const fz_rect visible = fz_transform_rect(
        fz_make_rect(float(clip.minX()), float(clip.minY()), float(clip.maxX()), float(clip.maxY())), transform);
    // Pixels at the edge of the clip are painted completely. Otherwise there would be seams between tiles.
    const fz_irect area = fz_intersect_irect(fz_irect_from_rect(visible), fz_make_irect(0, 0, width, height));

    swapRedAndBlue(buffer, width, height, stride);
    const inner::PixmapPtr pixmap(call([&](fz_context* context) {
        return fz_new_pixmap_with_data(context, fz_device_rgb(context), width, height, nullptr, 1, stride, buffer);
    }));
    {
        // MuPDF takes a lock for each glyph. Threads that render text at the same time therefore need up to twice as
        // long as one after the other. This mutex makes them take turns. A thread waits for at most 3 ms, because
        // another one may be rendering a slow page.
        static std::timed_mutex renderMutex;
        const std::unique_lock lock(renderMutex, std::chrono::milliseconds(3));
        Painter{*this}.paint(*displayList, *pixmap, transform, area);
    }
    swapRedAndBlue(buffer, width, height, stride);
    return !_cancel->isSet();
}

} // namespace rudu
