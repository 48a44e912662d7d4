#pragma once

#include <engine/inner/Context.h>

namespace rudu::inner {

// Finds objects that MuPDF misses in hybrid-reference files. Such files have a cross-reference table for old viewers,
// and list further objects in a stream (/XRefStm). If the table marks these as free, MuPDF ignores the stream: pages
// and fonts are missing, and would be lost when the document is saved.
void readHybridXref(pdf_document* pdf);

} // namespace rudu::inner
