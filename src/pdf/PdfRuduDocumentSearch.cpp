#include <pdf/PdfRuduDocument.h>

#include <document/SearchQueries.h>
#include <engine/TextSearch.h>

void PdfRuduDocument::searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
    const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token)
{
    Guard::isNotNullOrEmpty(pattern, "pattern");
    rudu::TextSearch search(*ruduDocument(), pattern, isCaseSensitive, matchWord);
    using Result = rudu::TextSearch::Result;
    for (Result result = search.run(); result != Result::Done && !token.stop_requested(); result = search.run()) {
        if (result != Result::Found)
            continue;
        const rudu::TextHit& hit = search.hit();
        found({quint32(hit.pageNumber), hit.text, hit.ambientText, hit.quads.front().bounds()});
    }
}

std::vector<std::shared_ptr<IPdfPage>> PdfRuduDocument::searchPages(const PageSearchQuery& query)
{
    return query.run(getPages());
}
