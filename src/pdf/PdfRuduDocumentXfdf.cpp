#include <pdf/PdfRuduDocument.h>

#include <pdf/NotBuiltYet.h>

QString PdfRuduDocument::exportXfdf()
{
    notBuiltYet();
}

void PdfRuduDocument::importXfdf(const QString&)
{
    notBuiltYet();
}
