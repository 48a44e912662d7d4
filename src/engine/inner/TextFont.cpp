#include <engine/inner/TextFont.h>

namespace rudu::inner {

namespace {

// By how the family calls itself; the first that fits.
const char* standInFor(const QString& family)
{
    constexpr std::pair<const char*, const char*> fonts[] = {
        {"sans", "Helvetica"},
        {"mono", "Courier"},
        {"courier", "Courier"},
        {"consolas", "Courier"},
        {"times", "Times-Roman"},
        {"serif", "Times-Roman"},
        {"georgia", "Times-Roman"},
    };
    for (const auto& [part, font] : fonts)
        if (family.contains(QLatin1String(part), Qt::CaseInsensitive))
            return font;
    return "Helvetica";
}

} // namespace

TextFont::TextFont(PDFDoc& document, const QString& family)
    : _document(document),
      _font(call([&](fz_context* context) { return fz_new_base14_font(context, standInFor(family)); }))
{
}

std::vector<TextRun> TextFont::encode(const QString& line) const
{
    const QByteArray utf8 = line.toUtf8();
    const std::unique_ptr<fz_text, Drop<fz_drop_text>> text(
        call([](fz_context* context) { return fz_new_text(context); }));
    call([&](fz_context* context) {
        fz_show_string(
            context, text.get(), _font.get(), fz_identity, utf8.constData(), 0, 0, FZ_BIDI_LTR, FZ_LANG_UNSET);
    });
    std::vector<TextRun> runs;
    for (const fz_text_span* span = text->head; span; span = span->next) {
        TextRun run;
        run.font = Access::adopt(_document, edit(_document, [&](fz_context* context, pdf_document* pdf) {
            return pdf_add_cid_font(context, pdf, span->font);
        }));
        // Letters go by their number in the font, in two bytes.
        for (int i = 0; i < span->len; ++i)
            if (const int glyph = span->items[i].gid; glyph >= 0)
                run.codes.append(char(glyph >> 8)).append(char(glyph));
        runs.push_back(std::move(run));
    }
    return runs;
}

} // namespace rudu::inner
