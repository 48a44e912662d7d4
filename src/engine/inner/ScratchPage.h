#pragma once

#include <engine/Field.h>
#include <engine/PDFDoc.h>

namespace rudu::inner {

bool showsValue(const Field& field); // as a text; check boxes have pictures for their states

// Other programs leave it to the reader to draw some annotations: they give them no appearance, or say that the form's
// are out of date. And nobody is to take a password field for filled in that has no value.
bool isLeftToReader(const Annot& annot);
void drawForReader(const Page& page, const Annot& annot);

// Draws copies of such annotations, in a document of its own: the one that they are from stays as it is.
class ScratchPage {
public:
    // The only annotation on the page until the next one comes.
    Annot drawCopy(const Annot& original);
    const Page& page() const { return _page; }

private:
    std::shared_ptr<PDFDoc> _document; // none until there is something to draw
    Page _page;
};

} // namespace rudu::inner
