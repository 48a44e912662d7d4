#pragma once

#include <engine/inner/Cancel.h>

#include <functional>

namespace rudu::inner {

using DeviceHold = std::unique_ptr<fz_device, Drop<fz_drop_device>>;

// Runs something of a document (a page, an annotation) through the device, as far as it can be read: what a damaged
// place left open is ended, so that all before it shows. Answers false when it was cancelled.
//
// Files exist whose patterns and glyphs contain each other without end, and inside of those MuPDF asks nobody whether
// to go on. So every call to the device is counted on its way.
bool runGuarded(fz_device& target, Cancel& cancel, const std::function<void(fz_context*, fz_device*)>& run);

} // namespace rudu::inner
