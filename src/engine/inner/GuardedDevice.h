#pragma once

#include <engine/inner/Cancel.h>

#include <functional>
#include <optional>

namespace rudu::inner {

struct DrawingCost {
    int calls = 0; // number of calls to the device
    qint64 imageBytes = 0; // size of the images that a display list keeps in memory
};

// Draws a page or an annotation to a device, up to the first error. Then closes all clips and groups that are still
// open, so that everything before the error is visible. Returns nothing if it was canceled.
//
// Malicious files have patterns and glyphs that contain each other endlessly, and MuPDF does not check for cancellation
// (`fz_cookie`) while it draws them. So all calls to the device are counted, and their number is limited.
std::optional<DrawingCost> runGuarded(
    fz_device& target, Cancel& cancel, const std::function<void(fz_context*, fz_device*)>& run);

// Maximum number of device calls for a page. A dense map needs some hundred thousand.
constexpr int maxCalls = 5'000'000;
constexpr qint64 bytesPerCall = 200; // estimated size of a call in a display list

} // namespace rudu::inner
