#pragma once

#include <engine/inner/Document.h>

#include <forward_list>

namespace rudu::inner {

// Lets MuPDF draw the appearance of an annotation on this page from its entries, and write it into the document. It
// knows all kinds but list boxes, lays out text, and finds letters that the field's own font does not have.
void makeAppearance(const Page& page, const Annot& annot);

// MuPDF draws by itself what has no appearance, whenever it loads a page or draws another annotation there. Each wave
// under a text is a part of the text's height wide: without a height, waves fill the memory. So do cells for two
// billion letters. MuPDF sees neither the places of such texts nor such cells as long as this object lives.
//
// Nor does it see annotations without an appearance, and it takes fields for signed: what it drew for its own use would
// hide the drawing of a field, and be half forgotten. Unless `isForDocument`: then the drawing is meant to stay.
class WithoutEndlessDrawings {
public:
    explicit WithoutEndlessDrawings(const Page& page, bool isForDocument = false);

private:
    std::forward_list<LentEntry> _lent;
};

// The resources of a ticked box whose drawing names a font for the tick, but does not have it: MuPDF and others would
// take a letter of any other font. Null when nothing is missing.
ObjHold resourcesWithTick(const Obj& form);
void mendTick(Obj form); // the same for good

} // namespace rudu::inner
