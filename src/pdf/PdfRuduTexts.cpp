#include <pdf/PdfRuduTexts.h>

#include <geometry/Polygon2D.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/RuduExtensions.h>

namespace {

constexpr double usualFontSize = 12; // for files that leave it to the reader

} // namespace

struct PdfRuduFreeText::Values : MarkupValues {
    UFloat fontSize;
    ColorComponents foreground;
    PageRotation turn; // of the page on which the text is upright
};

std::shared_ptr<AnnotationValues> PdfRuduFreeText::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const auto style = ruduAnnotation().defaultAppearance().value_or(rudu::DefaultAppearance());
    values->fontSize = static_cast<float>(style.fontSize > 0 ? style.fontSize : usualFontSize);
    values->foreground = RuduExtensions::toPortable(style.fill, values->opacity);
    if (values->foreground.isTransparent())
        values->foreground = ColorPalette::black;
    const int degrees = ruduObject().find("Rotate").asInt().value_or(0);
    values->turn = PageRotation((degrees / 90 % 4 + 4) % 4 * 90);
    return values;
}

UFloat PdfRuduFreeText::fontSize() const
{
    return values<Values>()->fontSize;
}

ColorComponents PdfRuduFreeText::foreground() const
{
    return values<Values>()->foreground;
}

std::shared_ptr<IAnnotEditArgs> PdfRuduFreeText::edit(const IAnnotEditArgs& args)
{
    const auto previous = createEditArgs(*this);
    const auto& wanted = editArgsFor(*previous, args);
    const UFloat size = static_cast<float>(wanted.fontSize.value_or(fontSize()));
    const ColorComponents color = wanted.foreground.value_or(foreground());
    if (color != foreground())
        previous->foreground = foreground();
    if (std::abs(size - fontSize()) > 0.01)
        previous->fontSize = fontSize();
    if (previous->hasChanges())
        change([&](rudu::Annot& annotation) { RuduExtensions::setTextStyle(annotation, size, color); });
    return previous;
}

DataAppearance::Ptr PdfRuduFreeText::buildAppearance(const Matrix2D& transformation)
{
    const auto [rotation, quad] = turnedBox(transformation);
    const Point2D center = quad.bounds().center();
    auto drawing = DataAppearance::createText(
        contents(), fontSize(), foreground(), quad.rotate(-rotation, center).bounds(), values<Values>()->turn);
    drawing->setMatrix(Matrix2D::createRotation(rotation, center));
    return drawing;
}

std::shared_ptr<AnnotationValues> PdfRuduNote::readValues() const
{
    auto values = std::make_shared<MarkupValues>();
    readInto(*values);
    return values;
}
