#include <engine/inner/TextFont.h>

#include <engine/inner/FontSubset.h>
#include <engine/inner/TextLines.h>
#include <engine/inner/TextShaping.h>

#include <algorithm>
#include <cmath>
#include <QStringList>

namespace rudu::inner {

namespace {

// Chooses a font by parts of the family's name. The first match counts.
const char* substituteFontFor(const QString& family)
{
    constexpr std::pair<const char*, const char*> fonts[] = {
        {"sans", "Helvetica"},
        {"mono", "Courier"},
        {"cour", "Courier"},
        {"consolas", "Courier"},
        {"times", "Times-Roman"},
        {"tiro", "Times-Roman"}, // name of Times in form fields
        {"serif", "Times-Roman"},
        {"georgia", "Times-Roman"},
    };
    for (const auto& [part, font] : fonts)
        if (family.contains(QLatin1String(part), Qt::CaseInsensitive))
            return font;
    return "Helvetica";
}

using FontPtr = std::unique_ptr<fz_font, Drop<fz_drop_font>>;

FontPtr fontOf(const QString& family)
{
    return FontPtr(call([&](fz_context* context) { return fz_new_base14_font(context, substituteFontFor(family)); }));
}

// Embeds a complete font. Used for two kinds of small fonts: the family's substitute, which serves all texts of the
// document, and the symbol font, which has no subsets, because it is not an OpenType file. Other fonts are too large,
// with up to 20 MB.
Obj embedWhole(PDFDoc& document, fz_font* font)
{
    const Obj result = Access::adopt(document,
        edit(document, [&](fz_context* context, pdf_document* pdf) { return pdf_add_cid_font(context, pdf, font); }));
    Obj descriptor = result.find("DescendantFonts").at(0).find("FontDescriptor");
    if (descriptor && !descriptor.find("CapHeight")) // PDF/A validators require it
        descriptor.put("CapHeight", fz_font_ascender(context(), font) * 1000.0);
    return result;
}

} // namespace

std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family, bool isVisible)
{
    const FontPtr font = fontOf(family);
    const QStringList texts = text.split(QChar('\n'));
    std::vector<std::vector<ShapedGlyph>> lines;
    std::map<fz_font*, Glyphs> glyphs;
    std::map<QString, int> invisibleGlyphs;
    for (const QString& line : texts)
        for (ShapedGlyph& shaped : lines.emplace_back(shapeLine(line, font.get(), isVisible))) {
            const double width = call(
                [&](fz_context* context) { return double(fz_advance_glyph(context, shaped.font, shaped.glyph, 0)); });
            if (!isVisible) { // use a single font, otherwise browsers reorder right-to-left words
                shaped.font = font.get();
                shaped.glyph = invisibleGlyphs.try_emplace(shaped.text, int(invisibleGlyphs.size()) + 1).first->second;
            }
            Glyph& glyph = glyphs[shaped.font][shaped.glyph];
            glyph.width = width;
            if (glyph.text.isEmpty())
                glyph.text = shaped.text;
        }

    std::map<fz_font*, Obj> embedded;
    for (const auto& [used, usedGlyphs] : glyphs)
        embedded[used] = isVisible && (used == font.get() || !openFace(used))
            ? embedWhole(document, used)
            : embedSubset(document, used, usedGlyphs, isVisible);

    std::vector<EncodedLine> result;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        EncodedLine& line = result.emplace_back();
        QString glyphText;
        const fz_font* currentFont = nullptr;
        double end = 0; // where the current run ends according to the glyph widths in the font
        for (const ShapedGlyph& shaped : lines[i]) {
            constexpr double tolerance = 0.001;
            Point2D offset(line.width + shaped.offset.x - end, shaped.offset.y);
            if (std::abs(offset.x) < tolerance)
                offset.x = 0;
            if (shaped.font != currentFont || offset.x != 0 || line.runs.back().offset.y != offset.y)
                line.runs.push_back({embedded[shaped.font], {}, offset});
            currentFont = shaped.font;
            // Identity-H encoding: the code of a character is its glyph index, in two bytes.
            line.runs.back().codes.append(char(shaped.glyph >> 8)).append(char(shaped.glyph));
            const Glyph& glyph = glyphs[shaped.font][shaped.glyph];
            end = line.width + shaped.offset.x + glyph.width;
            line.width += shaped.width;
            glyphText += glyph.text;
        }
        const QString& lineText = texts[qsizetype(i)];
        const bool isMoved = std::ranges::any_of(line.runs, [](const TextRun& run) { return run.offset != Point2D(); });
        // Right-to-left text gets no /ActualText, because viewers would reverse it.
        if ((isMoved || glyphText != lineText) && std::ranges::none_of(lineText.toUcs4(), isRightToLeftLetter))
            line.text = lineText;
    }
    return result;
}

double widthOfLine(const QString& line, const QString& family)
{
    const FontPtr font = fontOf(family);
    double width = 0;
    for (const ShapedGlyph& shaped : shapeLine(line, font.get()))
        width += shaped.width;
    return width;
}

Rectangle2D boundsOfLine(const QString& line, const QString& family)
{
    const FontPtr font = fontOf(family);
    Rectangle2D bounds;
    double width = 0;
    for (const ShapedGlyph& shaped : shapeLine(line, font.get())) {
        width += shaped.width;
        // Measures the outline, because for most fonts, `fz_bound_glyph` returns the bounding box of the whole font.
        const std::unique_ptr<fz_path, Drop<fz_drop_path>> shape(call(
            [&](fz_context* context) { return fz_outline_glyph(context, shaped.font, shaped.glyph, fz_identity); }));
        const fz_rect ink = shape ? fz_bound_path(context(), shape.get(), nullptr, fz_identity) : fz_empty_rect;
        if (!fz_is_empty_rect(ink))
            bounds = bounds.unite({0, shaped.offset.y + ink.y0, width, shaped.offset.y + ink.y1});
    }
    return bounds.unite(Point2D(width, 0));
}

} // namespace rudu::inner
