#include <engine/inner/FieldText.h>

#include <engine/ElementBuilder.h>
#include <engine/ElementReader.h>
#include <engine/ElementWriter.h>
#include <engine/inner/TextFont.h>
#include <engine/PDFDoc.h>
#include <geometry/ICanvasService.h>

#include <algorithm>
#include <QRegularExpression>
#include <QStringList>
#include <QTextBoundaryFinder>

namespace rudu::inner {

namespace {

constexpr double defaultFontSize = 12;
constexpr double lineSpacing = 1.15;
constexpr double baselineLift = 0.2; // distance from the lower edge of the line, in font sizes

QStringList splitAtBoundaries(const QString& text, QTextBoundaryFinder::BoundaryType type)
{
    QStringList pieces;
    QTextBoundaryFinder finder(type, text);
    for (qsizetype start = 0, end = finder.toNextBoundary(); end > start; end = finder.toNextBoundary()) {
        pieces += text.mid(start, end - start);
        start = end;
    }
    return pieces;
}

// Wraps the text. `width` is relative to the font size. Lines are broken between words, and between any two characters
// if a script has no spaces or a word is too long for a line.
QStringList wrapped(const QString& text, const QString& family, double width)
{
    static const QRegularExpression lineEnd(QStringLiteral("\r\n?|\n"));
    QStringList lines;
    for (const QString& paragraph : text.split(lineEnd)) {
        lines += QString();
        double lineWidth = 0;
        const auto add = [&](const QString& piece) {
            const double pieceWidth = widthOfLine(piece, family);
            if (lineWidth > 0 && lineWidth + pieceWidth > width) {
                lines += QString();
                lineWidth = 0;
            }
            lines.back() += piece;
            lineWidth += pieceWidth;
        };
        for (const QString& piece : splitAtBoundaries(paragraph, QTextBoundaryFinder::Line))
            if (widthOfLine(piece.trimmed(), family) <= width)
                add(piece);
            else
                std::ranges::for_each(splitAtBoundaries(piece, QTextBoundaryFinder::Grapheme), add);
    }
    return lines;
}

} // namespace

bool needsEmbeddedFonts(const PDFDoc& document, const QString& text)
{
    constexpr int maxIntents = 100; // limits the time per form field; normal files have one or two
    const Obj intents = document.catalog().find("OutputIntents");
    for (int i = 0, count = std::min(intents.size(), maxIntents); i < count; ++i)
        if (intents.at(i).find("S").asName() == "GTS_PDFA1")
            return true;
    const QString windows1252 = QStringLiteral("€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ");
    return std::ranges::any_of(text,
        [&](QChar c) { return c == QChar(QChar::SoftHyphen) || (c.unicode() > 0xFF && !windows1252.contains(c)); });
}

QString wrapLongWords(const Annot& widget, const QString& text)
{
    const Field field = widget.field();
    if (field.type() != FieldType::Text || !field.has(FieldFlag::Multiline))
        return text;
    const DefaultAppearance style = widget.defaultAppearance().value_or(DefaultAppearance());
    // MuPDF uses Helvetica for all fonts except those with exactly these names.
    const bool isHelvetica = style.font != "Cour" && style.font != "TiRo";
    const QString family = isHelvetica ? QStringLiteral("Helvetica") : QString::fromLatin1(style.font);
    const bool isSideways = widget.obj().find("MK").find("R").asInt().value_or(0) % 180 != 0;
    const double availableWidth = isSideways ? widget.bounds().height() : widget.bounds().width();
    const double width =
        (availableWidth - 4 * widget.borderWidth()) / (style.fontSize > 0 ? style.fontSize : defaultFontSize);
    const QStringList words = text.split(QRegularExpression(QStringLiteral("\\s+")));
    const bool isTooLong =
        std::ranges::any_of(words, [&](const QString& word) { return widthOfLine(word, family) > width; });
    return isTooLong ? wrapped(text, family, width).join('\n') : text;
}

void drawEmbeddedText(Annot annot, const QString& text)
{
    const Field field(annot.obj());
    PDFDoc& document = *annot.obj().document();
    const ElementBuilder builder(document);
    ElementWriter writer(document);

    Element frame;
    frame.type = Element::Type::Form;
    frame.form = annot.appearance();
    const Rectangle2D box = frame.form.find("BBox").asRectangle().value_or(Rectangle2D());
    // MuPDF 1.25 draws free text annotations in page coordinates, so their /BBox does not begin at (0, 0).
    const Point2D corner(box.minX(), box.minY());
    const Matrix2D matrix = frame.form.find("Matrix").asMatrix().value_or(Matrix2D());
    frame.form.put("Matrix", Matrix2D()); // moved to the new appearance, which contains this one
    if (Obj resources = frame.form.find("Resources"))
        resources.erase("Font"); // not needed without text
    writer.write(frame);

    const DefaultAppearance style = annot.defaultAppearance().value_or(DefaultAppearance());
    const QString family = QString::fromLatin1(style.font);
    const double border = annot.borderWidth();
    const double width = std::max(1.0, box.width() - 4 * border);
    const double height = std::max(1.0, box.height() - 4 * border);
    const bool isMultiline =
        annot.type() == AnnotType::FreeText || (field.type() == FieldType::Text && field.has(FieldFlag::Multiline));
    // Measures the text if it is a single line, because combining marks may extend far above and below the letters.
    const Rectangle2D line = isMultiline ? Rectangle2D() : boundsOfLine(text, family);
    const double above = std::max(1 - baselineLift, line.maxY());
    const double below = std::max(baselineLift, -line.minY());
    const double maxFontSize = std::min(height / (above + below), width / std::max(0.01, line.width()));
    const double fontSize = style.fontSize > 0 ? style.fontSize : isMultiline ? defaultFontSize : maxFontSize;

    const auto write = [&](const QString& part, const Point2D& origin, CharacterAlignment alignment) {
        Element element = builder.createText(part, family, fontSize);
        element.text.lineHeight = fontSize * lineSpacing;
        element.text.alignment = alignment;
        element.state.transform = Matrix2D::createTranslation(corner + origin);
        element.state.fillColor = style.fill;
        writer.write(element);
    };
    const CharacterAlignment alignment = field.alignment();
    const double left = 2 * border + width * leftFraction(alignment);
    const double baseline = (box.height() + (below - above) * fontSize) / 2;
    if (isMultiline) {
        const QString lines = wrapped(text, family, width / fontSize).join('\n');
        write(lines, {left, box.height() - 2 * border - fontSize}, alignment);
    } else if (field.has(FieldFlag::Comb) && field.maxLength() > 0) {
        const double cell = (box.width() - 2 * border) / field.maxLength();
        double middle = border + cell / 2;
        for (const QString& grapheme : splitAtBoundaries(text, QTextBoundaryFinder::Grapheme)) {
            write(grapheme, {middle, baseline}, CharacterAlignment::Center);
            middle += cell;
        }
    } else {
        write(text, {left, baseline}, alignment);
    }
    annot.setAppearance(writer.finishForm(box, matrix));
}

Obj invisibleTextOf(const Annot& annot)
{
    const Obj appearance = annot.appearance();
    const Rectangle2D box = appearance.find("BBox").asRectangle().value_or(Rectangle2D());
    if (annot.type() != AnnotType::FreeText || annot.contents().isEmpty() || !box.hasDimensions())
        return {};
    const ElementReader shapes(appearance);
    const auto isShape = [](const Element& element) { return element.type == Element::Type::Path; };
    if (shapes.elements().empty() || !std::ranges::all_of(shapes.elements(), isShape))
        return {};

    const DefaultAppearance style = annot.defaultAppearance().value_or(DefaultAppearance());
    const double fontSize = style.fontSize > 0 ? style.fontSize : defaultFontSize;
    const QString family = QStringLiteral("Helvetica");
    const int rotation = annot.obj().find("Rotate").asInt().value_or(0);
    const Dimensions size(box.width(), box.height());
    const Dimensions upright = rotation % 180 == 0 ? size : size.rotated();
    PDFDoc& document = *annot.obj().document();
    Element invisibleText = ElementBuilder(document).createText(
        wrapped(annot.contents(), family, upright.width() / fontSize).join('\n'), family, fontSize);
    invisibleText.text.lineHeight = fontSize * ICanvasService::lineHeight;
    invisibleText.text.mode = TextMode::Invisible;
    invisibleText.state.fillColor = style.fill;
    invisibleText.text.alignment =
        annot.contents().isRightToLeft() ? CharacterAlignment::Right : CharacterAlignment::Left;
    const Point2D start(upright.width() * (leftFraction(invisibleText.text.alignment) - 0.5),
        upright.height() / 2 - 0.8 * invisibleText.text.lineHeight);
    invisibleText.state.transform = Matrix2D::createTranslation(start)
        * Matrix2D::createRotation(Angle::fromDegrees(rotation)) * Matrix2D::createTranslation(box.center());
    ElementWriter writer(document);
    writer.write(invisibleText);
    return writer.finishForm(box, appearance.find("Matrix").asMatrix().value_or(Matrix2D()));
}

} // namespace rudu::inner
