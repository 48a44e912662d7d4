#include <engine/inner/TextShaping.h>

#include <algorithm>
#include <map>
#include <QList>
#include <span>
#include <string>

namespace rudu::inner {

namespace {

using HarfBuzzFont = std::unique_ptr<hb_font_t, Destroy<hb_font_destroy>>;
using HarfBuzzBuffer = std::unique_ptr<hb_buffer_t, Destroy<hb_buffer_destroy>>;

// Part of a line that runs in one direction. Odd levels are right-to-left, as in the Unicode bidirectional algorithm.
struct BidiRun {
    std::u32string text;
    int level = 0;
};

std::vector<BidiRun> bidiRunsOf(const QString& line)
{
    std::vector<BidiRun> runs;
    const auto collect = [](const uint32_t* text, std::size_t length, int level, int, void* result) {
        static_cast<std::vector<BidiRun>*>(result)->push_back({std::u32string(text, text + length), level});
    };
    std::vector<uint> text;
    for (const uint codePoint : line.toUcs4())
        // Composes characters that some software decomposes, such as "ü" into two, and Korean syllables into three.
        if (uint whole = 0;
            !text.empty() && hb_unicode_compose(hb_unicode_funcs_get_default(), text.back(), codePoint, &whole))
            text.back() = whole;
        else
            text.push_back(codePoint);
    fz_bidi_direction direction = FZ_BIDI_NEUTRAL; // determined by the first character with a direction
    if (!text.empty())
        call([&](fz_context* context) {
            fz_bidi_fragment_text(context, text.data(), text.size(), &direction, collect, &runs, 0);
        });
    // Puts the parts into visual order. Starts at the highest level, and reverses each sequence of parts that have this
    // level or a higher one.
    const int maxLevel = runs.empty() ? 0 : std::ranges::max(runs, {}, &BidiRun::level).level;
    for (int level = maxLevel; level > 0; --level)
        for (auto first = runs.begin(); first != runs.end();) {
            const auto isOutside = [&](const BidiRun& run) { return run.level < level; };
            const auto last = std::find_if(first, runs.end(), isOutside);
            std::reverse(first, last);
            first = last == runs.end() ? last : last + 1;
        }
    return runs;
}

// Whether the character is invisible, and only affects the shape of its neighbors or the position of line breaks.
bool isInvisible(char32_t character)
{
    const bool isSelector =
        (character >= 0xFE00 && character <= 0xFE0F) || (character >= 0xE0100 && character <= 0xE01EF);
    const bool isFormat = character >= 0x200B && QChar::category(character) == QChar::Other_Format;
    return isSelector || isFormat || character == QChar::SoftHyphen;
}

char32_t characterOf(const ShapedGlyph& glyph)
{
    return glyph.text.toUcs4().front();
}

// Whether the character may affect the shape or the position of its neighbors.
bool affectsNeighbors(const ShapedGlyph& glyph)
{
    constexpr char32_t tatweel = 0x640; // extends an Arabic word
    const char32_t character = characterOf(glyph);
    return QChar::isMark(character) || isInvisible(character) || character == tatweel;
}

// Finds the glyph of a character. A combining mark uses the font of the character before it if possible, because
// HarfBuzz can only position it within one font.
ShapedGlyph glyphFor(char32_t character, fz_font* font, fz_font* previousFont)
{
    ShapedGlyph shaped;
    shaped.text = QStringView(QChar::fromUcs4(character)).toString(); // `QString::fromUcs4` drops U+FEFF
    call([&](fz_context* context) {
        if (previousFont && affectsNeighbors(shaped))
            shaped.glyph = fz_encode_character(context, previousFont, int(character));
        if (shaped.glyph > 0 || (previousFont && isInvisible(character)))
            shaped.font = previousFont;
        else
            shaped.glyph =
                fz_encode_character_with_fallback(context, font, int(character), 0, FZ_LANG_UNSET, &shaped.font);
        shaped.width = double(fz_advance_glyph(context, shaped.font, shaped.glyph, 0));
    });
    return shaped;
}

// Assigns the characters of a cluster to its glyphs. A glyph that represents one of the characters by itself gets that
// character. The first of the remaining glyphs gets all other characters.
void assignCharacters(std::span<ShapedGlyph> glyphs, std::span<const ShapedGlyph> characters)
{
    std::multimap<int, ShapedGlyph*> unassigned;
    for (ShapedGlyph& glyph : glyphs)
        unassigned.emplace(glyph.glyph, &glyph);
    QString remaining;
    for (const ShapedGlyph& character : characters) {
        if (isInvisible(characterOf(character)))
            continue;
        if (const auto same = unassigned.find(character.glyph); same != unassigned.end()) {
            same->second->text = character.text;
            unassigned.erase(same);
        } else {
            remaining += character.text;
        }
    }
    const auto first = std::ranges::find(glyphs, QString(), &ShapedGlyph::text);
    (first == glyphs.end() ? glyphs.back() : *first).text += remaining;
}

// Shapes characters of a single font with HarfBuzz, if necessary. Returns their glyphs from left to right.
std::vector<ShapedGlyph> shape(std::vector<ShapedGlyph> characters, bool isRightToLeft, bool isVisible)
{
    const bool isPlain = !isVisible || (!isRightToLeft && std::ranges::none_of(characters, affectsNeighbors));
    const FacePtr face = isPlain ? FacePtr() : openFace(characters.front().font);
    if (!face) {
        std::erase_if(characters, [](const ShapedGlyph& character) { return isInvisible(characterOf(character)); });
        if (isRightToLeft)
            std::ranges::reverse(characters);
        return characters;
    }
    const HarfBuzzFont font(hb_font_create(face.get()));
    const HarfBuzzBuffer buffer(hb_buffer_create());
    for (std::size_t i = 0; i < characters.size(); ++i)
        hb_buffer_add(buffer.get(), characterOf(characters[i]), unsigned(i));
    hb_buffer_set_content_type(buffer.get(), HB_BUFFER_CONTENT_TYPE_UNICODE);
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    hb_buffer_set_flags(buffer.get(),
        hb_buffer_flags_t(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES | HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
    hb_buffer_set_direction(buffer.get(), isRightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(font.get(), buffer.get(), nullptr, 0);

    const std::size_t count = hb_buffer_get_length(buffer.get());
    const std::span glyphs(hb_buffer_get_glyph_infos(buffer.get(), nullptr), count);
    const std::span positions(hb_buffer_get_glyph_positions(buffer.get(), nullptr), count);
    const double unit = 1.0 / hb_face_get_upem(face.get());
    std::vector<ShapedGlyph> result;
    for (std::size_t i = 0; i < count; ++i)
        result.push_back({characters.front().font, int(glyphs[i].codepoint), {}, positions[i].x_advance * unit,
            {positions[i].x_offset * unit, positions[i].y_offset * unit}});
    // Assigns the characters to the glyphs, one HarfBuzz cluster at a time.
    for (std::size_t first = 0, last = 0; first < count; first = last) {
        while (last < count && glyphs[last].cluster == glyphs[first].cluster)
            ++last;
        // Index of a glyph in the next cluster in reading order. It is `count` or higher if there is none (0 - 1 wraps
        // around).
        const std::size_t next = isRightToLeft ? first - 1 : last;
        const std::size_t end = next < count ? glyphs[next].cluster : characters.size();
        assignCharacters(std::span(result).subspan(first, last - first),
            std::span(characters).subspan(glyphs[first].cluster, end - glyphs[first].cluster));
    }
    return result;
}

} // namespace

FacePtr openFace(fz_font* font)
{
    unsigned char* data = nullptr;
    const std::size_t size = call([&](fz_context* context) { return fz_buffer_storage(context, font->buffer, &data); });
    const BlobPtr file(
        hb_blob_create(reinterpret_cast<char*>(data), unsigned(size), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    return FacePtr(hb_face_count(file.get()) > 0 ? hb_face_create(file.get(), 0) : nullptr);
}

std::unordered_map<int, char32_t> charactersByGlyph(fz_font* font)
{
    std::unordered_map<int, char32_t> characters;
    if (const FacePtr face = openFace(font)) {
        const HarfBuzzFont glyphs(hb_font_create(face.get()));
        const std::unique_ptr<hb_set_t, Destroy<hb_set_destroy>> codes(hb_set_create());
        hb_face_collect_unicodes(face.get(), codes.get());
        constexpr hb_codepoint_t end = 0x20000; // excludes rare Chinese characters; a font may claim a million
        const auto glyphOf = [&](hb_codepoint_t code) {
            hb_codepoint_t glyph = 0;
            hb_font_get_nominal_glyph(glyphs.get(), code, &glyph);
            return int(glyph);
        };
        // Older Cyrillic fonts map the codes of Windows-1251, too, so that "À" has the glyph of "А".
        const bool hasWindowsCodes = glyphOf(0xC0) > 0 && glyphOf(0xC0) == glyphOf(0x410);
        for (hb_codepoint_t code = HB_SET_VALUE_INVALID; hb_set_next(codes.get(), &code) && code < end;)
            if (const int glyph = glyphOf(code); QChar::isPrint(code) && glyph > 0) {
                char32_t& character = characters.try_emplace(glyph, code).first->second;
                if (hasWindowsCodes && character >= 0x80 && character < 0x100)
                    character = code;
            }
    }
    return characters;
}

std::vector<ShapedGlyph> shapeLine(const QString& line, fz_font* font, bool isVisible)
{
    constexpr std::size_t maxPieceLength = 1000; // HarfBuzz would take a minute for a letter with 100,000 marks
    std::vector<ShapedGlyph> glyphs;
    for (const BidiRun& run : bidiRunsOf(line)) {
        const bool isRightToLeft = run.level % 2 != 0;
        std::vector<std::vector<ShapedGlyph>> pieces; // each with a single font
        fz_font* previousFont = nullptr;
        for (const char32_t character : run.text) {
            ShapedGlyph shaped =
                glyphFor(isRightToLeft ? QChar::mirroredChar(character) : character, font, previousFont);
            if (shaped.font != previousFont || pieces.back().size() == maxPieceLength)
                pieces.emplace_back();
            previousFont = shaped.font;
            pieces.back().push_back(std::move(shaped));
        }
        if (isRightToLeft)
            std::ranges::reverse(pieces);
        for (std::vector<ShapedGlyph>& piece : pieces)
            std::ranges::move(shape(std::move(piece), isRightToLeft, isVisible), std::back_inserter(glyphs));
    }
    return glyphs;
}

} // namespace rudu::inner
