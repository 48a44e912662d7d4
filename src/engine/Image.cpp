#include <engine/Image.h>

#include <engine/inner/Document.h>
#include <engine/inner/Pictures.h>

namespace rudu {

using inner::call;
using inner::Pictures;
using inner::PixmapHold;

namespace {

constexpr qint64 maxPixels = qint64(1) << 28;

using ImageHold = std::unique_ptr<fz_image, inner::Drop<fz_drop_image>>;

void requireSensibleSize(const fz_image& image)
{
    if (image.w < 1 || image.h < 1 || qint64(image.w) * image.h > maxPixels)
        throw EngineError(EngineError::Code::LimitExceeded, QStringLiteral("maxPixels"),
            QStringLiteral("The picture has no size, or is too large."));
}

// PDF keeps transparency apart from the colours, as a second picture, and the colours as they are without it.
ImageHold withSeparateMask(fz_pixmap& pixels)
{
    const PixmapHold colors(call([&](fz_context* context) {
        return fz_new_pixmap(context, pixels.colorspace, pixels.w, pixels.h, nullptr, 0);
    }));
    const PixmapHold opacity(
        call([&](fz_context* context) { return fz_new_pixmap_from_alpha_channel(context, &pixels); }));
    const int count = colors->n;
    for (int y = 0; y < pixels.h; ++y) {
        const uchar* from = pixels.samples + y * pixels.stride;
        uchar* color = colors->samples + y * colors->stride;
        for (int x = 0; x < pixels.w; ++x, from += count + 1, color += count) {
            const int alpha = from[count];
            for (int i = 0; i < count; ++i)
                color[i] = alpha ? uchar(std::min(255, (from[i] * 255 + alpha / 2) / alpha)) : 0;
        }
    }
    const ImageHold mask(
        call([&](fz_context* context) { return fz_new_image_from_pixmap(context, opacity.get(), nullptr); }));
    return ImageHold(
        call([&](fz_context* context) { return fz_new_image_from_pixmap(context, colors.get(), mask.get()); }));
}

ImageHold readPicture(const QByteArray& file)
{
    const inner::BufferHold buffer = inner::makeBuffer(file);
    ImageHold image(call([&](fz_context* context) { return fz_new_image_from_buffer(context, buffer.get()); }));
    requireSensibleSize(*image);
    const fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), image.get());
    if (compressed && compressed->params.type == FZ_IMAGE_JPEG)
        return image; // has no transparency, and goes into the document as it is
    const PixmapHold pixels(call([&](fz_context* context) {
        return fz_get_pixmap_from_image(context, image.get(), nullptr, nullptr, nullptr, nullptr);
    }));
    return pixels->alpha && pixels->colorspace ? withSeparateMask(*pixels) : std::move(image);
}

// Print shops' JPEG pictures have four inks, and most of them the numbers upside down: a mark of the program that wrote
// them tells it. Readers of PDF files only look at the entry beside the picture.
bool isNegative(fz_image& image)
{
    const fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), &image);
    if (!compressed || compressed->params.type != FZ_IMAGE_JPEG || image.n != 4)
        return false;
    uchar* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(inner::context(), compressed->buffer, &bytes);
    constexpr uchar marker = 0xFF;
    constexpr uchar writersMark = 0xEE;
    constexpr uchar startOfPixels = 0xDA;
    for (std::size_t i = 2; i + 4 < size && bytes[i] == marker && bytes[i + 1] != startOfPixels;) {
        if (bytes[i + 1] == writersMark)
            return true;
        i += 2 + (std::size_t(bytes[i + 2]) << 8 | bytes[i + 3]);
    }
    return false;
}

} // namespace

int Image::width() const
{
    return _image ? Pictures::raw(*this)->w : 0;
}

int Image::height() const
{
    return _image ? Pictures::raw(*this)->h : 0;
}

QByteArray Image::toPng() const
{
    fz_image* const image = Pictures::raw(*this);
    if (!image)
        return {};
    requireSensibleSize(*image);
    // Painted rather than decoded, so that its mask becomes transparency.
    const PixmapHold pixels(call([&](fz_context* context) {
        return fz_new_pixmap(context, fz_device_rgb(context), image->w, image->h, nullptr, 1);
    }));
    const inner::DeviceHold device(call([&](fz_context* context) {
        fz_clear_pixmap(context, pixels.get());
        return fz_new_draw_device(context, fz_identity, pixels.get());
    }));
    const inner::BufferHold png(call([&](fz_context* context) {
        const fz_matrix size = fz_scale(float(image->w), float(image->h));
        constexpr float black[] = {0};
        if (image->imagemask) {
            fz_fill_image_mask(
                context, device.get(), image, size, fz_device_gray(context), black, 1, fz_default_color_params);
        } else {
            if (image->mask)
                fz_clip_image_mask(context, device.get(), image->mask, size, fz_infinite_rect);
            fz_fill_image(context, device.get(), image, size, 1, fz_default_color_params);
            if (image->mask)
                fz_pop_clip(context, device.get());
        }
        fz_close_device(context, device.get());
        return fz_new_buffer_from_pixmap_as_png(context, pixels.get(), fz_default_color_params);
    }));
    return {reinterpret_cast<const char*>(png->data), qsizetype(png->len)};
}

Image Pictures::make(fz_image* borrowed, const Obj& object)
{
    return Image(std::shared_ptr<fz_image>(fz_keep_image(context(), borrowed), Drop<fz_drop_image>()), object);
}

Image Pictures::embed(PDFDoc& document, const QByteArray& file)
{
    const ImageHold image = readPicture(file);
    Obj object = objectIn(document, make(image.get(), {}));
    if (isNegative(*image))
        object.put("Decode", std::vector<double>{1, 0, 1, 0, 1, 0, 1, 0});
    return make(image.get(), object);
}

Obj Pictures::objectIn(PDFDoc& document, const Image& image)
{
    if (image._object.document().get() == &document)
        return image._object;
    const inner::EditLock lock(document);
    const Obj added = Access::adopt(document, edit(document, [&](fz_context* context, pdf_document* pdf) {
        return pdf_add_image(context, pdf, raw(image));
    }));
    for (Obj part : {added, added.find("SMask")})
        if (part && !part.find("Filter")) // MuPDF leaves all but photos unpacked
            part.setStreamData(part.streamData());
    return added;
}

} // namespace rudu
