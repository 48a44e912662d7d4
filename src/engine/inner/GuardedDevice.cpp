#include <engine/inner/GuardedDevice.h>

#include <engine/inner/PrintColors.h>
#include <engine/inner/Source.h>

namespace rudu::inner {

namespace {

// Limits the depth of nested fz_try blocks, of which MuPDF supports 256. Real pages need about 30.
constexpr int maxDepth = 128;

// Limits the number of content stream tokens in a page and its annotations. A file of some kilobytes can draw a long
// form XObject ten thousand times. The display list would not fit into memory, and extracting the text would take
// hours.
constexpr qint64 maxTokens = 100'000'000;

struct GuardedDevice {
    fz_device base;
    fz_device* target;
    Cancel* cancel;
    int callsLeft;
    qint64 imageBytes;
    fz_image* lastImage;
};

GuardedDevice& guardOf(fz_device* device)
{
    return *reinterpret_cast<GuardedDevice*>(device);
}

void countCall(fz_context* context, GuardedDevice& guard)
{
    const auto depth = context->error.top - context->error.stack;
    if (guard.cancel->isSet() || --guard.callsLeft < 0 || depth > maxDepth || guard.cancel->tokenCount() > maxTokens)
        fz_throw(context, FZ_ERROR_ABORT, "drawing was stopped");
}

// Counts each character like several content stream tokens, because display lists and extracted text store it with its
// position.
void countGlyphs(const GuardedDevice& guard, const fz_text* text, auto...)
{
    constexpr int tokensPerGlyph = 20; // tokens that need as much memory as a character
    for (const fz_text_span* span = text->head; span; span = span->next)
        guard.cancel->addTokens(span->len * tokensPerGlyph);
}
void countGlyphs(const GuardedDevice&, auto...) { }

// Converts the color arguments of a device function from CMYK to RGB, if it has any.
class ColorConverter {
public:
    void convert(fz_context* context, fz_colorspace*& space)
    {
        if (isCmykBased(space))
            _cmykSpace = std::exchange(space, fz_device_rgb(context));
    }
    void convert(fz_context* context, const float*& color)
    {
        if (!_cmykSpace || !color)
            return;
        toRgb(context, _cmykSpace, color, _rgb);
        color = _rgb;
    }
    void convert(fz_context*, auto&) { }

private:
    fz_colorspace* _cmykSpace = nullptr;
    float _rgb[3] = {};
};

// Implements a device function that counts its calls and forwards them to the target.
template <auto function> struct Forward;
template <class Result, class... Arguments, Result (*fz_device::*function)(fz_context*, fz_device*, Arguments...)>
struct Forward<function> {
    static Result call(fz_context* context, fz_device* device, Arguments... arguments)
    {
        GuardedDevice& guard = guardOf(device);
        countGlyphs(guard, arguments...);
        countCall(context, guard);
        ColorConverter converter;
        (converter.convert(context, arguments), ...);
        return (guard.target->*function)(context, guard.target, arguments...);
    }
};

template <auto... functions> void forward(fz_device& device, const fz_device& target)
{
    (((device.*functions) = target.*functions ? &Forward<functions>::call : nullptr), ...);
}

// Whether an image claims to be a JPEG, but is none. MuPDF would draw a black box.
bool isInvalidJpeg(fz_context* context, fz_image* image)
{
    const fz_compressed_buffer* const data = fz_compressed_image_buffer(context, image);
    if (!data || data->params.type != FZ_IMAGE_JPEG)
        return false;
    uchar* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(context, data->buffer, &bytes);
    std::size_t start = 0;
    while (start < size && (bytes[start] == '\r' || bytes[start] == '\n')) // MuPDF skips these, too
        ++start;
    return start + 1 >= size || bytes[start] != 0xFF || bytes[start + 1] != 0xD8;
}

void fillImage(fz_context* context, fz_device* device, fz_image* image, fz_matrix transform, float alpha,
    fz_color_params parameters)
{
    // Adds the memory that the image needs in a display list. Images that are still compressed count twice, because
    // they also occupy MuPDF's store, which then has less room for decoded images.
    GuardedDevice& guard = guardOf(device);
    if (image != std::exchange(guard.lastImage, image))
        guard.imageBytes += qint64(fz_image_size(context, image)) * (image->decoded ? 1 : 2);
    if (isInvalidJpeg(context, image))
        return;
    fz_image* const rgbImage =
        isCmykBased(image->colorspace) ? findRgbImage(context, image) : fz_keep_image(context, image);
    fz_try(context) Forward<&fz_device::fill_image>::call(context, device, rgbImage, transform, alpha, parameters);
    fz_always(context) fz_drop_image(context, rgbImage);
    fz_catch(context) fz_rethrow(context);
}

void fillShade(fz_context* context, fz_device* device, fz_shade* shade, fz_matrix transform, float alpha,
    fz_color_params parameters)
{
    if (isCmykBased(shade->colorspace))
        convertToRgb(context, *shade);
    Forward<&fz_device::fill_shade>::call(context, device, shade, transform, alpha, parameters);
}

// Ignores clipping to an empty path (`W n` without a path), like other viewers. Some software writes that, and MuPDF
// would hide everything that follows.
void clipPath(
    fz_context* context, fz_device* device, const fz_path* path, int isEvenOdd, fz_matrix transform, fz_rect scissor)
{
    bool isEmpty = true;
    const auto markNotEmpty = [](fz_context*, void* isEmpty, auto...) { *static_cast<bool*>(isEmpty) = false; };
    const fz_path_walker walker = {
        markNotEmpty, markNotEmpty, markNotEmpty, markNotEmpty, nullptr, nullptr, nullptr, nullptr};
    fz_walk_path(context, path, &walker, &isEmpty);
    if (!isEmpty)
        return Forward<&fz_device::clip_path>::call(context, device, path, isEvenOdd, transform, scissor);
    fz_device_container_stack* const clip = device->container + device->container_len - 1;
    clip->scissor = device->container_len > 1 ? clip[-1].scissor : fz_infinite_rect;
    constexpr float far = 1e6;
    fz_path* const everything = fz_new_path(context);
    fz_try(context)
    {
        fz_rectto(context, everything, -far, -far, far, far);
        Forward<&fz_device::clip_path>::call(context, device, everything, isEvenOdd, fz_identity, clip->scissor);
    }
    fz_always(context) fz_drop_path(context, everything);
    fz_catch(context) fz_rethrow(context);
}

// Counts a form XObject as `callsPerForm` calls, because it takes as much time as several lines of text. Serves as the
// `clip_path` of devices that extract text, which have no such function. During text extraction, MuPDF only clips to
// the bounds of form XObjects, because `TextExtractor` ignores clipping paths.
void countForm(fz_context* context, fz_device* device, const fz_path*, int, fz_matrix, fz_rect)
{
    constexpr int callsPerForm = 50;
    guardOf(device).callsLeft -= callsPerForm;
    countCall(context, guardOf(device));
}

DevicePtr guard(fz_device& target, Cancel& cancel)
{
    DevicePtr device(
        call([](fz_context* context) { return fz_new_device_of_size(context, int(sizeof(GuardedDevice))); }));
    GuardedDevice& guard = guardOf(device.get());
    guard.target = &target;
    guard.cancel = &cancel;
    guard.callsLeft = maxCalls;
    device->hints = target.hints;
    device->flags = target.flags;
    forward<&fz_device::fill_path, &fz_device::stroke_path, &fz_device::clip_path, &fz_device::clip_stroke_path,
        &fz_device::fill_text, &fz_device::stroke_text, &fz_device::clip_text, &fz_device::clip_stroke_text,
        &fz_device::ignore_text, &fz_device::fill_shade, &fz_device::fill_image, &fz_device::fill_image_mask,
        &fz_device::clip_image_mask, &fz_device::pop_clip, &fz_device::begin_mask, &fz_device::end_mask,
        &fz_device::begin_group, &fz_device::end_group, &fz_device::render_flags, &fz_device::set_default_colorspaces,
        &fz_device::begin_tile, &fz_device::end_tile, &fz_device::begin_layer, &fz_device::end_layer>(*device, target);
    if (target.fill_image)
        device->fill_image = fillImage;
    if (target.fill_shade)
        device->fill_shade = fillShade;
    device->clip_path = target.clip_path ? clipPath : countForm;
    return device;
}

void closeContainers(const fz_device& guarded, fz_device& target)
{
    for (int i = guarded.container_len; i-- > 0;)
        call([&](fz_context* context) {
            const int type = guarded.container[i].type;
            const auto end = type == fz_device_container_stack_is_group ? target.end_group
                : type == fz_device_container_stack_is_tile             ? target.end_tile
                                                                        : target.pop_clip;
            if (end)
                end(context, &target);
        });
}

} // namespace

std::optional<DrawingCost> runGuarded(
    fz_device& target, Cancel& cancel, const std::function<void(fz_context*, fz_device*)>& run)
{
    const DevicePtr device = guard(target, cancel);
    int& incomplete = cancel.cookie()->incomplete;
    incomplete = 0;
    try {
        call([&](fz_context* context) { run(context, device.get()); });
    } catch (const EngineError&) {
        closeContainers(*device, target);
    }
    if (cancel.isSet())
        return std::nullopt;
    if (incomplete > 0) // the disk was not available; an incomplete page must not be cached
        throw StorageError(QString::fromUtf8(Source::readErrorMessage));
    const GuardedDevice& guard = guardOf(device.get());
    return DrawingCost{maxCalls - guard.callsLeft, guard.imageBytes};
}

} // namespace rudu::inner
