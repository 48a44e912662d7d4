#include <pdf/PdfRuduAnnotationBase.h>

#include <pdf/NotBuiltYet.h>
#include <pdf/PdfRuduAppearance.h>

PdfRuduAnnotationBase::Ptr PdfRuduAnnotationBase::createFrom(
    const rudu::Annot&, const std::shared_ptr<PdfRuduPage>&, int)
{
    notBuiltYet();
}

std::shared_ptr<IPdfAppearance> PdfRuduAnnotationBase::appearance() const
{
    return _values.get()->appearance;
}

Angle PdfRuduAnnotationBase::rotation() const
{
    notBuiltYet();
}

bool PdfRuduAnnotationBase::hitTest(const Point2D&) const
{
    notBuiltYet();
}

bool PdfRuduAnnotationBase::hitTest(const Line2D&) const
{
    notBuiltYet();
}

bool PdfRuduAnnotationBase::hitTest(const Rectangle2D&) const
{
    notBuiltYet();
}

bool PdfRuduAnnotationBase::hitTest(const Circle2D&) const
{
    notBuiltYet();
}

void PdfRuduAnnotationBase::updateBounds(const Rectangle2D&)
{
    notBuiltYet();
}

void PdfRuduAnnotationBase::transform(const Matrix2D&)
{
    notBuiltYet();
}

void PdfRuduAnnotationBase::update(const std::shared_ptr<DataPageElementBase>&)
{
    notBuiltYet();
}

std::shared_ptr<IAnnotEditArgs> PdfRuduAnnotationBase::edit(const IAnnotEditArgs&)
{
    notBuiltYet();
}

DataAppearance::Ptr PdfRuduAnnotationBase::buildAppearance() const
{
    notBuiltYet();
}
