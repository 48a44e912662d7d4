#pragma once

#include <engine/inner/Document.h>

#include <forward_list>

namespace rudu::inner {

// Lets MuPDF generate the appearance of an annotation on this page, and stores it in the document. MuPDF supports all
// types except list boxes. It lays out the text, and uses fallback fonts for characters that the field's font lacks.
void synthesizeAppearance(const Page& page, const Annot& annot);

// RAII guard that hides entries of malformed annotations from MuPDF. When MuPDF loads a page, it generates all missing
// appearances. Some annotations would then exhaust the memory: squiggly underlines without a height, because the length
// of a wave is a fraction of the height, and comb fields with billions of cells.
//
// Set `isForDocument` to generate an appearance that is stored in the document. Otherwise, the guard prevents MuPDF
// from generating any appearance: it also hides annotations without one, and makes signature fields look signed. This
// is necessary because MuPDF would replace the annotation dictionaries with temporary copies, and destroy these,
// together with their direct objects, at the next change of the document.
class AppearanceSynthesisGuard {
public:
    explicit AppearanceSynthesisGuard(const Page& page, bool isForDocument = false);

private:
    std::forward_list<TemporaryEntry> _temporaryEntries;
};

// Returns the resources of a check box's appearance, completed with the font of the check mark, or null if no font is
// missing. Some files lack this font, so that MuPDF and other viewers would show a letter instead of the check mark.
ObjPtr resourcesWithCheckMarkFont(const Obj& form);
void addCheckMarkFont(Obj form); // replaces the resources of `form` with the completed ones

} // namespace rudu::inner
