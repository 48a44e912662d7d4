#pragma once

#include <engine/PDFDoc.h>

namespace rudu {

struct TextHit {
    int pageNumber = 0;
    QString text; // as it stands on the page
    QString ambientText; // with what stands around it
    qsizetype ambientStart = 0; // of the hit in it
    std::vector<TextQuad2D> quads; // one for each line that it touches, in page space
};

// Looks for a text in the whole document, page by page. Spaces and line breaks count alike, a ligature is found by its
// letters, an accented letter also by the plain one, a word that is divided at the end of a line by its whole.
class TextSearch {
public:
    enum class Result { Done, Page, Found };

    TextSearch(PDFDoc& document, const QString& pattern, bool isCaseSensitive, bool matchWord);
    ~TextSearch();
    TextSearch(const TextSearch&) = delete;
    TextSearch& operator=(const TextSearch&) = delete;

    // One step: to the next hit, or to the end of a page without a further one. Between the steps the document is free.
    Result run();
    const TextHit& hit() const { return _hit; } // of the step that answered `Found`

private:
    struct State;
    std::unique_ptr<State> _state;
    TextHit _hit;
};

} // namespace rudu
