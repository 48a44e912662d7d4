#include <pdf/PdfRuduDocument.h>

#include <document/PageStructureArgs.h>
#include <pdf/NotBuiltYet.h>

void PdfRuduDocument::rotatePages(const PagesRotateArgs&)
{
    notBuiltYet();
}

void PdfRuduDocument::deletePages(const PagesDeleteArgs&)
{
    notBuiltYet();
}

void PdfRuduDocument::duplicatePages(const PagesDuplicateArgs&)
{
    notBuiltYet();
}

void PdfRuduDocument::createPages(const PagesAddArgs&)
{
    notBuiltYet();
}

void PdfRuduDocument::importPages(quint32, const std::vector<quint32>&, const std::shared_ptr<IPdfDocument>&)
{
    notBuiltYet();
}

void PdfRuduDocument::reorderPages(const PagesReorderArgs&)
{
    notBuiltYet();
}
