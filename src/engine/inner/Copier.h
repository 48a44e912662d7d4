#pragma once

#include <engine/inner/Document.h>

#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace rudu::inner {

// Copies objects with everything they lead to, into another document or within one. Where a copy leads to a page, it
// leads to that page's copy, if there is one.
class Copier {
public:
    Copier(const PDFDoc& source, PDFDoc& target);

    void replacePage(const Page& original, const Page& copy);
    // These objects have no copy, whoever names them.
    void leaveOut(std::unordered_set<int> numbers) { _leftOut = std::move(numbers); }

    // Pictures, fonts and other heavy things are shared by all copies; within one document they are the original ones.
    Obj copyShared(const Obj& original) { return copy(original, _shared); }
    Obj sharedCopy(const Obj& original) const { return find(original, _shared); } // null before it was copied
    // Everything that may be edited later is a copy for this one owner.
    Obj copyOwned(const Obj& original) { return copy(original, _owned); }
    void beginNextOwner();
    // What the copy of this object is, for the present owner; null before it was copied.
    Obj ownedCopy(const Obj& original) const;
    Obj beginOwnedCopy(const Obj& original); // an empty dictionary, for what the caller takes over
    void leadToCopy(const Page& original, const Page& copy); // from now on, where a page has several

private:
    using Copies = std::unordered_map<int, ObjHold>; // by the original's number

    Obj copy(const Obj& original, Copies& copies);
    Obj find(const Obj& original, const Copies& copies) const;
    ObjHold copyValue(pdf_obj* original, Copies& copies, int depth = 0);
    ObjHold copyReference(pdf_obj* original, Copies& copies);
    void copyContent(int original, pdf_obj* copy, Copies& copies);
    bool isHeavy(pdf_obj* object) const;
    bool isField(pdf_obj* object) const;

    const PDFDoc& _source;
    PDFDoc& _target;
    bool _isSameDocument;
    std::unordered_set<int> _leftOut;
    Copies _pages;
    Copies _shared;
    Copies _owned;
    // Form fields that others name, as buttons do that empty them. They stay empty unless they are copied themselves:
    // their answers may stand on pages that nobody has chosen.
    std::unordered_set<int> _awaited;
    // Objects whose content is still to be copied: long chains of references would exhaust the stack.
    struct Task {
        int original;
        pdf_obj* copy;
        Copies* copies;
    };
    std::vector<Task> _open;
    std::vector<pdf_obj*> _newStreams;
};

} // namespace rudu::inner
