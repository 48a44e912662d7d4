#pragma once

#include <QtGlobal>

namespace rudu {

class PDFDoc;

// A file may name one long list or text ten thousand times: it stays small, and whoever reads it fills the memory. So
// many numbers, letters and entries can be read as long as this lives, and as many more as the file has bytes: one that
// is large because somebody has written much is read whole. Behind them all lists and texts are empty.
// Callers hold the document.
class ReadingLimit {
public:
    ReadingLimit(const PDFDoc& document, qint64 most);
    ~ReadingLimit();
    ReadingLimit(const ReadingLimit&) = delete;
    ReadingLimit& operator=(const ReadingLimit&) = delete;

    bool isReached() const;

private:
    const PDFDoc& _document;
    qint64 _rest; // of a wider limit, for later
};

} // namespace rudu
