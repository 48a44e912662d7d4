#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// Makes the object usable in the page's content and answers the name for it. `kind` is "XObject", "Font", "ExtGState",
// … Pages often share their resources: this page gets its own first.
QByteArray addResource(const Page& page, const char* kind, const Obj& object);

enum class Layer { Below, Above };

// Adds a piece of content to what the page paints. It begins in page space with the usual state, whatever the rest of
// the page does, and leaves nothing behind.
void addContent(const Page& page, const QByteArray& content, Layer layer);

} // namespace rudu::inner
