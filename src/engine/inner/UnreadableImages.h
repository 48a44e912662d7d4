#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// Makes MuPDF draw a transparent image in place of each image of the page that it cannot load. Otherwise, it would not
// draw the rest of the page. Only changes MuPDF's store, not the document. Returns whether there was such an image.
bool replaceUnreadableImages(const Page& page);

} // namespace rudu::inner
