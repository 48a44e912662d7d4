#include <pdf/PdfRuduAnnotationBase.h>

#include <pdf/NotBuiltYet.h>

PdfRuduAnnotationBase::Ptr PdfRuduAnnotationBase::createFrom(
    const rudu::Annot&, const std::shared_ptr<PdfRuduPage>&, int)
{
    notBuiltYet();
}
