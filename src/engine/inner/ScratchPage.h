#pragma once

#include <engine/Field.h>
#include <engine/PDFDoc.h>

namespace rudu::inner {

bool showsValue(const Field& field); // whether its appearance shows the value as text, unlike that of a check box

// Whether this program has to generate the appearance of an annotation, because the file has none, or marks those of
// its form as outdated (/NeedAppearances). Always true for password fields, because their appearance in the file may
// show characters although the file contains no password.
bool needsGeneratedAppearance(const Annot& annot);
void generateAppearance(const Page& page, const Annot& annot);

// Generates appearances for copies of annotations in a temporary document, so that the original document does not
// change.
class ScratchPage {
public:
    // Returns the copy. It is the only annotation on the page, and is replaced by the next call.
    Annot drawCopy(const Annot& original);
    const Page& page() const { return _page; }

private:
    std::shared_ptr<PDFDoc> _document; // created on first use
    Page _page;
};

} // namespace rudu::inner
