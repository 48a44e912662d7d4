#include <engine/inner/MuPDF.h>

#if FZ_VERSION_MINOR >= 25

#include <cmath>
#include <ft2build.h>
#include <span>
#include FT_FREETYPE_H

void completeProcessor(pdf_processor& processor)
{
    processor.requirements = PDF_PROCESSOR_REQUIRES_DECODED_IMAGES;
    processor.push_resources = [](fz_context*, pdf_processor*, pdf_obj*) { };
    processor.pop_resources = [](fz_context*, pdf_processor*) -> pdf_obj* { return nullptr; };
}

void restoreLegacyMetrics(fz_text_span& span)
{
    span.bidi_level = 0; // otherwise some lines of right-to-left text are split and reversed
    // Uses the metrics of the font or its glyphs, not those in the PDF file.
    fz_font& font = *span.font;
    if (const auto* const face = static_cast<FT_Face>(font.ft_face)) {
        font.ascender = face->ascender ? float(face->ascender) / float(face->units_per_EM) : 0.8F;
        font.descender = face->descender ? float(face->descender) / float(face->units_per_EM) : -0.2F;
    } else {
        font.ascender = font.bbox.y1;
        font.descender = font.bbox.y0;
    }
    if (span.wmode == 1) // vertical text; with negative advances, characters would get the position of the next one
        for (fz_text_item& item : std::span(span.items, std::size_t(span.len)))
            item.adv = std::abs(item.adv);
}

#endif
