#pragma once

#include <engine/inner/Cancel.h>

#include <functional>
#include <optional>

namespace rudu::inner {

// Runs something of a document (a page, an annotation) through the device, as far as it can be read: what a damaged
// place left open is ended, so that all before it shows. Answers nothing when it was cancelled.
//
// Files exist whose patterns and glyphs contain each other without end, and inside of those MuPDF asks nobody whether
// to go on. So every call to the device is counted on its way.
struct Effort {
    int calls = 0; // to the device
    qint64 pictureBytes = 0; // of pictures, which a record keeps
};
std::optional<Effort> runGuarded(
    fz_device& target, Cancel& cancel, const std::function<void(fz_context*, fz_device*)>& run);

// Of one page. A dense map takes some hundred thousand.
constexpr int maxCalls = 5'000'000;
constexpr qint64 bytesOfACall = 200; // in a record

} // namespace rudu::inner
