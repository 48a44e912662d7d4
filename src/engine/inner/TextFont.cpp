#include <engine/inner/TextFont.h>

#include <engine/inner/FontSubset.h>
#include <engine/inner/TextLetters.h>

namespace rudu::inner {

namespace {

// By how the family calls itself; the first that fits.
const char* standInFor(const QString& family)
{
    constexpr std::pair<const char*, const char*> fonts[] = {
        {"sans", "Helvetica"},
        {"mono", "Courier"},
        {"cour", "Courier"},
        {"consolas", "Courier"},
        {"times", "Times-Roman"},
        {"tiro", "Times-Roman"}, // forms have names of their own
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

// For the family's own font, which is small and serves all texts of the document, and the one of symbols, which is
// small, too, and no file that letters could be taken from. The others have up to 20 MB.
Obj embedWhole(PDFDoc& document, fz_font* font)
{
    return Access::adopt(document,
        edit(document, [&](fz_context* context, pdf_document* pdf) { return pdf_add_cid_font(context, pdf, font); }));
}

} // namespace

std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family)
{
    const FontHold font = fontOf(family);
    std::vector<std::vector<DrawnLetter>> lines;
    std::map<fz_font*, Glyphs> glyphs;
    for (const QString& line : text.split(QChar('\n')))
        for (const DrawnLetter& letter : lines.emplace_back(lettersOf(line, font.get())))
            glyphs[letter.font].emplace(letter.glyph, letter.text);

    std::map<fz_font*, Obj> embedded;
    for (const auto& [used, itsGlyphs] : glyphs)
        embedded[used] =
            used == font.get() || !openFace(used) ? embedWhole(document, used) : embedSubset(document, used, itsGlyphs);

    std::vector<EncodedLine> result;
    for (const std::vector<DrawnLetter>& letters : lines) {
        EncodedLine& line = result.emplace_back();
        const fz_font* present = nullptr;
        for (const DrawnLetter& letter : letters) {
            if (letter.font != present)
                line.runs.emplace_back(embedded[letter.font]);
            present = letter.font;
            // Letters go by their number in the font, in two bytes.
            line.runs.back().codes.append(char(letter.glyph >> 8)).append(char(letter.glyph));
            line.width += letter.width;
        }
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

} // namespace rudu::inner
