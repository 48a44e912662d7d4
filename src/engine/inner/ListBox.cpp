#include <engine/inner/ListBox.h>

#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <engine/PDFDoc.h>

#include <algorithm>
#include <QStringList>

namespace rudu::inner {

namespace {

constexpr Color selectionColor = {0.6, 0.75, 0.86};
constexpr double margin = 2;

} // namespace

void drawListBox(const Field& field)
{
    Annot widget = field.widget();
    PDFDoc& document = *widget.obj().document();
    const DefaultAppearance style = widget.defaultAppearance().value_or(DefaultAppearance());
    const double fontSize = style.fontSize > 0 ? style.fontSize : 12;
    const double lineHeight = fontSize * 1.15;
    const Rectangle2D box(0, 0, widget.bounds().width(), widget.bounds().height());

    const std::vector<QString> options = field.options();
    const std::vector<QString> selected = field.selected();
    const auto isSelected = [&](const QString& option) { return std::ranges::count(selected, option) > 0; };
    const int lineCount = std::max(1, int((box.height() - 2 * margin) / lineHeight));
    const int firstSelected = int(std::ranges::find_if(options, isSelected) - options.begin());
    const int first = firstSelected < int(options.size()) ? std::max(0, firstSelected - lineCount + 1) : 0;
    const double top = box.height() - margin;

    const ElementBuilder builder(document);
    ElementWriter writer(document);
    const auto fill = [&](const Rectangle2D& area, const Color& color) {
        Element element = builder.createPath(PathGeometry2D(PathFigure2D::createRectangle(area, true)));
        element.isFilled = true;
        element.state.fillColor = color;
        writer.write(element);
    };
    const auto colorOf = [&](const char* key) {
        return Color::fromComponents(widget.obj().find("MK").find(key).asNumbers().value_or(std::vector<double>()));
    };
    if (const auto background = colorOf("BG"))
        fill(box, *background);
    QStringList lines;
    for (int i = first; i < std::min(first + lineCount, int(options.size())); ++i) {
        const QString& option = options[std::size_t(i)];
        const double lineTop = top - (i - first) * lineHeight;
        if (isSelected(option))
            fill({margin, lineTop - lineHeight, box.width() - margin, lineTop}, selectionColor);
        lines += option.isEmpty() ? QStringLiteral(" ") : option;
    }
    Element text = builder.createText(lines.join('\n'), QStringLiteral("Helvetica"), fontSize);
    text.text.lineHeight = lineHeight;
    text.state.transform = Matrix2D::createTranslation({margin * 2, top - fontSize * 0.9});
    text.state.fillColor = style.fill;
    writer.write(text);
    const double borderWidth = widget.borderWidth();
    if (const auto border = colorOf("BC"); border && borderWidth > 0) {
        const Rectangle2D middle = box.pad(-borderWidth / 2);
        Element element = builder.createPath(PathGeometry2D(PathFigure2D::createRectangle(middle, false)));
        element.isStroked = true;
        element.state.strokeColor = *border;
        element.state.lineWidth = borderWidth;
        writer.write(element);
    }
    widget.setAppearance(writer.finishForm(box));
}

} // namespace rudu::inner
