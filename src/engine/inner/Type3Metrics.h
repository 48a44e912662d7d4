#pragma once

#include <engine/inner/MuPDF.h>

namespace rudu::inner {

// Corrects the size and the height of characters in Type 3 fonts, based on the bounds of their glyphs. The metrics of
// such fonts may be missing or wrong, as in older papers that were made with TeX.
void fixType3Metrics(fz_stext_page& text);

} // namespace rudu::inner
