#pragma once

#include <engine/inner/MuPDF.h>

namespace rudu::inner {

// Fonts whose letters are drawings or pictures may tell neither how large these are nor how high, as those of older
// papers that TeX has made. This gives their letters the size and the height that one sees.
void measureDrawnFonts(fz_stext_page& text);

} // namespace rudu::inner
