#include <pdf/PdfRuduDocument.h>

#include <document/SearchQueries.h>
#include <pdf/NotBuiltYet.h>

void PdfRuduDocument::searchText(
    const QString&, bool, bool, const std::function<void(const DocumentSearchResult&)>&, std::stop_token)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<IPdfPage>> PdfRuduDocument::searchPages(const PageSearchQuery&)
{
    notBuiltYet();
}
