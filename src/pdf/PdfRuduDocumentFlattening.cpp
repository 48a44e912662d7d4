#include <pdf/PdfRuduDocument.h>

#include <pdf/NotBuiltYet.h>

std::vector<std::shared_ptr<IPdfAnnotation>> PdfRuduDocument::clearAnnotations(const std::set<quint32>&)
{
    notBuiltYet();
}

void PdfRuduDocument::flattenAnnotations(const std::set<quint32>&, bool)
{
    notBuiltYet();
}

void PdfRuduDocument::flattenAnnotations(const std::vector<std::shared_ptr<IPdfAnnotation>>&)
{
    notBuiltYet();
}
