#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// Adds an object to the page's resources, and returns its name for use in the page's content. `kind` is "XObject",
// "Font", "ExtGState", … Pages often share their resources, so the page gets its own copy first.
QByteArray addResource(const Page& page, const char* kind, const Obj& object);

// Adds content above that of the page. The new content begins in page space with the default graphics state, whatever
// the page's own content does, and does not affect the rest of the page.
void addContent(const Page& page, const QByteArray& content);

} // namespace rudu::inner
