#pragma once

#include <engine/Field.h>
#include <engine/PDFDoc.h>

namespace rudu::inner {

// Whether the appearance of the field shows its value as text. True for text and choice fields.
bool showsValue(const Field& field);

// Whether this program must generate the appearance of an annotation: if the file contains none, and for text and
// choice fields also if the form sets /NeedAppearances. Always true for password fields, because their appearance in
// the file may show asterisks although the file contains no password.
bool needsGeneratedAppearance(const Annot& annot);
void generateAppearance(const Page& page, const Annot& annot);

// Generates appearances for copies of annotations in a temporary document, so that the original document does not
// change.
class ScratchPage {
public:
    // Copies the annotation to `page`, and generates the appearance of the copy. The next call replaces the copy.
    Annot drawCopy(const Annot& original);
    const Page& page() const { return _page; }

private:
    std::shared_ptr<PDFDoc> _document; // created on first use
    Page _page;
};

} // namespace rudu::inner
