#include <engine/Image.h>

#include <engine/inner/Document.h>
#include <engine/inner/Pictures.h>
#include <geometry/PaperSize.h>

#include <QScopeGuard>
#include <QtEndian>

#include <algorithm>
#include <cstdio> // jpeglib.h needs it
#include <cstdlib>
#include <jpeglib.h>

extern "C" void fz_load_tiff_info_subimage(fz_context* context, const unsigned char* file, size_t size, int* width,
    int* height, int* dotsAcross, int* dotsDown, fz_colorspace** colors, int index);

namespace rudu {

using inner::call;
using inner::Pictures;
using inner::PixmapHold;

namespace {

constexpr qint64 maxPixels = qint64(1) << 28;

using ImageHold = std::unique_ptr<fz_image, inner::Drop<fz_drop_image>>;

void requireSensibleSize(int width, int height)
{
    if (width < 1 || height < 1 || qint64(width) * height > maxPixels)
        throw EngineError(EngineError::Code::LimitExceeded, QStringLiteral("maxPixels"),
            QStringLiteral("The picture has no size, or is too large."));
}

// Converts the image to 1 bit per pixel, where 1 is white. Returns nothing if it contains gray or colors.
QByteArray dotsOf(const fz_pixmap& pixels)
{
    const qsizetype width = (pixels.w + 7) / 8;
    QByteArray dots(pixels.n == 1 && pixels.colorspace ? width * pixels.h : 0, '\0');
    for (int y = 0; y < pixels.h && !dots.isEmpty(); ++y) {
        const uchar* const row = pixels.samples + y * pixels.stride;
        if (std::any_of(row, row + pixels.w, [](uchar grey) { return grey != 0 && grey != 255; }))
            return {};
        for (int x = 0; x < pixels.w; ++x)
            if (row[x])
                dots[y * width + x / 8] |= char(0x80 >> x % 8);
    }
    return dots;
}

// Compresses the image as in a PDF file, so that only one image at a time is uncompressed in memory.
ImageHold pack(const fz_pixmap& pixels, fz_image* mask = nullptr)
{
    const QByteArray dots = dotsOf(pixels);
    const bool isFax = !dots.isEmpty();
    const inner::BufferHold packed(call([&](fz_context* context) {
        if (isFax)
            return fz_compress_ccitt_fax_g4(
                context, reinterpret_cast<const uchar*>(dots.constData()), pixels.w, pixels.h, (pixels.w + 7) / 8);
        std::size_t size = 0;
        uchar* const bytes = fz_new_deflated_data(
            context, &size, pixels.samples, std::size_t(pixels.stride) * pixels.h, FZ_DEFLATE_BEST_SPEED);
        return fz_new_buffer_from_data(context, bytes, size);
    }));
    return ImageHold(call([&](fz_context* context) {
        auto* const content = fz_new_compressed_buffer(context);
        content->buffer = fz_keep_buffer(context, packed.get());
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

// PDF stores transparency as a separate image (soft mask), and colors without premultiplied alpha.
ImageHold withSeparateMask(fz_pixmap& pixels)
{
    const PixmapHold colors(call([&](fz_context* context) {
        fz_pixmap* const opaque = fz_new_pixmap(context, pixels.colorspace, pixels.w, pixels.h, nullptr, 0);
        fz_set_pixmap_resolution(context, opaque, pixels.xres, pixels.yres);
        return opaque;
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
    // Omits the mask of opaque images, because some printers would get a page with transparency as a single image.
    const uchar* const alphas = opacity->samples;
    const bool isOpaque =
        std::all_of(alphas, alphas + opacity->stride * opacity->h, [](uchar alpha) { return alpha == 255; });
    return pack(*colors, isOpaque ? nullptr : pack(*opacity).get());
}

ImageHold packWhole(fz_pixmap& pixels)
{
    return pixels.alpha && pixels.colorspace ? withSeparateMask(pixels) : pack(pixels);
}

// The quality is high enough to have no visible artifacts.
ImageHold packAsJpeg(const fz_pixmap& pixels)
{
    constexpr int quality = 90;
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
    const inner::BufferHold buffer(
        call([&](fz_context* context) { return fz_new_buffer_from_copied_data(context, bytes, size); }));
    return ImageHold(call([&](fz_context* context) { return fz_new_image_from_buffer(context, buffer.get()); }));
}

bool isTiff(const QByteArray& file)
{
    return file.startsWith("II*") || file.startsWith(QByteArray("MM\0*", 4));
}

// Whether a page of a TIFF file is compressed as JPEG.
bool isJpegPage(const QByteArray& file, int page)
{
    constexpr quint16 packing = 259;
    constexpr quint16 jpeg = 7;
    constexpr qint64 entrySize = 12;
    const auto read = [&]<class Number>(qint64 place, Number none) {
        if (place + qint64(sizeof(Number)) > file.size())
            return none;
        const char* const bytes = file.constData() + place;
        return file.startsWith('I') ? qFromLittleEndian<Number>(bytes) : qFromBigEndian<Number>(bytes);
    };
    qint64 directory = read(4, quint32(0));
    for (; page > 0; --page)
        directory = read(directory + 2 + entrySize * read(directory, quint16(0)), quint32(0));
    const qint64 end = directory + 2 + entrySize * read(directory, quint16(0));
    for (qint64 entry = directory + 2; entry < end; entry += entrySize)
        if (read(entry, quint16(0)) == packing)
            return read(entry + 8, quint16(0)) == jpeg;
    return false;
}

// Compresses JPEG pages of TIFF files as JPEG again, because lossless compression would make them many times larger.
// CMYK pages are compressed losslessly, because viewers interpret CMYK JPEG images differently.
ImageHold packPage(const QByteArray& file, int page, fz_pixmap& pixels)
{
    const bool fits =
        !pixels.alpha && (pixels.n == 1 || pixels.n == 3) && std::max(pixels.w, pixels.h) <= JPEG_MAX_DIMENSION;
    return fits && isTiff(file) && isJpegPage(file, page) ? packAsJpeg(pixels) : packWhole(pixels);
}

// JPEG markers. Restart markers occur within the image data. They and the end marker have no content.
constexpr uchar anyMark = 0xFF;
constexpr uchar firstSegment = 0xC0;
constexpr uchar firstRestart = 0xD0;
constexpr uchar lastRestart = 0xD7;
constexpr uchar endOfPicture = 0xD9;
constexpr uchar startOfPixels = 0xDA;
constexpr uchar firstNote = 0xE0;
constexpr uchar colorProfile = 0xE2;
constexpr uchar writersMark = 0xEE;
constexpr uchar lastNote = 0xEF;
constexpr uchar comment = 0xFE;

// Whether the segment affects the display: image data, colors, or the aspect ratio of the pixels.
bool isNeeded(uchar mark, QByteArrayView content)
{
    if (mark < firstNote || mark > lastNote)
        return mark != comment;
    return mark == writersMark || (mark == firstNote && content.startsWith("JFIF"))
        || (mark == colorProfile && content.startsWith("ICC_PROFILE"));
}

// Removes metadata from a JPEG file: location, date and author of a photo, its thumbnail, which may show what was
// cropped later, and further images or videos after the end marker. Keeps the image data unchanged, and everything
// after a damaged segment.
QByteArray withoutNotes(const QByteArray& jpeg)
{
    const auto byte = [&](qsizetype place) { return uchar(jpeg[place]); };
    const auto isPixel = [&](qsizetype place) {
        const uchar next = byte(place + 1);
        return byte(place) != anyMark || next == 0 || next == anyMark || (next >= firstRestart && next <= lastRestart);
    };
    qsizetype place = 2;
    QByteArray picture = jpeg.first(place);
    bool isBeforePixels = true; // markers within the image data indicate damage, not metadata
    while (place + 4 <= jpeg.size() && byte(place) == anyMark) {
        const uchar mark = byte(place + 1);
        if (mark == endOfPicture)
            return picture + jpeg.sliced(place, 2);
        if (mark == anyMark) { // fill byte
            ++place;
            continue;
        }
        const qsizetype content = place + 4;
        qsizetype end = place + 2 + qFromBigEndian<quint16>(jpeg.constData() + place + 2);
        if (mark < firstSegment || (mark >= firstRestart && mark < startOfPixels) || end < content || end > jpeg.size())
            break;
        if (mark == startOfPixels) {
            isBeforePixels = false;
            while (end + 1 < jpeg.size() && isPixel(end))
                ++end;
        }
        if (!isBeforePixels || isNeeded(mark, QByteArrayView(jpeg).sliced(content)))
            picture += jpeg.sliced(place, end - place);
        place = end;
    }
    return picture + jpeg.sliced(place);
}

ImageHold readPicture(const QByteArray& file)
{
    const inner::BufferHold buffer = inner::makeBuffer(file);
    ImageHold image(call([&](fz_context* context) { return fz_new_image_from_buffer(context, buffer.get()); }));
    requireSensibleSize(image->w, image->h);
    fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), image.get());
    if (compressed && compressed->params.type == FZ_IMAGE_JPEG) { // has no transparency, so its compressed data is kept
        inner::BufferHold picture = inner::makeBuffer(withoutNotes(file));
        picture.reset(std::exchange(compressed->buffer, picture.release()));
        return image;
    }
    const PixmapHold pixels(call([&](fz_context* context) {
        return fz_get_pixmap_from_image(context, image.get(), nullptr, nullptr, nullptr, nullptr);
    }));
    return packPage(file, 0, *pixels);
}

// Reads all pages of a TIFF file, or the single image of other formats.
std::vector<ImageHold> readPages(const QByteArray& file)
{
    const auto* const bytes = reinterpret_cast<const uchar*>(file.constData());
    const auto size = std::size_t(file.size());
    const int count =
        isTiff(file) ? call([&](fz_context* context) { return fz_load_tiff_subimage_count(context, bytes, size); }) : 1;
    std::vector<ImageHold> pages;
    if (count < 2) {
        pages.push_back(readPicture(file));
        return pages;
    }
    for (int i = 0; i < count; ++i) {
        const PixmapHold pixels(call([&](fz_context* context) {
            int width = 0, height = 0, dotsAcross = 0, dotsDown = 0;
            fz_colorspace* colors = nullptr;
            fz_load_tiff_info_subimage(context, bytes, size, &width, &height, &dotsAcross, &dotsDown, &colors, i);
            fz_drop_colorspace(context, colors);
            requireSensibleSize(width, height);
            return fz_load_tiff_subimage(context, bytes, size, i);
        }));
        pages.push_back(packPage(file, i, *pixels));
    }
    return pages;
}

// Most CMYK JPEG images contain inverted values, which their APP14 marker indicates. PDF viewers ignore this marker,
// and need a /Decode array instead.
bool isNegative(fz_image& image)
{
    const fz_compressed_buffer* const compressed = fz_compressed_image_buffer(inner::context(), &image);
    if (!compressed || compressed->params.type != FZ_IMAGE_JPEG || image.n != 4)
        return false;
    uchar* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(inner::context(), compressed->buffer, &bytes);
    for (std::size_t i = 2; i + 4 < size && bytes[i] == anyMark && bytes[i + 1] != startOfPixels;) {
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

Dimensions Image::sizeOnPaper() const
{
    if (!_image)
        return {};
    constexpr double dotsOfScreen = 96;
    int across = 0;
    int down = 0;
    fz_image_resolution(Pictures::raw(*this), &across, &down);
    const double points = 72 * std::min(1.0, std::min(across, down) / dotsOfScreen);
    const Dimensions size(width() * points / across, height() * points / down);
    if (std::min(across, down) > dotsOfScreen)
        return size;
    // Phones write 72 dpi, or none, into photos of 12 megapixels, which would make pages of more than a metre. They get
    // the length of A3. Long screenshots stay as wide as A4, otherwise they would become narrow strips.
    const double scale = std::max(PaperSize(PageType::A3).dimensions().height() / std::max(size.width(), size.height()),
        PaperSize(PageType::A4).dimensions().width() / std::min(size.width(), size.height()));
    return size * std::min(1.0, scale);
}

QByteArray Image::toPng() const
{
    fz_image* const image = Pictures::raw(*this);
    if (!image)
        return {};
    requireSensibleSize(image->w, image->h);
    // Renders the image instead of decoding it, so that its mask becomes transparency.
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
    return embed(document, *readPicture(file));
}

std::vector<Image> Pictures::embedPages(PDFDoc& document, const QByteArray& file)
{
    std::vector<Image> pages;
    for (const ImageHold& page : readPages(file))
        pages.push_back(embed(document, *page));
    return pages;
}

Image Pictures::embed(PDFDoc& document, fz_image& image)
{
    Obj object = objectIn(document, make(&image, {}));
    if (isNegative(image))
        object.put("Decode", std::vector<double>{1, 0, 1, 0, 1, 0, 1, 0});
    return make(&image, object);
}

Obj Pictures::objectIn(PDFDoc& document, const Image& image)
{
    if (image._object.document().get() == &document)
        return image._object;
    return Access::adopt(document, edit(document, [&](fz_context* context, pdf_document* pdf) {
        return pdf_add_image(context, pdf, raw(image));
    }));
}

} // namespace rudu
