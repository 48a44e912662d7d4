#include <engine/PDFDraw.h>

#include <engine/inner/Document.h>

#include <cmath>
#include <geometry/Polygon2D.h>

namespace rudu {

using inner::call;
using inner::PixmapPtr;

PDFDraw::PDFDraw()
{
    _rasterizer.setCaching(false);
}

void PDFDraw::setDrawAnnotations(bool isOn)
{
    _rasterizer.setDrawAnnotations(isOn);
    _rasterizer.setDrawFields(isOn);
}

QByteArray PDFDraw::toPng(const Page& page, int width, int height)
{
    const Matrix2D upright = page.defaultMatrix(true);
    const Rectangle2D box = page.cropBox();
    const Rectangle2D displayedBox = box.transform(upright).bounds();
    const double scale = std::min(width / displayedBox.width(), height / displayedBox.height());
    const int pixelWidth = std::max(1, int(std::lround(displayedBox.width() * scale)));
    const int pixelHeight = std::max(1, int(std::lround(displayedBox.height() * scale)));

    QByteArray pixels(qsizetype(pixelWidth) * pixelHeight * 4, '\xFF');
    auto* const samples = reinterpret_cast<uchar*>(pixels.data());
    const Matrix2D toPixels =
        upright * Matrix2D::createScale(pixelWidth / displayedBox.width(), pixelHeight / displayedBox.height());
    if (!_rasterizer.rasterize(page, samples, pixelWidth, pixelHeight, pixelWidth * 4, toPixels, box))
        return {};

    const PixmapPtr image(call([&](fz_context* context) {
        return fz_new_pixmap_with_data(
            context, fz_device_bgr(context), pixelWidth, pixelHeight, nullptr, 1, pixelWidth * 4, samples);
    }));
    // PNG does not support BGR.
    const PixmapPtr rgb(call([&](fz_context* context) {
        if (_isInverted)
            fz_invert_pixmap(context, image.get());
        return fz_convert_pixmap(
            context, image.get(), fz_device_rgb(context), nullptr, nullptr, fz_default_color_params, 1);
    }));
    const inner::BufferPtr png(call([&](fz_context* context) {
        return fz_new_buffer_from_pixmap_as_png(context, rgb.get(), fz_default_color_params);
    }));
    return {reinterpret_cast<const char*>(png->data), qsizetype(png->len)};
}

} // namespace rudu
