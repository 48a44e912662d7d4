#pragma once

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

// The user's file as it was opened, also when that was before a restart: then the document was opened from a working
// copy, which begins with that file. Its owner holds the document's lock.
class OpenedFile {
public:
    explicit OpenedFile(const PDFDoc& document);

    // A working copy of an early version does not tell where the file ends, nor does one that another program has
    // written into.
    bool isKnown() const { return _isKnown; }
    qint64 size() const { return _size; }
    qint64 xref() const { return _xref; } // its `startxref`
    int objectCount() const;

    std::set<int> laterObjects() const; // that were written or edited since, by number
    std::set<int> objectsBehind(qint64 offset) const; // that the file has there, without packed ones
    bool hasObject(int number) const;
    bool isStillTold(int number) const; // whether the document tells all that this object of the file said
    bool hasSamePages() const; // but for their annotations

private:
    const PDFDoc& _document;
    const State& _state;
    int _section = 0; // its latest one; those of the document begin with the latest
    bool _isKnown = true;
    qint64 _size;
    qint64 _xref;
};

} // namespace rudu::inner
