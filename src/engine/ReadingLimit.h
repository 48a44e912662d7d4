#pragma once

#include <QtGlobal>

namespace rudu {

class PDFDoc;

// Limits how much can be read from a document while this object exists. A small file can refer to the same long array
// or string ten thousand times, which would exhaust the memory. The limit is `maxNumbers` numbers or entries, plus one
// for each byte of the file, so that large documents are read completely. Once it is reached, all arrays and strings
// are empty. The caller must hold the document's mutex.
class ReadingLimit {
public:
    ReadingLimit(const PDFDoc& document, qint64 maxNumbers);
    ~ReadingLimit();
    ReadingLimit(const ReadingLimit&) = delete;
    ReadingLimit& operator=(const ReadingLimit&) = delete;

    bool isReached() const;

private:
    const PDFDoc& _document;
    qint64 _outerRemainder; // part of the document's reading budget that is withheld until destruction
};

} // namespace rudu
