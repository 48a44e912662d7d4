#include <document/AnnotEditArgs.h>

#include <document/IPdfPage.h>

namespace {

template <class TArgs> std::shared_ptr<TArgs> create(const IPdfAnnotation& annotation)
{
    return std::make_shared<TArgs>(annotation.page()->pageNumber(), annotation.index());
}

} // namespace

std::shared_ptr<PdfRectangleEditArgs> createEditArgs(const IPdfRectangle& annotation)
{
    return create<PdfRectangleEditArgs>(annotation);
}

std::shared_ptr<PdfEllipseEditArgs> createEditArgs(const IPdfEllipse& annotation)
{
    return create<PdfEllipseEditArgs>(annotation);
}

std::shared_ptr<PdfLineEditArgs> createEditArgs(const IPdfLine& annotation)
{
    return create<PdfLineEditArgs>(annotation);
}

std::shared_ptr<PdfPolygonEditArgs> createEditArgs(const IPdfPolygon& annotation)
{
    return create<PdfPolygonEditArgs>(annotation);
}

std::shared_ptr<PdfPathEditArgs> createEditArgs(const IPdfPath& annotation)
{
    return create<PdfPathEditArgs>(annotation);
}

std::shared_ptr<PdfFreeTextEditArgs> createEditArgs(const IPdfFreeText& annotation)
{
    return create<PdfFreeTextEditArgs>(annotation);
}
