#include <pdf/PdfRuduBookmark.h>

#include <pdf/NotBuiltYet.h>

PdfRuduBookmark::Ptr PdfRuduBookmark::tryCreate(
    const rudu::Bookmark&, int, std::shared_ptr<IPdfBookmark>, const PdfRuduDocument&)
{
    notBuiltYet();
}

void PdfRuduBookmark::update(const DataBookmark&)
{
    notBuiltYet();
}
