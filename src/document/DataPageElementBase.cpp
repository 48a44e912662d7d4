#include <document/DataPageElementBase.h>

#include <document/DataAnnotationBase.h>
#include <document/DataViewport.h>
#include <geometry/Polygon2D.h>

namespace {

std::shared_ptr<DataPageElementBase> createRecord(
    const std::shared_ptr<IPdfElement>& element, bool deepCopy, bool asCopy)
{
    if (auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(element))
        return DataAnnotationBase::createFrom(annotation, deepCopy, asCopy);
    if (auto viewport = std::dynamic_pointer_cast<IPdfViewport>(element))
        return asCopy ? DataViewport::createCopy(viewport) : DataViewport::createFrom(viewport);
    throw ArgumentError(QStringLiteral("Only annotations and viewports can be copied."), QStringLiteral("element"));
}

} // namespace

DataPageElementBase::DataPageElementBase(const IPdfElement& source)
    : _page(source.page()), _bounds(source.bounds()), _index(source.index())
{
}

std::shared_ptr<DataPageElementBase> DataPageElementBase::createFrom(
    const std::shared_ptr<IPdfElement>& element, bool deepCopy)
{
    return createRecord(element, deepCopy, false);
}

std::shared_ptr<DataPageElementBase> DataPageElementBase::createCopy(
    const std::shared_ptr<IPdfElement>& element, bool deepCopy)
{
    return createRecord(element, deepCopy, true);
}

void DataPageElementBase::transform(const Matrix2D& matrix)
{
    _bounds = _bounds.transform(matrix).bounds();
}
