#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// Sorts form fields in the tab order that the page specifies (/Tabs): by rows, by columns or by the structure tree.
// `fields` must be in the order of the file, which is kept if the page specifies no tab order.
void sortByTabOrder(const Page& page, std::vector<Annot>& fields);

} // namespace rudu::inner
