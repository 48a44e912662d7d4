#include <engine/Image.h>

#include <engine/inner/Document.h>
#include <engine/inner/ImageAccess.h>
#include <geometry/PaperSize.h>

#include <QScopeGuard>
#include <QtEndian>

#include <algorithm>
#include <cstdio> // jpeglib.h needs it
#include <cstdlib>
#include <jpeglib.h>

extern "C" void fz_load_tiff_info_subimage(fz_context* context, const unsigned char* file, size_t size, int* width,
    int* height, int* resolutionX, int* resolutionY, fz_colorspace** colors, int index);

namespace rudu {

using inner::call;
using inner::ImageAccess;
using inner::PixmapPtr;

namespace {

constexpr qint64 maxPixels = qint64(1) << 28;

using ImagePtr = std::unique_ptr<fz_image, inner::Drop<fz_drop_image>>;

void requireValidSize(int width, int height)
{
    if (width < 1 || height < 1 || qint64(width) * height > maxPixels)
        throw EngineError(EngineError::Code::LimitExceeded, QStringLiteral("maxPixels"),
            QStringLiteral("The picture has no size, or is too large."));
}

// Converts the image to 1 bit per pixel, where 1 is white. Returns nothing if it contains gray or colors.
QByteArray toBitmap(const fz_pixmap& pixels)
{
    const qsizetype width = (pixels.w + 7) / 8;
    QByteArray bitmap(pixels.n == 1 && pixels.colorspace ? width * pixels.h : 0, '\0');
    for (int y = 0; y < pixels.h && !bitmap.isEmpty(); ++y) {
        const uchar* const row = pixels.samples + y * pixels.stride;
        if (std::any_of(row, row + pixels.w, [](uchar grey) { return grey != 0 && grey != 255; }))
            return {};
        for (int x = 0; x < pixels.w; ++x)
            if (row[x])
                bitmap[y * width + x / 8] |= char(0x80 >> x % 8);
    }
    return bitmap;
}

// Compresses the pixels losslessly, in a format that PDF files use. This saves memory, because only one page of an
// image file is uncompressed at a time.
ImagePtr compressLossless(const fz_pixmap& pixels, fz_image* mask = nullptr)
{
    const QByteArray bitmap = toBitmap(pixels);
    const bool isFax = !bitmap.isEmpty();
    const inner::BufferPtr compressed(call([&](fz_context* context) {
        if (isFax)
            return fz_compress_ccitt_fax_g4(
                context, reinterpret_cast<const uchar*>(bitmap.constData()), pixels.w, pixels.h, (pixels.w + 7) / 8);
        std::size_t size = 0;
        uchar* const bytes = fz_new_deflated_data(
            context, &size, pixels.samples, std::size_t(pixels.stride) * pixels.h, FZ_DEFLATE_BEST_SPEED);
        return fz_new_buffer_from_data(context, bytes, size);
    }));
    return ImagePtr(call([&](fz_context* context) {
        auto* const content = fz_new_compressed_buffer(context);
        content->buffer = fz_keep_buffer(context, compressed.get());
        content->params.type = isFax ? FZ_IMAGE_FAX : FZ_IMAGE_FLATE;
        if (isFax) {
            content->params.u.fax.columns = pixels.w;
            content->params.u.fax.rows = pixels.h;
            content->params.u.fax.k = -1;
            content->params.u.fax.end_of_block = 1;
        }
        return fz_new_image_from_compressed_buffer(context, pixels.w, pixels.h, isFax ? 1 : 8, pixels.colorspace,
            pixels.xres, pixels.yres, 0, 0, nullptr, nullptr, content, mask);
    }));
}

// Moves the alpha channel to a soft mask, because PDF images have no alpha channel, and divides the premultiplied
// colors by it.
ImagePtr withSoftMask(fz_pixmap& pixels)
{
    const PixmapPtr colors(call([&](fz_context* context) {
        fz_pixmap* const opaque = fz_new_pixmap(context, pixels.colorspace, pixels.w, pixels.h, nullptr, 0);
        fz_set_pixmap_resolution(context, opaque, pixels.xres, pixels.yres);
        return opaque;
    }));
    const PixmapPtr opacity(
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
    // Omits the mask of opaque images, because some printers rasterize pages that contain transparency.
    const uchar* const alphas = opacity->samples;
    const bool isOpaque =
        std::all_of(alphas, alphas + opacity->stride * opacity->h, [](uchar alpha) { return alpha == 255; });
    return compressLossless(*colors, isOpaque ? nullptr : compressLossless(*opacity).get());
}

ImagePtr compressWithTransparency(fz_pixmap& pixels)
{
    return pixels.alpha && pixels.colorspace ? withSoftMask(pixels) : compressLossless(pixels);
}

ImagePtr compressAsJpeg(const fz_pixmap& pixels)
{
    constexpr int quality = 90; // high enough to avoid visible artifacts
    jpeg_error_mgr errors{};
    jpeg_compress_struct jpeg{};
    jpeg.err = jpeg_std_error(&errors);
    errors.error_exit = [](jpeg_common_struct*) { // the default handler would exit the program
        fz_throw(inner::context(), FZ_ERROR_GENERIC, "cannot pack this picture as JPEG");
    };
    const auto end = qScopeGuard([&] { jpeg_destroy_compress(&jpeg); });
    uchar* bytes = nullptr;
    unsigned long size = 0;
    call([&](fz_context*) {
        jpeg_create_compress(&jpeg);
        jpeg_mem_dest(&jpeg, &bytes, &size);
        jpeg.image_width = JDIMENSION(pixels.w);
        jpeg.image_height = JDIMENSION(pixels.h);
        jpeg.input_components = pixels.n;
        jpeg.in_color_space = pixels.n == 1 ? JCS_GRAYSCALE : JCS_RGB;
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, quality, TRUE);
        jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1; // no chroma subsampling
        jpeg.density_unit = 1; // dots per inch
        jpeg.X_density = UINT16(pixels.xres);
        jpeg.Y_density = UINT16(pixels.yres);
        jpeg_start_compress(&jpeg, TRUE);
        for (int y = 0; y < pixels.h; ++y) {
            JSAMPROW row = pixels.samples + y * pixels.stride;
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
    });
    const std::unique_ptr<uchar, decltype(&std::free)> file(bytes, &std::free);
    const inner::BufferPtr buffer(
        call([&](fz_context* context) { return fz_new_buffer_from_copied_data(context, bytes, size); }));
    return ImagePtr(call([&](fz_context* context) { return fz_new_image_from_buffer(context, buffer.get()); }));
}

bool isTiff(const QByteArray& file)
{
    return file.startsWith("II*") || file.startsWith(QByteArray("MM\0*", 4));
}

// Whether a page of a TIFF file is compressed as JPEG.
bool isJpegPage(const QByteArray& file, int page)
{
    constexpr quint16 compressionTag = 259;
    constexpr quint16 jpeg = 7;
    constexpr qint64 entrySize = 12;
    const auto read = [&]<class Number>(qint64 offset, Number fallback) {
        if (offset + qint64(sizeof(Number)) > file.size())
            return fallback;
        const char* const bytes = file.constData() + offset;
        return file.startsWith('I') ? qFromLittleEndian<Number>(bytes) : qFromBigEndian<Number>(bytes);
    };
    qint64 directory = read(4, quint32(0));
    for (; page > 0; --page)
        directory = read(directory + 2 + entrySize * read(directory, quint16(0)), quint32(0));
    const qint64 end = directory + 2 + entrySize * read(directory, quint16(0));
    for (qint64 entry = directory + 2; entry < end; entry += entrySize)
        if (read(entry, quint16(0)) == compressionTag)
            return read(entry + 8, quint16(0)) == jpeg;
    return false;
}

// Compresses JPEG pages of TIFF files as JPEG again, because lossless compression would make them many times larger.
// CMYK pages are compressed losslessly, because viewers interpret CMYK JPEG images differently.
ImagePtr compressPage(const QByteArray& file, int page, fz_pixmap& pixels)
{
    const bool fits =
        !pixels.alpha && (pixels.n == 1 || pixels.n == 3) && std::max(pixels.w, pixels.h) <= JPEG_MAX_DIMENSION;
    return fits && isTiff(file) && isJpegPage(file, page) ? compressAsJpeg(pixels) : compressWithTransparency(pixels);
}

// JPEG markers. Restart markers occur within the image data. They and the end marker have no content.
constexpr uchar markerPrefix = 0xFF;
constexpr uchar firstSegment = 0xC0;
constexpr uchar firstRestart = 0xD0;
constexpr uchar lastRestart = 0xD7;
constexpr uchar endOfImage = 0xD9;
constexpr uchar startOfScan = 0xDA;
constexpr uchar app0 = 0xE0;
constexpr uchar app2 = 0xE2;
constexpr uchar app14 = 0xEE;
constexpr uchar app15 = 0xEF;
constexpr uchar comment = 0xFE;

// Whether the segment affects the display: image data, colors, or the aspect ratio of the pixels.
bool isVisualSegment(uchar marker, QByteArrayView content)
{
    if (marker < app0 || marker > app15)
        return marker != comment;
    return marker == app14 || (marker == app0 && content.startsWith("JFIF"))
        || (marker == app2 && content.startsWith("ICC_PROFILE"));
}

// Removes metadata from a JPEG file without changing the image data. Metadata may reveal where and when a photo was
// taken, and its thumbnail may show parts that were cropped later. Also removes further images or videos after the end
// marker. Everything after a damaged segment is kept.
QByteArray withoutMetadata(const QByteArray& jpeg)
{
    const auto byte = [&](qsizetype offset) { return uchar(jpeg[offset]); };
    const auto isScanData = [&](qsizetype offset) {
        const uchar next = byte(offset + 1);
        return byte(offset) != markerPrefix || next == 0 || next == markerPrefix
            || (next >= firstRestart && next <= lastRestart);
    };
    qsizetype offset = 2;
    QByteArray result = jpeg.first(offset);
    bool isBeforeScan = true; // after the first scan, a metadata marker indicates damage, so everything is kept
    while (offset + 4 <= jpeg.size() && byte(offset) == markerPrefix) {
        const uchar marker = byte(offset + 1);
        if (marker == endOfImage)
            return result + jpeg.sliced(offset, 2);
        if (marker == markerPrefix) { // fill byte
            ++offset;
            continue;
        }
        const qsizetype content = offset + 4;
        qsizetype end = offset + 2 + qFromBigEndian<quint16>(jpeg.constData() + offset + 2);
        if (marker < firstSegment || (marker >= firstRestart && marker < startOfScan) || end < content
            || end > jpeg.size())
            break;
        if (marker == startOfScan) {
            isBeforeScan = false;
            while (end + 1 < jpeg.size() && isScanData(end))
                ++end;
        }
        if (!isBeforeScan || isVisualSegment(marker, QByteArrayView(jpeg).sliced(content)))
            result += jpeg.sliced(offset, end - offset);
        offset = end;
    }
    return result + jpeg.sliced(offset);
}

ImagePtr readImage(const QByteArray& file)
{
    const inner::BufferPtr buffer = inner::makeBuffer(file);
    ImagePtr image(call([&](fz_context* context) { return fz_new_image_from_buffer(context, buffer.get()); }));
    requireValidSize(image->w, image->h);
    fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), image.get());
    if (compressed && compressed->params.type == FZ_IMAGE_JPEG) { // has no transparency, so its compressed data is kept
        inner::BufferPtr stripped = inner::makeBuffer(withoutMetadata(file));
        stripped.reset(std::exchange(compressed->buffer, stripped.release()));
        return image;
    }
    const PixmapPtr pixels(call([&](fz_context* context) {
        return fz_get_pixmap_from_image(context, image.get(), nullptr, nullptr, nullptr, nullptr);
    }));
    return compressPage(file, 0, *pixels);
}

// Reads all pages of a TIFF file, or the single image of other formats.
std::vector<ImagePtr> readPages(const QByteArray& file)
{
    const auto* const bytes = reinterpret_cast<const uchar*>(file.constData());
    const auto size = std::size_t(file.size());
    const int count =
        isTiff(file) ? call([&](fz_context* context) { return fz_load_tiff_subimage_count(context, bytes, size); }) : 1;
    std::vector<ImagePtr> pages;
    if (count < 2) {
        pages.push_back(readImage(file));
        return pages;
    }
    for (int i = 0; i < count; ++i) {
        const PixmapPtr pixels(call([&](fz_context* context) {
            int width = 0, height = 0, resolutionX = 0, resolutionY = 0;
            fz_colorspace* colors = nullptr;
            fz_load_tiff_info_subimage(context, bytes, size, &width, &height, &resolutionX, &resolutionY, &colors, i);
            fz_drop_colorspace(context, colors);
            requireValidSize(width, height);
            return fz_load_tiff_subimage(context, bytes, size, i);
        }));
        pages.push_back(compressPage(file, i, *pixels));
    }
    return pages;
}

// Whether the image is a CMYK JPEG with inverted values, as its APP14 marker indicates. PDF viewers ignore this marker,
// and need a /Decode array instead.
bool isInvertedCmyk(fz_image& image)
{
    const fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), &image);
    if (!compressed || compressed->params.type != FZ_IMAGE_JPEG || image.n != 4)
        return false;
    uchar* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(inner::context(), compressed->buffer, &bytes);
    for (std::size_t i = 2; i + 4 < size && bytes[i] == markerPrefix && bytes[i + 1] != startOfScan;) {
        if (bytes[i + 1] == app14)
            return true;
        i += 2 + (std::size_t(bytes[i + 2]) << 8 | bytes[i + 3]);
    }
    return false;
}

} // namespace

int Image::width() const
{
    return _image ? ImageAccess::raw(*this)->w : 0;
}

int Image::height() const
{
    return _image ? ImageAccess::raw(*this)->h : 0;
}

Dimensions Image::sizeOnPaper() const
{
    if (!_image)
        return {};
    constexpr double screenResolution = 96;
    int resolutionX = 0;
    int resolutionY = 0;
    fz_image_resolution(ImageAccess::raw(*this), &resolutionX, &resolutionY);
    const double points = 72 * std::min(1.0, std::min(resolutionX, resolutionY) / screenResolution);
    const Dimensions size(width() * points / resolutionX, height() * points / resolutionY);
    const double longerSide = std::max(size.width(), size.height());
    const double maxScale = std::min(1.0, 14'400 / longerSide); // ISO 32000-1, Annex C: maximum page size in points
    if (std::min(resolutionX, resolutionY) > screenResolution)
        return size * maxScale;
    // Many photos of 12 megapixels specify 72 dpi, or no resolution, and would become pages of more than a metre. So
    // the longer side is limited to that of A3. But the shorter side is not reduced below that of A4, because long
    // screenshots would become narrow strips.
    const double scale = std::max(PaperSize(PageType::A3).dimensions().height() / longerSide,
        PaperSize(PageType::A4).dimensions().width() / std::min(size.width(), size.height()));
    return size * std::min(scale, maxScale);
}

QByteArray Image::toPng() const
{
    fz_image* const image = ImageAccess::raw(*this);
    if (!image)
        return {};
    requireValidSize(image->w, image->h);
    // Renders the image instead of decoding it, so that its mask becomes transparency.
    const PixmapPtr pixels(call([&](fz_context* context) {
        return fz_new_pixmap(context, fz_device_rgb(context), image->w, image->h, nullptr, 1);
    }));
    const inner::DevicePtr device(call([&](fz_context* context) {
        fz_clear_pixmap(context, pixels.get());
        return fz_new_draw_device(context, fz_identity, pixels.get());
    }));
    const inner::BufferPtr png(call([&](fz_context* context) {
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

Image ImageAccess::make(fz_image* borrowed, const Obj& object)
{
    return Image(std::shared_ptr<fz_image>(fz_keep_image(context(), borrowed), Drop<fz_drop_image>()), object);
}

Image ImageAccess::embed(PDFDoc& document, const QByteArray& file)
{
    return embed(document, *readImage(file));
}

std::vector<Image> ImageAccess::embedPages(PDFDoc& document, const QByteArray& file)
{
    std::vector<Image> pages;
    for (const ImagePtr& page : readPages(file))
        pages.push_back(embed(document, *page));
    return pages;
}

Image ImageAccess::embed(PDFDoc& document, fz_image& image)
{
    Obj object = objectIn(document, make(&image, {}));
    if (isInvertedCmyk(image))
        object.put("Decode", std::vector<double>{1, 0, 1, 0, 1, 0, 1, 0});
    return make(&image, object);
}

Obj ImageAccess::objectIn(PDFDoc& document, const Image& image)
{
    if (image._object.document().get() == &document)
        return image._object;
    return Access::adopt(document, edit(document, [&](fz_context* context, pdf_document* pdf) {
        return pdf_add_image(context, pdf, raw(image));
    }));
}

} // namespace rudu
