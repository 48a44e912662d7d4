#include <engine/inner/TextLetters.h>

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
struct Stretch {
    std::u32string text;
    int level = 0;
};

std::vector<Stretch> stretchesOf(const QString& line)
{
    std::vector<Stretch> stretches;
    const auto collect = [](const uint32_t* text, std::size_t length, int level, int, void* result) {
        static_cast<std::vector<Stretch>*>(result)->push_back({std::u32string(text, text + length), level});
    };
    std::vector<uint> text;
    for (const uint letter : line.toUcs4())
        // Some software decomposes "ü" into two characters, and Korean syllables into three.
        if (uint whole = 0;
            !text.empty() && hb_unicode_compose(hb_unicode_funcs_get_default(), text.back(), letter, &whole))
            text.back() = whole;
        else
            text.push_back(letter);
    fz_bidi_direction direction = FZ_BIDI_NEUTRAL; // determined by the first character that has one
    if (!text.empty())
        call([&](fz_context* context) {
            fz_bidi_fragment_text(context, text.data(), text.size(), &direction, collect, &stretches, 0);
        });
    // Puts the parts into visual order: each level reverses all sequences at this level or above.
    const int deepest = stretches.empty() ? 0 : std::ranges::max(stretches, {}, &Stretch::level).level;
    for (int level = deepest; level > 0; --level)
        for (auto first = stretches.begin(); first != stretches.end();) {
            const auto isOutside = [&](const Stretch& stretch) { return stretch.level < level; };
            const auto last = std::find_if(first, stretches.end(), isOutside);
            std::reverse(first, last);
            first = last == stretches.end() ? last : last + 1;
        }
    return stretches;
}

// Whether the character is invisible, and only affects the shape of its neighbors or the position of line breaks.
bool isInvisible(char32_t character)
{
    const bool isSelector =
        (character >= 0xFE00 && character <= 0xFE0F) || (character >= 0xE0100 && character <= 0xE01EF);
    const bool isFormat = character >= 0x200B && QChar::category(character) == QChar::Other_Format;
    return isSelector || isFormat || character == QChar::SoftHyphen;
}

char32_t characterOf(const DrawnLetter& letter)
{
    return letter.text.toUcs4().front();
}

// Whether the character may affect the shape or the position of its neighbors.
bool changesOthers(const DrawnLetter& letter)
{
    constexpr char32_t tatweel = 0x640; // extends an Arabic word
    const char32_t character = characterOf(letter);
    return QChar::isMark(character) || isInvisible(character) || character == tatweel;
}

// Finds the glyph of a character. A combining mark uses the font of the character before it if possible, because
// HarfBuzz can only position it within one font.
DrawnLetter letterOf(char32_t character, fz_font* font, fz_font* before)
{
    DrawnLetter letter;
    letter.text = QStringView(QChar::fromUcs4(character)).toString(); // `QString::fromUcs4` drops U+FEFF
    call([&](fz_context* context) {
        if (before && changesOthers(letter))
            letter.glyph = fz_encode_character(context, before, int(character));
        if (letter.glyph > 0 || (before && isInvisible(character)))
            letter.font = before;
        else
            letter.glyph =
                fz_encode_character_with_fallback(context, font, int(character), 0, FZ_LANG_UNSET, &letter.font);
        letter.width = double(fz_advance_glyph(context, letter.font, letter.glyph, 0));
    });
    return letter;
}

// Assigns the characters of a cluster to its glyphs. A glyph that represents one of the characters by itself gets that
// one. The first of the other glyphs gets all remaining characters.
void nameGlyphs(std::span<DrawnLetter> glyphs, std::span<const DrawnLetter> letters)
{
    std::multimap<int, DrawnLetter*> nameless;
    for (DrawnLetter& glyph : glyphs)
        nameless.emplace(glyph.glyph, &glyph);
    QString left;
    for (const DrawnLetter& letter : letters) {
        if (isInvisible(characterOf(letter)))
            continue;
        if (const auto same = nameless.find(letter.glyph); same != nameless.end()) {
            same->second->text = letter.text;
            nameless.erase(same);
        } else {
            left += letter.text;
        }
    }
    const auto first = std::ranges::find(glyphs, QString(), &DrawnLetter::text);
    (first == glyphs.end() ? glyphs.back() : *first).text += left;
}

// Shapes characters of a single font with HarfBuzz, if necessary. Returns their glyphs from left to right.
std::vector<DrawnLetter> joined(std::vector<DrawnLetter> letters, bool isToTheLeft, bool isSeen)
{
    const bool isPlain = !isSeen || (!isToTheLeft && std::ranges::none_of(letters, changesOthers));
    const FaceHold face = isPlain ? FaceHold() : openFace(letters.front().font);
    if (!face) {
        std::erase_if(letters, [](const DrawnLetter& letter) { return isInvisible(characterOf(letter)); });
        if (isToTheLeft)
            std::ranges::reverse(letters);
        return letters;
    }
    const HarfBuzzFont font(hb_font_create(face.get()));
    const HarfBuzzBuffer buffer(hb_buffer_create());
    for (std::size_t i = 0; i < letters.size(); ++i)
        hb_buffer_add(buffer.get(), characterOf(letters[i]), unsigned(i));
    hb_buffer_set_content_type(buffer.get(), HB_BUFFER_CONTENT_TYPE_UNICODE);
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    hb_buffer_set_flags(buffer.get(),
        hb_buffer_flags_t(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES | HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
    hb_buffer_set_direction(buffer.get(), isToTheLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(font.get(), buffer.get(), nullptr, 0);

    const std::size_t count = hb_buffer_get_length(buffer.get());
    const std::span glyphs(hb_buffer_get_glyph_infos(buffer.get(), nullptr), count);
    const std::span places(hb_buffer_get_glyph_positions(buffer.get(), nullptr), count);
    const double unit = 1.0 / hb_face_get_upem(face.get());
    std::vector<DrawnLetter> result;
    for (std::size_t i = 0; i < count; ++i)
        result.push_back({letters.front().font, int(glyphs[i].codepoint), {}, places[i].x_advance * unit,
            {places[i].x_offset * unit, places[i].y_offset * unit}});
    for (std::size_t first = 0, last = 0; first < count; first = last) { // characters may share glyphs
        while (last < count && glyphs[last].cluster == glyphs[first].cluster)
            ++last;
        const std::size_t next = isToTheLeft ? first - 1 : last; // out of range for the last characters
        const std::size_t end = next < count ? glyphs[next].cluster : letters.size();
        nameGlyphs(std::span(result).subspan(first, last - first),
            std::span(letters).subspan(glyphs[first].cluster, end - glyphs[first].cluster));
    }
    return result;
}

} // namespace

FaceHold openFace(fz_font* font)
{
    unsigned char* data = nullptr;
    const std::size_t size = call([&](fz_context* context) { return fz_buffer_storage(context, font->buffer, &data); });
    const BlobHold file(
        hb_blob_create(reinterpret_cast<char*>(data), unsigned(size), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    return FaceHold(hb_face_count(file.get()) > 0 ? hb_face_create(file.get(), 0) : nullptr);
}

std::unordered_map<int, char32_t> lettersIn(fz_font* font)
{
    std::unordered_map<int, char32_t> letters;
    if (const FaceHold face = openFace(font)) {
        const HarfBuzzFont glyphs(hb_font_create(face.get()));
        const std::unique_ptr<hb_set_t, Destroy<hb_set_destroy>> codes(hb_set_create());
        hb_face_collect_unicodes(face.get(), codes.get());
        constexpr hb_codepoint_t end = 0x20000; // excludes rare Chinese characters; a font may claim a million
        hb_codepoint_t glyph = 0;
        for (hb_codepoint_t code = HB_SET_VALUE_INVALID; hb_set_next(codes.get(), &code) && code < end;)
            if (QChar::isPrint(code) && hb_font_get_nominal_glyph(glyphs.get(), code, &glyph))
                letters.try_emplace(int(glyph), code);
    }
    return letters;
}

std::vector<DrawnLetter> lettersOf(const QString& line, fz_font* font, bool isSeen)
{
    constexpr std::size_t longestPiece = 1000; // HarfBuzz would take a minute for a letter with 100,000 marks
    std::vector<DrawnLetter> letters;
    for (const Stretch& stretch : stretchesOf(line)) {
        const bool isToTheLeft = stretch.level % 2 != 0;
        std::vector<std::vector<DrawnLetter>> pieces; // each with a single font
        fz_font* before = nullptr;
        for (const char32_t character : stretch.text) {
            DrawnLetter letter = letterOf(isToTheLeft ? QChar::mirroredChar(character) : character, font, before);
            if (letter.font != before || pieces.back().size() == longestPiece)
                pieces.emplace_back();
            before = letter.font;
            pieces.back().push_back(std::move(letter));
        }
        if (isToTheLeft)
            std::ranges::reverse(pieces);
        for (std::vector<DrawnLetter>& piece : pieces)
            std::ranges::move(joined(std::move(piece), isToTheLeft, isSeen), std::back_inserter(letters));
    }
    return letters;
}

} // namespace rudu::inner
