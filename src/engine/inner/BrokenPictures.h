#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// MuPDF leaves out everything that follows a picture which it cannot read. This lets it find an invisible one in the
// place of each such picture of the page, and answers whether there was any. Nothing of the document changes.
bool coverBrokenPictures(const Page& page);

} // namespace rudu::inner
