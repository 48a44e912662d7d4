#pragma once

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

// Returns the object numbers of images and other XObjects that are in the resources of these pages and of other pages,
// but are not drawn on these pages. Much software writes a single resource dictionary for all pages.
std::unordered_set<int> undrawnSharedXObjects(const PDFDoc& document, const std::set<int>& pageNumbers);

} // namespace rudu::inner
