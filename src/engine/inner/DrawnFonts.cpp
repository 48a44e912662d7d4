#include <engine/inner/DrawnFonts.h>

#include <engine/inner/Context.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace rudu::inner {

namespace {

// What the letters of the font reach, in its sizes. A sign may be a picture of any size, or a gradient without an end:
// what is much higher than most letters counts for nothing.
fz_rect boundsOf(fz_font* font)
{
    constexpr float hair = 0.001F; // MuPDF gives it to what is empty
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
    constexpr float highest = 5; // sizes; the largest signs for formulas have three
    constexpr float usual = 1.15F; // from the lower end of "g" to the upper one of "f"
    const auto [upperLeft, upperRight, lowerLeft, lowerRight] = letter.quad;
    const fz_point up = {line.dir.y * letter.size, -line.dir.x * letter.size};
    const fz_point told = {upperLeft.x - lowerLeft.x, upperLeft.y - lowerLeft.y};
    const float height = bounds.y1 - bounds.y0;
    const bool isTurned = told.x * up.x + told.y * up.y < 0;
    const bool isTurnedTwice = isTurned && bounds.y0 + bounds.y1 < 0; // drawn upside down, by a text that is as well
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
