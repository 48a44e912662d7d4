#include <engine/inner/TextLetters.h>

#include <algorithm>
#include <QList>
#include <string>

namespace rudu::inner {

namespace {

using HarfBuzzFont = std::unique_ptr<hb_font_t, Destroy<hb_font_destroy>>;
using HarfBuzzBuffer = std::unique_ptr<hb_buffer_t, Destroy<hb_buffer_destroy>>;

// A piece of a line that runs in one direction: an odd level means to the left.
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
    const QList<uint> text = line.toUcs4();
    fz_bidi_direction direction = FZ_BIDI_NEUTRAL; // that of the first letter which has one
    if (!text.empty())
        call([&](fz_context* context) {
            fz_bidi_fragment_text(context, text.data(), std::size_t(text.size()), &direction, collect, &stretches, 0);
        });
    // What is deeper inside is turned around once more.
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

DrawnLetter letterOf(char32_t character, fz_font* font)
{
    DrawnLetter letter;
    letter.text = QStringView(QChar::fromUcs4(character)).toString(); // `QString::fromUcs4` drops U+FEFF
    call([&](fz_context* context) {
        letter.glyph = fz_encode_character_with_fallback(context, font, int(character), 0, FZ_LANG_UNSET, &letter.font);
        letter.width = double(fz_advance_glyph(context, letter.font, letter.glyph, 0));
    });
    return letter;
}

// The letters of one font from left to right, in the forms that they have beside each other.
std::vector<DrawnLetter> joined(const std::vector<DrawnLetter>& letters)
{
    const FaceHold face = openFace(letters.front().font);
    if (!face)
        return {letters.rbegin(), letters.rend()};
    const HarfBuzzFont font(hb_font_create(face.get()));
    const HarfBuzzBuffer buffer(hb_buffer_create());
    for (std::size_t i = 0; i < letters.size(); ++i)
        hb_buffer_add(buffer.get(), letters[i].text.toUcs4().front(), unsigned(i));
    hb_buffer_set_content_type(buffer.get(), HB_BUFFER_CONTENT_TYPE_UNICODE);
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    hb_buffer_set_direction(buffer.get(), HB_DIRECTION_RTL);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(font.get(), buffer.get(), nullptr, 0);

    unsigned count = 0;
    const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    std::vector<DrawnLetter> result;
    std::size_t end = letters.size();
    for (unsigned i = 0; i < count; ++i) {
        DrawnLetter& letter = result.emplace_back();
        letter.font = letters.front().font;
        letter.glyph = int(glyphs[i].codepoint);
        letter.width =
            call([&](fz_context* context) { return double(fz_advance_glyph(context, letter.font, letter.glyph, 0)); });
        for (std::size_t k = glyphs[i].cluster; k < end; ++k) // two letters may share a form
            letter.text += letters[k].text;
        end = std::min<std::size_t>(end, glyphs[i].cluster);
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

std::vector<DrawnLetter> lettersOf(const QString& line, fz_font* font)
{
    std::vector<DrawnLetter> letters;
    for (const Stretch& stretch : stretchesOf(line)) {
        const bool isToTheLeft = stretch.level % 2 != 0;
        std::vector<DrawnLetter> own;
        for (const char32_t character : stretch.text)
            own.push_back(letterOf(isToTheLeft ? QChar::mirroredChar(character) : character, font));
        if (!isToTheLeft) {
            letters.insert(letters.end(), own.begin(), own.end());
            continue;
        }
        for (auto last = own.end(); last != own.begin();) {
            const auto isOther = [&](const DrawnLetter& letter) { return letter.font != (last - 1)->font; };
            const auto first = std::find_if(std::make_reverse_iterator(last), own.rend(), isOther).base();
            const std::vector<DrawnLetter> part = joined({first, last});
            letters.insert(letters.end(), part.begin(), part.end());
            last = first;
        }
    }
    return letters;
}

} // namespace rudu::inner
