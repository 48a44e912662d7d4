#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// Puts the page's form fields, which come as the file has them, into the order that the page asks for: by rows, by
// columns, or as the structure of its text has them.
void sortByTabs(const Page& page, std::vector<Annot>& fields);

} // namespace rudu::inner
