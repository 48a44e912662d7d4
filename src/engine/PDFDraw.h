#pragma once

#include <engine/PDFRasterizer.h>

namespace rudu {

// Pictures of whole pages, upright, on white: thumbnails and exports.
class PDFDraw {
public:
    PDFDraw();

    void setDrawAnnotations(bool isOn); // form fields too
    void setInverted(bool isOn) { _isInverted = isOn; } // light on dark
    void setCancel(bool isCanceled) { _rasterizer.setCancel(isCanceled); }

    // The largest picture in the page's proportions that fits into the size, as PNG; empty when it was cancelled.
    QByteArray toPng(const Page& page, int width, int height);

private:
    PDFRasterizer _rasterizer;
    bool _isInverted = false;
};

} // namespace rudu
