#include <engine/inner/TextFont.h>

#include <engine/inner/FontSubset.h>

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
using TextHold = std::unique_ptr<fz_text, Drop<fz_drop_text>>;

FontHold fontOf(const QString& family)
{
    return FontHold(call([&](fz_context* context) { return fz_new_base14_font(context, standInFor(family)); }));
}

} // namespace

std::vector<EncodedLine> encodeText(PDFDoc& document, const QString& text, const QString& family)
{
    const FontHold font = fontOf(family);
    std::vector<EncodedLine> lines;
    std::vector<TextHold> drawings; // they keep their fonts
    std::map<fz_font*, Glyphs> glyphs;
    for (const QString& line : text.split(QChar('\n'))) {
        const QByteArray utf8 = line.toUtf8();
        const TextHold& drawing = drawings.emplace_back(call([](fz_context* context) { return fz_new_text(context); }));
        const fz_matrix end = call([&](fz_context* context) {
            return fz_show_string(
                context, drawing.get(), font.get(), fz_identity, utf8.constData(), 0, 0, FZ_BIDI_LTR, FZ_LANG_UNSET);
        });
        lines.emplace_back().width = end.e;
        for (const fz_text_span* span = drawing->head; span; span = span->next)
            for (int i = 0; i < span->len; ++i)
                if (const fz_text_item& letter = span->items[i]; letter.gid >= 0)
                    glyphs[span->font].emplace(letter.gid, char32_t(std::max(0, letter.ucs)));
    }

    // The family's own font is small and serves all texts of the document. The others have up to 20 MB.
    std::map<fz_font*, Obj> embedded;
    for (const auto& [used, itsGlyphs] : glyphs)
        embedded[used] = used == font.get() ? Access::adopt(document,
                                                  edit(document,
                                                      [&](fz_context* context, pdf_document* pdf) {
                                                          return pdf_add_cid_font(context, pdf, font.get());
                                                      }))
                                            : embedSubset(document, used, itsGlyphs);

    for (std::size_t i = 0; i < lines.size(); ++i)
        for (const fz_text_span* span = drawings[i]->head; span; span = span->next) {
            TextRun& run = lines[i].runs.emplace_back(embedded[span->font]);
            // Letters go by their number in the font, in two bytes.
            for (int k = 0; k < span->len; ++k)
                if (const int glyph = span->items[k].gid; glyph >= 0)
                    run.codes.append(char(glyph >> 8)).append(char(glyph));
        }
    return lines;
}

double widthOfLine(const QString& line, const QString& family)
{
    const FontHold font = fontOf(family);
    const QByteArray utf8 = line.toUtf8();
    return call([&](fz_context* context) {
        return fz_measure_string(context, font.get(), fz_identity, utf8.constData(), 0, 0, FZ_BIDI_LTR, FZ_LANG_UNSET)
            .e;
    });
}

} // namespace rudu::inner
