#pragma once

#include <engine/Page.h>

namespace rudu::inner {

// Lets MuPDF draw the appearance of an annotation on this page from its entries, and write it into the document. It
// knows all kinds but list boxes, lays out text, and finds letters that the field's own font does not have.
void makeAppearance(const Page& page, const Annot& annot);

// What turns an annotation on the page before it is painted: notes stay upright on turned pages.
Matrix2D uprightTurn(const Page& page, const Annot& annot);

} // namespace rudu::inner
