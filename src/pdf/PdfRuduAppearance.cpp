#include <pdf/PdfRuduAppearance.h>

#include <engine/ElementReader.h>
#include <framework/Logger.h>
#include <pdf/AppearanceWriting.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduImage.h>

namespace {

[[noreturn]] void throwElementsUnsupported()
{
    throw InvalidOperationError(QStringLiteral("The drawing of an annotation in a file is read through its document."));
}

} // namespace

PdfRuduAppearance::PdfRuduAppearance(
    const rudu::Obj& stream, std::weak_ptr<const PdfRuduAnnotationBase> annotation, const Rectangle2D& annotationBounds)
    : PdfRuduObjectBase(stream), _annotation(std::move(annotation))
{
    Guard::isTrue(stream.isStream(), QStringLiteral("Objects must be of type e_stream"), "ruduObject");
    _bounds = stream.find("BBox").asRectangle().value_or(Rectangle2D());
    _matrix = stream.find("Matrix").asMatrix().value_or(Matrix2D());
    if (!annotationBounds.isEmpty())
        _matrix = _matrix * _bounds.computeTransformation(annotationBounds, _matrix);
    const rudu::ElementReader reader(stream);
    for (const rudu::Element& element : reader.elements()) {
        _pathCount += element.type == rudu::Element::Type::Path ? 1 : 0;
        _imageCount += element.type == rudu::Element::Type::Image ? 1 : 0;
    }
    if (!reader.failure().isEmpty())
        Logger::write(SeverityLevel::Error, reader.failure());
}

std::shared_ptr<IPdfPage> PdfRuduAppearance::page() const
{
    const auto owner = _annotation.lock();
    return owner ? owner->page() : nullptr;
}

std::shared_ptr<IPdfAnnotation> PdfRuduAppearance::annotation() const
{
    return std::const_pointer_cast<PdfRuduAnnotationBase>(_annotation.lock());
}

std::vector<Path2D> PdfRuduAppearance::paths() const
{
    throwElementsUnsupported();
}

std::vector<std::shared_ptr<const IPdfImage>> PdfRuduAppearance::images() const
{
    throwElementsUnsupported();
}

std::vector<Text2D> PdfRuduAppearance::text() const
{
    throwElementsUnsupported();
}

std::vector<Path2D> PdfRuduAppearance::readPaths() const
{
    std::vector<Path2D> paths;
    const rudu::ElementReader reader(ruduObject());
    for (const rudu::Element& element : reader.elements())
        if (element.type == rudu::Element::Type::Path)
            paths.push_back(RuduExtensions::asPath(element));
    return paths;
}

std::vector<std::shared_ptr<const IPdfImage>> PdfRuduAppearance::readImages() const
{
    std::vector<std::shared_ptr<const IPdfImage>> images;
    const rudu::ElementReader reader(ruduObject());
    for (const rudu::Element& element : reader.elements())
        if (element.type == rudu::Element::Type::Image)
            images.push_back(std::make_shared<PdfRuduImage>(element));
    return images;
}
