#pragma once

#include <document/IPdfRasterizer.h>
#include <framework/AsyncLock.h>

// Draws parts of pages on the thread pool, a limited number at the same time.
//
// Row 0 of an image is the lower edge of the area, and the page's rotation is not applied: use
// `IPdfPage::defaultMatrix` to display the image upright. Pixels are premultiplied BGRA with 8 bits per channel.
class PdfRuduRasterizer : public IPdfRasterizer {
public:
    explicit PdfRuduRasterizer(quint32 threadCount) : _slots(threadCount) { }

    // The width and the height of the image are rounded up to whole pixels. The result has no data if the area is
    // empty.
    Task<ImageContent> rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
        bool includeAnnotations, bool highlightForms, std::stop_token token) override;

private:
    AsyncSemaphore _slots;
};
