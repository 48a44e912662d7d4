#include <engine/inner/TextFont.h>

#include <engine/inner/FontSubset.h>
#include <engine/inner/TextLetters.h>

#include <algorithm>
#include <cmath>
#include <QStringList>

namespace rudu::inner {

namespace {

// Chooses a font by parts of the family's name. The first match counts.
const char* standInFor(const QString& family)
{
    constexpr std::pair<const char*, const char*> fonts[] = {
        {"sans", "Helvetica"},
        {"mono", "Courier"},
        {"cour", "Courier"},
        {"consolas", "Courier"},
        {"times", "Times-Roman"},
        {"tiro", "Times-Roman"}, // used in forms
        {"serif", "Times-Roman"},
        {"georgia", "Times-Roman"},
    };
    for (const auto& [part, font] : fonts)
        if (family.contains(QLatin1String(part), Qt::CaseInsensitive))
            return font;
    return "Helvetica";
}

using FontHold = std::unique_ptr<fz_font, Drop<fz_drop_font>>;

FontHold fontOf(const QString& family)
{
    return FontHold(call([&](fz_context* context) { return fz_new_base14_font(context, standInFor(family)); }));
}

// Embeds a complete font. Used for the family's substitute, which is small and serves all texts of the document, and
// for the symbol font, which is small, too, and of which no subset can be made, because it is not an OpenType file.
// Other fonts are too large, with up to 20 MB.
Obj embedWhole(PDFDoc& document, fz_font* font)
{
    const Obj result = Access::adopt(document,
        edit(document, [&](fz_context* context, pdf_document* pdf) { return pdf_add_cid_font(context, pdf, font); }));
    Obj descriptor = result.find("DescendantFonts").at(0).find("FontDescriptor");
    if (descriptor && !descriptor.find("CapHeight")) // PDF/A validators require it
        descriptor.put("CapHeight", fz_font_ascender(context(), font) * 1000.0);
    return result;
}

bool runsToTheLeft(QChar letter)
{
    return letter.direction() == QChar::DirR || letter.direction() == QChar::DirAL;
}

} // namespace

std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family, bool isSeen)
{
    const FontHold font = fontOf(family);
    const QStringList texts = text.split(QChar('\n'));
    std::vector<std::vector<DrawnLetter>> lines;
    std::map<fz_font*, Glyphs> glyphs;
    std::map<QString, int> unseen;
    for (const QString& line : texts)
        for (DrawnLetter& letter : lines.emplace_back(lettersOf(line, font.get(), isSeen))) {
            const double width = call(
                [&](fz_context* context) { return double(fz_advance_glyph(context, letter.font, letter.glyph, 0)); });
            if (!isSeen) { // use a single font, otherwise browsers reorder right-to-left words
                letter.font = font.get();
                letter.glyph = unseen.try_emplace(letter.text, int(unseen.size()) + 1).first->second;
            }
            Glyph& glyph = glyphs[letter.font][letter.glyph];
            glyph.width = width;
            if (glyph.text.isEmpty())
                glyph.text = letter.text;
        }

    std::map<fz_font*, Obj> embedded;
    for (const auto& [used, itsGlyphs] : glyphs)
        embedded[used] = isSeen && (used == font.get() || !openFace(used))
            ? embedWhole(document, used)
            : embedSubset(document, used, itsGlyphs, isSeen);

    std::vector<EncodedLine> result;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        EncodedLine& line = result.emplace_back();
        QString inOrder;
        const fz_font* present = nullptr;
        double end = 0; // end of the current run, by the glyph widths in the font
        for (const DrawnLetter& letter : lines[i]) {
            constexpr double hair = 0.001;
            Point2D shift(line.width + letter.shift.x - end, letter.shift.y);
            if (std::abs(shift.x) < hair)
                shift.x = 0;
            if (letter.font != present || shift.x != 0 || line.runs.back().shift.y != shift.y)
                line.runs.push_back({embedded[letter.font], {}, shift});
            present = letter.font;
            // The code of a character is its glyph index in two bytes.
            line.runs.back().codes.append(char(letter.glyph >> 8)).append(char(letter.glyph));
            const Glyph& glyph = glyphs[letter.font][letter.glyph];
            end = line.width + letter.shift.x + glyph.width;
            line.width += letter.width;
            inOrder += glyph.text;
        }
        const QString& whole = texts[qsizetype(i)];
        const bool isMoved = std::ranges::any_of(line.runs, [](const TextRun& run) { return run.shift != Point2D(); });
        if ((isMoved || inOrder != whole) && std::ranges::none_of(whole, runsToTheLeft)) // readers would reverse it
            line.text = whole;
    }
    return result;
}

double widthOfLine(const QString& line, const QString& family)
{
    const FontHold font = fontOf(family);
    double width = 0;
    for (const DrawnLetter& letter : lettersOf(line, font.get()))
        width += letter.width;
    return width;
}

Rectangle2D boundsOfLine(const QString& line, const QString& family)
{
    const FontHold font = fontOf(family);
    Rectangle2D bounds;
    double width = 0;
    for (const DrawnLetter& letter : lettersOf(line, font.get())) {
        width += letter.width;
        // Uses the outline, because for most fonts, MuPDF returns the bounds of the largest glyph for each of them.
        const std::unique_ptr<fz_path, Drop<fz_drop_path>> shape(call(
            [&](fz_context* context) { return fz_outline_glyph(context, letter.font, letter.glyph, fz_identity); }));
        const fz_rect ink = shape ? fz_bound_path(context(), shape.get(), nullptr, fz_identity) : fz_empty_rect;
        if (!fz_is_empty_rect(ink))
            bounds = bounds.unite({0, letter.shift.y + ink.y0, width, letter.shift.y + ink.y1});
    }
    return bounds.unite(Point2D(width, 0));
}

} // namespace rudu::inner
