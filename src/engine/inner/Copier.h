#pragma once

#include <engine/inner/Document.h>

#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace rudu::inner {

// Copies objects, and all objects that they refer to, into another document or within the same one. References to
// copied pages become references to the copies.
class Copier {
public:
    Copier(const PDFDoc& source, PDFDoc& target);

    void replacePage(const Page& original, const Page& copy);
    // Excludes objects from copying. References to them are dropped.
    void exclude(std::unordered_set<int> numbers) { _excluded = std::move(numbers); }

    // Copies an object once for all owners. An owner is a group of copied pages, see `PageCopies`.
    Obj copyShared(const Obj& original) { return copy(original, _shared); }
    Obj sharedCopy(const Obj& original) const { return find(original, _shared); } // null if it was not copied
    // Copies an object for the current owner only, because it may be edited later. Images, fonts and other large
    // objects are still copied only once for all owners, and not at all within the same document.
    Obj copyOwned(const Obj& original) { return copy(original, _owned); }
    void beginNextOwner();
    // Returns the current owner's copy of this object, or null if it was not copied.
    Obj ownedCopy(const Obj& original) const;
    Obj beginOwnedCopy(const Obj& original); // returns an empty dictionary that the caller fills
    void selectPageCopy(const Page& original, const Page& copy); // later references to `original` will lead to `copy`

private:
    using Copies = std::unordered_map<int, ObjPtr>; // by object number of the original

    Obj copy(const Obj& original, Copies& copies);
    Obj find(const Obj& original, const Copies& copies) const;
    ObjPtr copyValue(pdf_obj* original, Copies& copies, int depth = 0);
    ObjPtr copyReference(pdf_obj* original, Copies& copies);
    void copyContent(int original, pdf_obj* copy, Copies& copies);
    bool isShareable(pdf_obj* object) const;
    bool isField(pdf_obj* object) const;

    const PDFDoc& _source;
    PDFDoc& _target;
    bool _isSameDocument;
    std::unordered_set<int> _excluded;
    Copies _pages;
    Copies _shared;
    Copies _owned;
    // Form fields to which a copied object refers. A reset button, for example, refers to the fields that it resets.
    // The copies of these fields are empty dictionaries unless the fields are copied themselves, because their values
    // may belong to pages that are not copied.
    std::unordered_set<int> _placeholderFields;
    // Objects whose content is not copied yet. A recursive copy would exhaust the stack for long chains of references.
    struct Task {
        int original;
        pdf_obj* copy;
        Copies* copies;
    };
    std::vector<Task> _pending;
    std::vector<pdf_obj*> _newStreams;
};

} // namespace rudu::inner
