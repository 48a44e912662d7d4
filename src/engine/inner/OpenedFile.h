#pragma once

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

// The user's file as it was when it was opened, even if the program was restarted since then. In that case, the
// document was opened from a working copy, which begins with the bytes of the user's file. The caller locks the
// document.
class OpenedFile {
public:
    explicit OpenedFile(const PDFDoc& document);

    // Whether `size` and `xref` are known. Early versions of this program did not store them in the working copy, and
    // they are not reliable if other software has written to the working copy.
    bool isKnown() const { return _isKnown; }
    qint64 size() const { return _size; }
    qint64 xref() const { return _xref; } // offset of the file's latest cross-reference section (`startxref`)
    int objectCount() const;

    std::set<int> changedObjects() const; // numbers of objects that were added or changed after opening
    std::set<int> objectsAfter(qint64 offset) const; // numbers of objects after this offset, except in object streams
    bool hasObject(int number) const;
    bool isPreserved(int number) const; // whether the document still contains all information of this object
    bool hasSamePages() const; // whether the order, rotation and /Contents of all pages are unchanged

private:
    const PDFDoc& _document;
    const State& _state;
    int _section = 0; // index of the file's latest cross-reference section; lower indices are later changes
    bool _isKnown = true;
    qint64 _size;
    qint64 _xref;
};

} // namespace rudu::inner
