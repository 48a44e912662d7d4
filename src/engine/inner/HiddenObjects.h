#pragma once

#include <engine/inner/Context.h>

namespace rudu::inner {

// A file for readers of every age lists its objects in a table, and more of them in a stream. If the table calls these
// free, MuPDF stops looking: pages and fonts are missing, and are gone from the next file. So it gets them from here.
void findHiddenObjects(pdf_document* pdf);

} // namespace rudu::inner
