#pragma once

#include <document/IPdfRasterizer.h>
#include <framework/AsyncLock.h>

// Draws pieces of pages on the pool, a limited number at a time; who finds no place waits in line.
//
// Row 0 of a picture is the lower edge of its piece, and the page's own turn is not applied: the page's matrix turns
// the picture upright. A pixel is blue, green, red and alpha, a byte each, the colours multiplied by alpha.
class PdfRuduRasterizer : public IPdfRasterizer {
public:
    explicit PdfRuduRasterizer(quint32 threadCount) : _places(threadCount) { }

    // Without data when the piece is smaller than a pixel.
    Task<ImageContent> rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
        bool includeAnnotations, bool highlightForms, std::stop_token token) override;

private:
    AsyncSemaphore _places;
};
