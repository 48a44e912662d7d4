#pragma once

#include <engine/Field.h>

namespace rudu::inner {

// Whether the text needs embedded fonts. For characters outside of Windows-1252, MuPDF uses fonts that are not
// embedded, or omits the characters. In PDF/A documents, all fonts must be embedded, even Helvetica.
bool needsEmbeddedFonts(const PDFDoc& document, const QString& text);

// Adds line breaks if a word is too long for the field. MuPDF wraps lines at spaces only, and would cut off the end of
// the word.
QString wrapLongWords(const Annot& widget, const QString& text);

// Adds the text to the appearance of an empty text field, combo box or free text annotation, and embeds all fonts that
// it needs.
void drawEmbeddedText(Annot annot, const QString& text);

// For a free text annotation whose characters are drawn as paths, returns a form XObject with the same text in
// invisible characters, so that it can be found and copied. Returns null for all other annotations.
Obj invisibleTextOf(const Annot& annot);

} // namespace rudu::inner
