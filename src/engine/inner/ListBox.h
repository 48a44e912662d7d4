#pragma once

#include <engine/Field.h>

namespace rudu::inner {

// Generates the appearance of a list box, because MuPDF only supports combo boxes.
void drawListBox(const Field& field);

} // namespace rudu::inner
