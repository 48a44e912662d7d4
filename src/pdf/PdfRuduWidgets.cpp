#include <pdf/PdfRuduWidgets.h>

#include <engine/Field.h>
#include <geometry/IVectorElement2D.h>
#include <pdf/RuduExtensions.h>

namespace {

// Returns the font size of the field, or `defaultSize` if the file leaves the choice to the viewer.
double fontSizeOf(const rudu::Annot& widget, double defaultSize)
{
    const auto style = widget.defaultAppearance();
    return style && style->fontSize > 0 ? style->fontSize : defaultSize;
}

// Calculates the font size that the engine chooses for a single line: it fills the height of the field, unless the text
// is too long for that.
double automaticFontSize(const Rectangle2D& field, const QString& text)
{
    constexpr double lineHeight = 1.13;
    Text2D line;
    line.setText(text);
    line.fontFamily = QStringLiteral("Arial");
    line.fontSize = line.lineHeight = 1;
    const double width = std::max(line.computeBounds().width(), 0.01);
    return std::min(field.shortestSide() / lineHeight, std::max(field.width(), field.height()) / width);
}

} // namespace

void PdfRuduWidgetBase::readInto(WidgetValues& values) const
{
    PdfRuduAnnotationBase::readInto(values);
    const rudu::Field field = ruduAnnotation().field();
    values.name = field.name();
    values.description = field.description();
    values.isReadonly = field.has(rudu::FieldFlag::ReadOnly);
    if (const auto degrees = ruduObject().find("MK").find("R").asNumber())
        values.rotation = Angle::fromDegrees(*degrees);
    if (const auto style = ruduAnnotation().defaultAppearance()) {
        values.foreground = RuduExtensions::toPortable(style->fill);
        values.stroke = RuduExtensions::toPortable(style->stroke);
        values.strokeThickness = style->lineWidth;
    }
}

// Uses the rotation in /MK if there is one. The base class takes the rotation from the appearance, which a field may
// not have yet.
Angle PdfRuduWidgetBase::rotation() const
{
    return values<WidgetValues>()->rotation.value_or(PdfRuduAnnotationBase::rotation());
}

std::shared_ptr<AnnotationValues> PdfRuduCheckBox::readValues() const
{
    auto values = std::make_shared<ToggleValues>();
    readInto(*values);
    values->isOn = ruduAnnotation().field().isOn();
    return values;
}

std::shared_ptr<AnnotationValues> PdfRuduRadioButton::readValues() const
{
    auto values = std::make_shared<ToggleValues>();
    readInto(*values);
    values->isOn = ruduAnnotation().field().isOn();
    values->optionName = ruduAnnotation().field().optionName();
    return values;
}

std::shared_ptr<AnnotationValues> PdfRuduTextBox::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const rudu::Field field = ruduAnnotation().field();
    values->text = field.text();
    values->isPassword = field.has(rudu::FieldFlag::Password);
    values->isMultline = field.has(rudu::FieldFlag::Multiline);
    values->isSpellChecked = !field.has(rudu::FieldFlag::NoSpellCheck);
    values->textAlignment = field.alignment();
    values->maxLength = quint32(std::max(0, field.maxLength()));
    values->isComb = field.has(rudu::FieldFlag::Comb) && values->maxLength > 0;
    const bool isLine = !field.has(rudu::FieldFlag::Multiline);
    values->fontSize = fontSizeOf(ruduAnnotation(), isLine ? automaticFontSize(values->bounds, values->text) : 12);
    const auto style = ruduAnnotation().defaultAppearance();
    values->characterSpacing = style ? int(style->characterSpacing) : 0;
    return values;
}

std::shared_ptr<AnnotationValues> PdfRuduComboBox::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const rudu::Field field = ruduAnnotation().field();
    values->isList = !field.has(rudu::FieldFlag::Combo);
    values->options = field.options();
    values->isEditable = field.has(rudu::FieldFlag::Combo) && field.has(rudu::FieldFlag::Editable);
    values->isMultiSelect = field.has(rudu::FieldFlag::MultiSelect);
    values->selected = field.selected();
    values->fontSize = fontSizeOf(ruduAnnotation(), values->isList ? 12 : values->bounds.height() / 2.5);
    return values;
}

std::shared_ptr<AnnotationValues> PdfRuduSignature::readValues() const
{
    auto values = std::make_shared<WidgetValues>();
    readInto(*values);
    values->isReadonly = values->isReadonly || ruduAnnotation().field().isSigned();
    return values;
}
