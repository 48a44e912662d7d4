#pragma once

#include <engine/Field.h>

namespace rudu::inner {

// Whether MuPDF would draw this text with fonts that stand in no file, or leave letters out.
bool needsOwnFonts(const QString& text);

// Writes the text into the picture of an empty text field or combo box, with all fonts that it needs.
void drawFieldText(const Field& field, const QString& text);

} // namespace rudu::inner
