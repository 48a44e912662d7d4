#include <pdf/PdfRuduDocument.h>

#include <document/SearchQueries.h>
#include <engine/TextSearch.h>
#include <pdf/PdfRuduPage.h>

void PdfRuduDocument::searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
    const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token)
{
    Guard::isNotNullOrEmpty(pattern, "pattern");
    rudu::TextSearch search(*ruduDocument(), pattern, isCaseSensitive, matchWord);
    using Result = rudu::TextSearch::Result;
    int pageNumber = 0;
    // The page of the current match. It is looked up once per page, because edits may change page numbers during the
    // search.
    std::shared_ptr<IPdfPage> page;
    for (Result result = search.run(); result != Result::Done && !token.stop_requested(); result = search.run()) {
        if (result != Result::Found)
            continue;
        const rudu::TextHit& hit = search.hit();
        if (std::exchange(pageNumber, hit.pageNumber) != hit.pageNumber)
            page = findPage(pageNumber);
        if (!page) // deleted during the search
            continue;
        std::vector<Rectangle2D> lines;
        std::ranges::transform(hit.quads, std::back_inserter(lines), &TextQuad2D::bounds);
        found({page, hit.text, hit.ambientText, std::move(lines), hit.ambientStart});
    }
}

std::vector<std::shared_ptr<IPdfPage>> PdfRuduDocument::searchPages(const PageSearchQuery& query)
{
    return query.run(getPages());
}
