#include <pdf/PdfRuduDocument.h>

#include <document/MarkupHistory.h>
#include <pdf/NotBuiltYet.h>

MarkupHistoryData PdfRuduDocument::getMarkupHistory(const MarkupHistoryFilters&, std::stop_token)
{
    notBuiltYet();
}
