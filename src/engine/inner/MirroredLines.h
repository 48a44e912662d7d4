#pragma once

#include <engine/inner/MuPDF.h>

namespace rudu::inner {

// The OCR software Tesseract mirrors lines in Hebrew and Arabic, so that they run from right to left. This reverts
// that, so that the characters are at their positions on the scan.
void unmirrorLines(fz_stext_page& text);

} // namespace rudu::inner
