#include <pdf/PdfRuduDocument.h>

#include <pdf/NotBuiltYet.h>

Task<> PdfRuduDocument::print(std::function<void()>)
{
    notBuiltYet();
}
