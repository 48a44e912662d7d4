#include <engine/inner/PrintColors.h>

#include <algorithm>

namespace rudu::inner {

namespace {

using Rgb = std::array<float, 3>;

// RGB colors of offset print on coated paper. The index is the sum of the inks that are printed over each other: cyan
// is 1, magenta 2 and yellow 4.
constexpr std::array<Rgb, 8> printedColors = {{{1, 1, 1}, {0, 0.678F, 0.937F}, {0.925F, 0, 0.549F},
    {0.18F, 0.192F, 0.573F}, {1, 0.949F, 0}, {0, 0.651F, 0.314F}, {0.929F, 0.11F, 0.141F}, {0.212F, 0.212F, 0.224F}}};

void setRgbColorSpace(fz_context* context, fz_colorspace*& space)
{
    fz_drop_colorspace(context, std::exchange(space, fz_keep_colorspace(context, fz_device_rgb(context))));
}

// Converts pixels to RGB and takes ownership of them. Works in place, because each thread that draws the image would
// otherwise need twice the memory.
fz_pixmap* convertPixelsToRgb(fz_context* context, fz_pixmap* pixels)
{
    if (!fz_colorspace_is_cmyk(context, pixels->colorspace)) {
        fz_pixmap* const original = pixels;
        fz_try(context) pixels =
            fz_convert_pixmap(context, original, fz_device_cmyk(context), nullptr, nullptr, fz_default_color_params, 1);
        fz_always(context) fz_drop_pixmap(context, original);
        fz_catch(context) fz_rethrow(context);
    }
    uchar* to = pixels->samples;
    for (int y = 0; y < pixels->h; ++y) {
        const uchar* from = pixels->samples + y * pixels->stride;
        for (int x = 0; x < pixels->w; ++x, from += pixels->n) {
            const float opacity = pixels->alpha ? from[4] : 255;
            const float full = std::max(1.F, opacity);
            for (const float part : cmykToRgb({from[0] / full, from[1] / full, from[2] / full, from[3] / full}))
                *to++ = uchar(part * opacity); // truncated, not rounded, to match areas that MuPDF fills
            if (pixels->alpha)
                *to++ = uchar(opacity);
        }
    }
    setRgbColorSpace(context, pixels->colorspace);
    pixels->n = uchar(3 + pixels->alpha);
    pixels->stride = std::ptrdiff_t(pixels->w) * pixels->n;
    pixels->samples = static_cast<uchar*>(fz_realloc(context, pixels->samples, std::size_t(to - pixels->samples)));
    return pixels;
}

struct RgbImage {
    fz_image base;
    fz_image* cmykImage;
};

fz_image* cmykImageOf(void* image)
{
    return static_cast<RgbImage*>(image)->cmykImage;
}

fz_pixmap* decode(fz_context* context, fz_image* image, fz_irect* area, int width, int height, int* reduction)
{
    fz_image* const cmykImage = cmykImageOf(image);
    return convertPixelsToRgb(context, cmykImage->get_pixmap(context, cmykImage, area, width, height, reduction));
}

// Converts an image that MuPDF has already decoded, such as a JPEG 2000 image. Replaces the CMYK pixels, which are
// large and not needed any more.
void convertToRgb(fz_context* context, fz_image& image)
{
    auto* const decoded = reinterpret_cast<fz_pixmap_image*>(&image);
    fz_pixmap* const cmykPixmap = fz_pixmap_image_tile(context, decoded);
    fz_set_pixmap_image_tile(context, decoded, convertPixelsToRgb(context, fz_keep_pixmap(context, cmykPixmap)));
    fz_drop_pixmap(context, cmykPixmap);
    setRgbColorSpace(context, image.colorspace);
    image.n = 3;
}

// Type of the RGB images in MuPDF's store. Two of them are equal if they have the same CMYK image, so that an image on
// several pages is converted and decoded only once.
constexpr fz_store_type rgbImageType = {"RGB image",
    [](fz_context*, fz_store_hash* hash, void* image) {
        hash->u.pi.ptr = cmykImageOf(image);
        return 1;
    },
    [](fz_context*, void* image) { return image; }, // adds no reference, because the key is the stored image itself
    [](fz_context*, void*) {}, [](fz_context*, void* a, void* b) { return int(cmykImageOf(a) != cmykImageOf(b)); },
    [](fz_context*, char* text, std::size_t size, void* image) { fz_snprintf(text, size, "(%p)", image); }, nullptr};

// Most gradients have a table of 256 colors with opacity. MuPDF 1.21 and 1.25 store it in different ways.
constexpr int tableSize = 256;

float* colorIn(auto& gradient, int index)
{
    if constexpr (requires { gradient.function_stride; })
        return gradient.function_stride ? gradient.function + index * gradient.function_stride : nullptr;
    else
        return gradient.use_function ? gradient.function[index] : nullptr;
}

// Moves the colors of a gradient's table to an RGB palette, and replaces them with indices into the palette. The table
// itself has no room for RGB colors if the gradient uses a single ink.
fz_colorspace* newPalette(fz_context* context, fz_shade& gradient)
{
    auto* const colors = static_cast<uchar*>(fz_malloc(context, 3 * tableSize));
    for (int i = 0; i < tableSize; ++i) {
        Rgb rgb;
        toRgb(context, gradient.colorspace, colorIn(gradient, i), rgb.data());
        std::ranges::transform(rgb, colors + 3 * i, [](float part) { return uchar(part * 255 + 0.5F); });
    }
    fz_colorspace* const palette = fz_new_indexed_colorspace(context, fz_device_rgb(context), tableSize - 1, colors);
    for (int i = 0; i < tableSize; ++i) {
        float* const color = colorIn(gradient, i);
        color[1] = color[gradient.colorspace->n];
        color[0] = (float(i) + 0.5F) / (tableSize - 1);
    }
    return palette;
}

// Creates a color space with the same components as `cmykSpace`, which converts each color to RGB when it is used.
fz_colorspace* newRgbColorSpace(fz_context* context, fz_colorspace* cmykSpace)
{
    fz_colorspace* const space = fz_new_colorspace(context, FZ_COLORSPACE_SEPARATION, 0, cmykSpace->n, "Print");
    auto& conversion = space->u.separation;
    conversion.base = fz_keep_colorspace(context, fz_device_rgb(context));
    conversion.tint = fz_keep_colorspace(context, cmykSpace);
    conversion.eval = [](fz_context* context, void* cmykSpace, const float* color, int, float* rgb, int) {
        toRgb(context, static_cast<fz_colorspace*>(cmykSpace), color, rgb);
    };
    conversion.drop = [](fz_context* context, void* cmykSpace) {
        fz_drop_colorspace(context, static_cast<fz_colorspace*>(cmykSpace));
    };
    return space;
}

} // namespace

Rgb cmykToRgb(const std::array<float, 4>& cmyk)
{
    std::array<Rgb, 8> mixed = printedColors;
    for (std::size_t ink = 0, count = mixed.size() / 2; count > 0; ++ink, count /= 2) {
        const float amount = std::clamp(cmyk[ink], 0.F, 1.F);
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t part = 0; part < 3; ++part)
                mixed[i][part] = mixed[2 * i][part] * (1 - amount) + mixed[2 * i + 1][part] * amount;
    }
    for (float& part : mixed[0])
        // Black ink darkens all colors to pure black, not to the dark gray of a real print, because most text is black.
        part *= 1 - std::clamp(cmyk[3], 0.F, 1.F);
    return mixed[0];
}

bool isCmykBased(const fz_colorspace* space)
{
    if (space && space->type == FZ_COLORSPACE_INDEXED)
        space = space->u.indexed.base;
    if (space && space->type == FZ_COLORSPACE_SEPARATION)
        space = space->u.separation.base;
    return space && space->type == FZ_COLORSPACE_CMYK && !(space->flags & FZ_COLORSPACE_IS_ICC);
}

void toRgb(fz_context* context, fz_colorspace* space, const float* color, float* rgb)
{
    const bool isPrint = isCmykBased(space);
    std::array<float, 4> parts;
    fz_convert_color(context, space, color, isPrint ? fz_device_cmyk(context) : fz_device_rgb(context), parts.data(),
        nullptr, fz_default_color_params);
    if (isPrint)
        std::ranges::copy(cmykToRgb(parts), rgb);
    else
        std::copy_n(parts.data(), 3, rgb);
}

fz_image* findRgbImage(fz_context* context, fz_image* cmykImage)
{
    if (cmykImage->decoded) {
        convertToRgb(context, *cmykImage);
        return fz_keep_image(context, cmykImage);
    }
    RgbImage wanted = {{}, cmykImage};
    if (void* const known = fz_find_item(context, fz_drop_image_imp, &wanted, &rgbImageType))
        return static_cast<fz_image*>(known);
    const auto size = [](fz_context* context, fz_image* image) {
        return sizeof(RgbImage) + fz_image_size(context, cmykImageOf(image));
    };
    const auto drop = [](fz_context* context, fz_image* image) { fz_drop_image(context, cmykImageOf(image)); };
    auto* const image =
        fz_new_derived_image(context, cmykImage->w, cmykImage->h, 8, fz_device_rgb(context), cmykImage->xres,
            cmykImage->yres, cmykImage->interpolate, 0, nullptr, nullptr, nullptr, RgbImage, decode, size, drop);
    image->cmykImage = fz_keep_image(context, cmykImage);
    fz_store_item(context, image, image, sizeof(RgbImage), &rgbImageType);
    return &image->base;
}

void dropUnusedRgbImages(fz_context* context)
{
    // Whether only the store refers to the image. The store has one reference to the image itself, and `store_key_refs`
    // more for its decoded pixmaps, whose key is the image.
    const auto isUnused = [](fz_context*, void*, void* image) {
        const fz_key_storable& users = static_cast<fz_image*>(image)->key_storable;
        return int(users.storable.refs == users.store_key_refs + 1);
    };
    fz_filter_store(context, isUnused, nullptr, &rgbImageType);
}

void convertToRgb(fz_context* context, fz_shade& gradient)
{
    const bool hasOnlyTable = colorIn(gradient, 0) && !gradient.use_background;
    fz_colorspace* const cmykSpace = gradient.colorspace;
    gradient.colorspace = hasOnlyTable ? newPalette(context, gradient) : newRgbColorSpace(context, cmykSpace);
    fz_drop_colorspace(context, cmykSpace);
}

} // namespace rudu::inner
