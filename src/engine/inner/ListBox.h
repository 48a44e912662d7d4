#pragma once

#include <engine/Field.h>

namespace rudu::inner {

// The picture of a choice that shows several options at once: MuPDF draws only those that open.
void drawListBox(const Field& field);

} // namespace rudu::inner
