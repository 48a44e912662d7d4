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
    std::shared_ptr<IPdfPage> page; // all hits of a page have the one that it was when it was read
    for (Result result = search.run(); result != Result::Done && !token.stop_requested(); result = search.run()) {
        if (result != Result::Found)
            continue;
        const rudu::TextHit& hit = search.hit();
        if (std::exchange(pageNumber, hit.pageNumber) != hit.pageNumber)
            page = findPage(pageNumber);
        if (!page) // it was deleted meanwhile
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
