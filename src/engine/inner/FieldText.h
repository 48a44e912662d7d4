#pragma once

#include <engine/Field.h>

namespace rudu::inner {

// Whether MuPDF would draw this text with fonts that stand in no file, or leave letters out. Of a document for archives
// (PDF/A), even Helvetica must stand in the file.
bool needsOwnFonts(const PDFDoc& document, const QString& text);

// The text as MuPDF can draw it in this field: it breaks lines at spaces only, and of a longer word the end is cut off.
QString withBrokenWords(const Annot& widget, const QString& text);

// Writes the text into the picture of an empty text field, combo box or free text, with all fonts that it needs.
void drawOwnText(Annot annot, const QString& text);

// The words of a free text whose letters are mere shapes, where these stand: seen by nobody, but found and copied. Null
// for all others.
Obj wordsBehindShapes(const Annot& annot);

} // namespace rudu::inner
