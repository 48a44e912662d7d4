#include <pdf/PdfRuduDocument.h>

#include <pdf/DocumentChanges.h>
#include <pdf/NotBuiltYet.h>

void PdfRuduDocument::modifyLinePoints(const std::shared_ptr<IPdfLine>&, const Line2D&)
{
    notBuiltYet();
}

void PdfRuduDocument::modifyShape(const std::shared_ptr<IPdfPolygon>&, const Polygon2D&)
{
    notBuiltYet();
}

void PdfRuduDocument::remove(const std::shared_ptr<IPdfAnnotation>&)
{
    notBuiltYet();
}

void PdfRuduDocument::update(const std::vector<std::shared_ptr<DataAnnotationBase>>&)
{
    notBuiltYet();
}

std::vector<Path2D> PdfRuduDocument::getPaths(const std::shared_ptr<const IPdfAppearance>&)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<const IPdfImage>> PdfRuduDocument::getImages(const std::shared_ptr<const IPdfAppearance>&)
{
    notBuiltYet();
}

PdfRuduDocument::Elements PdfRuduDocument::addElements(const Elements&)
{
    notBuiltYet();
}

void PdfRuduDocument::attachElements(const Elements&)
{
    notBuiltYet();
}

void PdfRuduDocument::detachElements(const Elements&)
{
    notBuiltYet();
}

void PdfRuduDocument::moveElements(const std::vector<ElementMoveRequest>&)
{
    notBuiltYet();
}

void PdfRuduDocument::transformElements(const Elements&, const Matrix2D&)
{
    notBuiltYet();
}

void PdfRuduDocument::updateElements(const std::vector<std::shared_ptr<DataPageElementBase>>&)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<const IAnnotEditArgs>> PdfRuduDocument::editAnnots(
    const std::vector<std::shared_ptr<const IAnnotEditArgs>>&)
{
    notBuiltYet();
}
