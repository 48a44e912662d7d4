#pragma once

#include <engine/inner/Document.h>

#include <forward_list>

namespace rudu::inner {

// Lets MuPDF generate the appearance of an annotation on this page, and stores it in the document. MuPDF supports all
// types except list boxes. It lays out the text, and uses other fonts for characters that the field's font lacks.
void synthesizeAppearance(const Page& page, const Annot& annot);

// When MuPDF loads a page, it generates all missing appearances. For some malformed annotations, this would exhaust the
// memory: squiggly underlines without a height, because the length of a wave is a fraction of the height, and comb
// fields with billions of cells. This object hides the entries in question from MuPDF during its lifetime.
//
// Set `isForDocument` to generate an appearance that is stored in the document. Otherwise, MuPDF must not generate any
// appearance, so annotations without one are hidden, too, and signature fields look signed. If it did, it would replace
// the annotation dictionaries with temporary copies until the next change of the document, and then destroy these
// copies with their direct objects.
class AppearanceSynthesisGuard {
public:
    explicit AppearanceSynthesisGuard(const Page& page, bool isForDocument = false);

private:
    std::forward_list<TemporaryEntry> _temporaryEntries;
};

// Some check boxes draw their check mark with a font that is missing in the resources of the appearance. MuPDF and
// other viewers would show a letter of another font. Returns the completed resources, or null if nothing is missing.
ObjPtr resourcesWithCheckMarkFont(const Obj& form);
void addCheckMarkFont(Obj form); // stores the completed resources in the document

} // namespace rudu::inner
