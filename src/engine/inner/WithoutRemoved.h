#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// As long as this lives, what was taken off its place counts as null, with the caller's lock. Bookmarks, links and the
// structure of the text go on naming it, but no file may have it, nor what that structure says of removed pages alone.
class WithoutRemoved {
public:
    explicit WithoutRemoved(const PDFDoc& document);
    ~WithoutRemoved();
    // For a file that is written whole: no reference leads to what is not there, because a new object could get its
    // number. In a plain list of objects there is not even null: not every reader expects it. All of them come back,
    // also those that an earlier run has left.
    void dropReferences();

private:
    void dropReferencesIn(pdf_obj* object, int depth = 0);

    pdf_document* _pdf;
    struct Hidden {
        char type;
        unsigned short generation;
        pdf_obj* object;
        fz_buffer* stream; // odd files have form fields that are streams
        int64_t streamOffset;
    };
    std::unordered_map<int, Hidden> _hidden;
    struct Reference {
        ObjHold holder;
        ObjHold key; // none in a list
        int index;
        ObjHold reference;
        bool isTakenOut;
    };
    std::vector<Reference> _references;
};

} // namespace rudu::inner
