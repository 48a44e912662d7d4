#include <pdf/PdfRuduTexts.h>

#include <algorithm>
#include <engine/ElementReader.h>
#include <geometry/Polygon2D.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/RuduExtensions.h>
#include <utility>

namespace {

constexpr double usualFontSize = 12; // for files that leave it to the reader

// The style of the text may name no colour. Then only the drawing tells it.
rudu::Color colorOf(const rudu::Annot& freeText, const rudu::DefaultAppearance& style)
{
    const QList<QByteArray> words = freeText.obj().find("DA").asBytes().value_or(QByteArray()).simplified().split(' ');
    const auto isColor = [](const QByteArray& word) { return word == "g" || word == "rg" || word == "k"; };
    if (std::ranges::any_of(words, isColor) || !freeText.appearance())
        return style.fill;
    const rudu::ElementReader drawing(freeText.appearance());
    const auto text = std::ranges::find(drawing.elements(), rudu::Element::Type::Text, &rudu::Element::type);
    return text != drawing.elements().end() ? text->state.fillColor : style.fill;
}

} // namespace

struct PdfRuduFreeText::Values : MarkupValues {
    UFloat fontSize;
    ColorComponents foreground;
    PageRotation turn; // of the page on which the text is upright
    // Of the box, which only other programs give a look of its own.
    ColorComponents background;
    ColorComponents border;
    UFloat borderWidth;
};

std::shared_ptr<AnnotationValues> PdfRuduFreeText::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const auto style = ruduAnnotation().defaultAppearance().value_or(rudu::DefaultAppearance());
    values->fontSize = static_cast<float>(style.fontSize > 0 ? style.fontSize : usualFontSize);
    values->foreground = RuduExtensions::toPortable(colorOf(ruduAnnotation(), style), values->opacity);
    if (values->foreground.isTransparent())
        values->foreground = ColorPalette::black;
    if (const auto color = ruduAnnotation().color())
        values->background = RuduExtensions::toPortable(*color, values->opacity);
    if (ruduObject().find("BS") || ruduObject().find("Border")) { // else there would be a border by default
        values->border = RuduExtensions::toPortable(style.stroke, values->opacity);
        values->borderWidth = static_cast<float>(ruduAnnotation().borderWidth());
    }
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
    if (isSlantedBy(transformation))
        return nullptr;
    const auto [rotation, quad] = turnedBox(transformation);
    const Point2D center = quad.bounds().center();
    const Rectangle2D box = quad.rotate(-rotation, center).bounds();
    const auto look = values<Values>();
    auto drawing =
        DataAppearance::createText(contents(), fontSize(), foreground(), box.pad(-look->borderWidth), look->turn);
    if (look->borderWidth > 0 || !look->background.isTransparent()) {
        const auto text = std::exchange(
            drawing, DataAppearance::createRectangle(box, look->borderWidth, look->border, look->background));
        for (const Path2D& path : text->paths())
            drawing->addElement(path);
    }
    drawing->setMatrix(Matrix2D::createRotation(rotation, center));
    return drawing;
}

std::shared_ptr<AnnotationValues> PdfRuduNote::readValues() const
{
    auto values = std::make_shared<MarkupValues>();
    readInto(*values);
    return values;
}
