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
// Set `isForDocument` to generate an appearance that is stored in the document. Otherwise, MuPDF would add its
// appearances to temporary copies of the annotation dictionaries. It returns these copies instead of the originals
// until the next change of the document, and then destroys them with their direct objects. To prevent this, annotations
// without an appearance are hidden, too, and signature fields look signed.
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
