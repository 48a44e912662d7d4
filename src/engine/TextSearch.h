#pragma once

#include <engine/PDFDoc.h>

#include <deque>

namespace rudu {

struct TextHit {
    int pageNumber = 0;
    QString text; // as on the page
    QString ambientText; // the match with surrounding text
    qsizetype ambientStart = 0; // index of the match in `ambientText`
    std::vector<TextQuad2D> quads; // one for each line of the match, in page space
};

// Searches the whole document for a text, page by page. Line breaks match spaces, letters match ligatures, plain
// letters match accented ones, and whole words match words that are hyphenated at the end of a line.
class TextSearch {
public:
    enum class Result { Done, Page, Found };

    TextSearch(PDFDoc& document, const QString& pattern, bool isCaseSensitive, bool matchWord);

    // Searches up to the next match, or to the end of a page without one. The document's mutex is not held between the
    // calls.
    Result run();
    const TextHit& hit() const { return _hit; } // valid after `run` has returned `Found`

private:
    const std::shared_ptr<PDFDoc> _document;
    const Qt::CaseSensitivity _sensitivity;
    const bool _matchWord;
    QString _pattern;
    int _pageNumber = 0;
    std::deque<TextHit> _hits; // remaining matches on the current page
    TextHit _hit;
};

} // namespace rudu
