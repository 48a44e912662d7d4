#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// MuPDF stops drawing the content of a page at an image that it cannot load. This puts a transparent image into MuPDF's
// store for each such image of the page, so that the rest is drawn, too. The document does not change. Returns whether
// there was such an image.
bool replaceUnreadableImages(const Page& page);

} // namespace rudu::inner
