#include <pdf/PdfRuduDocument.h>

#include <pdf/NotBuiltYet.h>

std::shared_ptr<IPdfBookmark> PdfRuduDocument::add(const std::shared_ptr<IPdfBookmark>&)
{
    notBuiltYet();
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfBookmark>&, const DataBookmark&)
{
    notBuiltYet();
}

void PdfRuduDocument::remove(const std::shared_ptr<IPdfBookmark>&)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<IPdfBookmark>> PdfRuduDocument::searchBookmarks(const std::shared_ptr<IPdfBookmark>&)
{
    notBuiltYet();
}
