#pragma once

#include <engine/PDFRasterizer.h>

namespace rudu {

// Renders whole pages as upright images on white, for thumbnails and exports.
class PDFDraw {
public:
    PDFDraw();

    void setDrawAnnotations(bool isOn); // including form fields
    void setInverted(bool isOn) { _isInverted = isOn; } // light on dark
    void setCancel(bool isCanceled) { _rasterizer.setCancel(isCanceled); }

    // Returns a PNG image with the page's aspect ratio, as large as fits into the given size. Empty if canceled.
    QByteArray toPng(const Page& page, int width, int height);

private:
    PDFRasterizer _rasterizer;
    bool _isInverted = false;
};

} // namespace rudu
