#include <pdf/PdfRuduTextReviews.h>

#include <pdf/RuduExtensions.h>

std::shared_ptr<AnnotationValues> PdfRuduTextReviewBase::readValues() const
{
    auto values = std::make_shared<TextReviewValues>();
    readInto(*values);
    const rudu::Annot& annotation = ruduAnnotation();
    for (const TextQuad2D& quad : annotation.quads())
        if (!quad.isEmpty()) // other software may leave empty quads instead of removing them
            values->regions.push_back(RuduExtensions::fromFileOrder(quad));
    if (const auto color = annotation.color())
        values->color = RuduExtensions::toPortable(*color, values->opacity);
    values->strokeThickness = static_cast<float>(annotation.borderWidth());
    return values;
}
