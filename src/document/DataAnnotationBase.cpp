#include <document/DataAnnotationBase.h>

#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>

#include <QUuid>

namespace {

template <class TRecord, class TInterface>
std::shared_ptr<DataAnnotationBase> copyAs(const std::shared_ptr<IPdfAnnotation>& annotation, bool populateElements)
{
    return std::make_shared<TRecord>(std::dynamic_pointer_cast<TInterface>(annotation), populateElements);
}

std::shared_ptr<DataAnnotationBase> copy(const std::shared_ptr<IPdfAnnotation>& annotation, bool populateElements)
{
    switch (annotation->type()) {
    case PdfAnnotationType::Rectangle:
        return copyAs<DataRectangle, IPdfRectangle>(annotation, populateElements);
    case PdfAnnotationType::Ellipse:
        return copyAs<DataEllipse, IPdfEllipse>(annotation, populateElements);
    case PdfAnnotationType::Line:
        return copyAs<DataLine, IPdfLine>(annotation, populateElements);
    case PdfAnnotationType::TextHighlight:
        return copyAs<DataTextHighlight, IPdfTextHighlight>(annotation, populateElements);
    case PdfAnnotationType::TextUnderline:
        return copyAs<DataTextUnderline, IPdfTextUnderline>(annotation, populateElements);
    case PdfAnnotationType::TextStrikeout:
        return copyAs<DataTextStrikeout, IPdfTextStrikeout>(annotation, populateElements);
    case PdfAnnotationType::TextSquiggly:
        return copyAs<DataTextSquiggly, IPdfTextSquiggly>(annotation, populateElements);
    case PdfAnnotationType::Polygon:
        return copyAs<DataPolygon, IPdfPolygon>(annotation, populateElements);
    case PdfAnnotationType::Path:
        return copyAs<DataPath, IPdfPath>(annotation, populateElements);
    case PdfAnnotationType::FreeText:
        return copyAs<DataFreeText, IPdfFreeText>(annotation, populateElements);
    case PdfAnnotationType::Note:
        return copyAs<DataNote, IPdfNote>(annotation, populateElements);
    case PdfAnnotationType::Unknown:
    case PdfAnnotationType::Link:
    case PdfAnnotationType::WidgetCheckBox:
    case PdfAnnotationType::WidgetTextBox:
    case PdfAnnotationType::WidgetComboBox:
    case PdfAnnotationType::WidgetRadioButton:
    case PdfAnnotationType::WidgetSignature:
        break;
    }
    throw ArgumentError(
        QStringLiteral("There are no records of this kind of annotation."), QStringLiteral("annotation"));
}

QString createId()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

[[noreturn]] void throwHitTestUnsupported()
{
    throw InvalidOperationError(QStringLiteral("A record cannot be hit: ask the annotation in the document."));
}

} // namespace

std::shared_ptr<DataAnnotationBase> DataAnnotationBase::createFrom(
    const std::shared_ptr<IPdfAnnotation>& annotation, bool populateElements, bool asCopy)
{
    auto record = copy(annotation, populateElements);
    if (asCopy)
        record->setId(createId());
    return record;
}

DataAnnotationBase::DataAnnotationBase() : _id(createId()), _dateCreated(QDateTime::currentDateTimeUtc()) { }

DataAnnotationBase::DataAnnotationBase(const std::shared_ptr<IPdfAnnotation>& source, bool populateElements)
    : DataPageElementBase(*source), _id(source->id()), _dateCreated(source->dateCreated()),
      _dateModified(source->dateModified()), _contents(source->contents()), _associatedAnnotation(source)
{
    if (auto appearance = source->appearance())
        _appearance = std::make_shared<DataAppearance>(std::move(appearance), populateElements);
}

Angle DataAnnotationBase::rotation() const
{
    return _appearance ? _appearance->matrix().rotation() : Angle();
}

void DataAnnotationBase::transform(const Matrix2D& matrix)
{
    transformContent(matrix);
    if (!_appearance || _appearance->bounds().isEmpty()) {
        const Rectangle2D content = computeContentBounds();
        if (content.isEmpty())
            DataPageElementBase::transform(matrix);
        else
            setBounds(content);
        return;
    }

    // Viewers scale and move the appearance so that its transformed bounding box fills the annotation's bounds (ISO
    // 32000-1, 12.5.5). The matrix must include this implicit transformation before the new one is added.
    const Rectangle2D box = _appearance->bounds().transform(_appearance->matrix()).bounds();
    const Matrix2D toPage = bounds().isEmpty() ? Matrix2D() : box.computeTransformation(bounds());
    _appearance->setMatrix(_appearance->matrix() * toPage * matrix);
    setBounds(_appearance->bounds().transform(_appearance->matrix()).bounds());
}

bool DataAnnotationBase::hitTest(const Point2D&) const
{
    throwHitTestUnsupported();
}

bool DataAnnotationBase::hitTest(const Line2D&) const
{
    throwHitTestUnsupported();
}

bool DataAnnotationBase::hitTest(const Rectangle2D&) const
{
    throwHitTestUnsupported();
}

bool DataAnnotationBase::hitTest(const Circle2D&) const
{
    throwHitTestUnsupported();
}

DataMarkupBase::DataMarkupBase(const std::shared_ptr<IPdfMarkup>& source, bool populateElements)
    : DataAnnotationBase(source, populateElements), _author(source->author()), _opacity(source->opacity())
{
}
