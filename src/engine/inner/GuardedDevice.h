#pragma once

#include <engine/inner/Cancel.h>

#include <functional>
#include <optional>

namespace rudu::inner {

// Runs something of a document (a page, an annotation) through the device, as far as it can be read: what a damaged
// place left open is ended, so that all before it shows. Answers false when it was cancelled.
//
// Files exist whose patterns and glyphs contain each other without end, and inside of those MuPDF asks nobody whether
// to go on. So every call to the device is counted on its way.
std::optional<int> runGuarded(
    fz_device& target, Cancel& cancel, const std::function<void(fz_context*, fz_device*)>& run);

// A dense map takes some hundred thousand calls. In a record, each has about 200 bytes.
constexpr int maxCalls = 5'000'000;

} // namespace rudu::inner
