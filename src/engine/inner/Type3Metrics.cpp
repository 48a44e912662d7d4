#include <engine/inner/Type3Metrics.h>

#include <engine/inner/Context.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace rudu::inner {

namespace {

// Returns the union of the glyph bounds at a font size of 1. Ignores glyphs that are much higher than most others,
// because a glyph may be an image of any size or an unbounded gradient.
fz_rect boundsOf(fz_font* font)
{
    constexpr float minHeight = 0.001F; // height that MuPDF reports for empty glyphs
    constexpr float maxHeight = 1'000'000;
    const auto height = [](const fz_rect& box) { return box.y1 - box.y0; };
    std::vector<fz_rect> boxes;
    for (int glyph = 0; glyph < font->glyph_count; ++glyph)
        if (font->t3procs[glyph]) {
            const fz_rect box =
                call([&](fz_context* context) { return fz_bound_glyph(context, font, glyph, fz_identity); });
            if (height(box) > minHeight && height(box) < maxHeight)
                boxes.push_back(box);
        }
    fz_rect bounds = fz_empty_rect;
    if (boxes.empty())
        return bounds;
    const auto middle = boxes.begin() + (std::ssize(boxes) - 1) / 2;
    std::ranges::nth_element(boxes, middle, {}, height);
    const float highest = 3 * height(*middle);
    for (const fz_rect& box : boxes)
        if (height(box) <= highest)
            bounds = fz_union_rect(bounds, box);
    return bounds;
}

void fixMetrics(fz_stext_char& character, const fz_stext_line& line, const fz_rect& bounds)
{
    // Maximum height in font sizes. The largest math symbols have a height of three, so higher glyphs mean that the
    // font size in the file is wrong.
    constexpr float highest = 5;
    constexpr float usual = 1.15F; // from the bottom of "g" to the top of "f", in font sizes
    const auto [upperLeft, upperRight, lowerLeft, lowerRight] = character.quad;
    const fz_point up = {line.dir.y * character.size, -line.dir.x * character.size};
    const fz_point declaredUp = {upperLeft.x - lowerLeft.x, upperLeft.y - lowerLeft.y};
    const float height = bounds.y1 - bounds.y0;
    const bool isUpsideDown = declaredUp.x * up.x + declaredUp.y * up.y < 0;
    // If the glyphs are upside down, too, they are below the baseline in the font, and appear upright on the page.
    const bool isInUpsideDownText = isUpsideDown && bounds.y0 + bounds.y1 < 0;
    if (isInUpsideDownText || std::hypot(declaredUp.x, declaredUp.y) < height * character.size / 4) {
        const fz_point width = {lowerRight.x - lowerLeft.x, lowerRight.y - lowerLeft.y};
        const auto at = [&](float x, float y) {
            return fz_point{character.origin.x + width.x * x + up.x * y, character.origin.y + width.y * x + up.y * y};
        };
        const float bottom = isUpsideDown ? -bounds.y1 : bounds.y0;
        character.quad = {at(0, bottom + height), at(1, bottom + height), at(0, bottom), at(1, bottom)};
    }
    if (height > highest)
        character.size *= height / usual;
}

} // namespace

void fixType3Metrics(fz_stext_page& text)
{
    std::unordered_map<fz_font*, fz_rect> fonts;
    for (const fz_stext_block* block = text.first_block; block; block = block->next)
        if (block->type == FZ_STEXT_BLOCK_TEXT)
            for (const fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                for (fz_stext_char* character = line->first_char; character; character = character->next) {
                    if (!character->font->t3procs)
                        continue;
                    const auto [font, isNew] = fonts.try_emplace(character->font);
                    if (isNew)
                        font->second = boundsOf(character->font);
                    if (!fz_is_empty_rect(font->second))
                        fixMetrics(*character, *line, font->second);
                }
}

} // namespace rudu::inner
