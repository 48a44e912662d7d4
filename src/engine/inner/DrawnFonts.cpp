#include <engine/inner/DrawnFonts.h>

#include <engine/inner/Context.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace rudu::inner {

namespace {

// Returns the common bounds of the glyphs at a font size of 1. Ignores glyphs that are much higher than most others,
// because a glyph may be an image of any size or an unbounded gradient.
fz_rect boundsOf(fz_font* font)
{
    constexpr float hair = 0.001F; // height that MuPDF reports for empty glyphs
    constexpr float endless = 1'000'000;
    const auto height = [](const fz_rect& letter) { return letter.y1 - letter.y0; };
    std::vector<fz_rect> letters;
    for (int glyph = 0; glyph < font->glyph_count; ++glyph)
        if (font->t3procs[glyph]) {
            const fz_rect letter =
                call([&](fz_context* context) { return fz_bound_glyph(context, font, glyph, fz_identity); });
            if (height(letter) > hair && height(letter) < endless)
                letters.push_back(letter);
        }
    fz_rect bounds = fz_empty_rect;
    if (letters.empty())
        return bounds;
    const auto middle = letters.begin() + (std::ssize(letters) - 1) / 2;
    std::ranges::nth_element(letters, middle, {}, height);
    const float highest = 3 * height(*middle);
    for (const fz_rect& letter : letters)
        if (height(letter) <= highest)
            bounds = fz_union_rect(bounds, letter);
    return bounds;
}

void measure(fz_stext_char& letter, const fz_stext_line& line, const fz_rect& bounds)
{
    constexpr float highest = 5; // font sizes; the largest math symbols have three
    constexpr float usual = 1.15F; // from the bottom of "g" to the top of "f", in font sizes
    const auto [upperLeft, upperRight, lowerLeft, lowerRight] = letter.quad;
    const fz_point up = {line.dir.y * letter.size, -line.dir.x * letter.size};
    const fz_point told = {upperLeft.x - lowerLeft.x, upperLeft.y - lowerLeft.y};
    const float height = bounds.y1 - bounds.y0;
    const bool isTurned = told.x * up.x + told.y * up.y < 0;
    const bool isTurnedTwice = isTurned && bounds.y0 + bounds.y1 < 0; // upside-down glyphs in upside-down text
    if (isTurnedTwice || std::hypot(told.x, told.y) < height * letter.size / 4) {
        const fz_point width = {lowerRight.x - lowerLeft.x, lowerRight.y - lowerLeft.y};
        const auto at = [&](float x, float y) {
            return fz_point{letter.origin.x + width.x * x + up.x * y, letter.origin.y + width.y * x + up.y * y};
        };
        const float bottom = isTurned ? -bounds.y1 : bounds.y0;
        letter.quad = {at(0, bottom + height), at(1, bottom + height), at(0, bottom), at(1, bottom)};
    }
    if (height > highest)
        letter.size *= height / usual;
}

} // namespace

void measureDrawnFonts(fz_stext_page& text)
{
    std::unordered_map<fz_font*, fz_rect> fonts;
    for (const fz_stext_block* block = text.first_block; block; block = block->next)
        if (block->type == FZ_STEXT_BLOCK_TEXT)
            for (const fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                for (fz_stext_char* letter = line->first_char; letter; letter = letter->next) {
                    if (!letter->font->t3procs)
                        continue;
                    const auto [font, isNew] = fonts.try_emplace(letter->font);
                    if (isNew)
                        font->second = boundsOf(letter->font);
                    if (!fz_is_empty_rect(font->second))
                        measure(*letter, *line, font->second);
                }
}

} // namespace rudu::inner
