#pragma once

#include <engine/inner/MuPDF.h>

namespace rudu::inner {

// Tesseract turns the lines of a page in Hebrew or Arabic over, so that they run the way one reads them. This puts them
// upright again: their letters then lie where one sees them on the scan.
void turnBackLines(fz_stext_page& text);

} // namespace rudu::inner
