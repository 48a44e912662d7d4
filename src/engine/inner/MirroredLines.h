#pragma once

#include <engine/inner/MuPDF.h>

namespace rudu::inner {

// Moves the characters of mirrored lines to their positions on the scan. The OCR software Tesseract mirrors lines in
// Hebrew and Arabic, so that they run from right to left.
void unmirrorLines(fz_stext_page& text);

} // namespace rudu::inner
