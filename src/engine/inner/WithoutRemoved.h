#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

// Makes references to removed pages and annotations resolve to null during its lifetime. Bookmarks, links and the
// structure tree still refer to these objects, but they must not be written to a file. The same applies to structure
// elements that only describe removed pages. The caller locks the document.
class WithoutRemoved {
public:
    explicit WithoutRemoved(const PDFDoc& document);
    ~WithoutRemoved();
    // Replaces references to missing objects with null, until this object is destroyed. This is necessary for a
    // complete file, because a new object could get the number of a missing one. If an array contains only references,
    // removes those to missing objects instead, because some viewers do not expect null there.
    void dropReferences();

private:
    void dropReferencesIn(pdf_obj* object, int depth = 0);

    pdf_document* _pdf;
    struct Hidden {
        char type;
        unsigned short generation;
        pdf_obj* object;
        fz_buffer* stream; // null for most objects, but in some files, form fields are streams
        int64_t streamOffset;
    };
    std::unordered_map<int, Hidden> _hidden;
    struct Reference {
        ObjPtr container;
        ObjPtr key; // null if the container is an array
        int index;
        ObjPtr reference;
        bool isRemovedFromArray;
    };
    std::vector<Reference> _references;
};

} // namespace rudu::inner
