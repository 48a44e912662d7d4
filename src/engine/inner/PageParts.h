#pragma once

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

// Many programs write one list of pictures, and of whatever else is painted by name, for all pages. Answers those that
// these pages have in it only because others do, by object number.
std::unordered_set<int> partsOfOthers(const PDFDoc& document, const std::set<int>& pageNumbers);

} // namespace rudu::inner
