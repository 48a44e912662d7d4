#include <engine/TextExtractor.h>

#include <engine/inner/ActualTexts.h>
#include <engine/inner/Document.h>
#include <engine/inner/GuardedDevice.h>
#include <engine/inner/LoadedPage.h>
#include <engine/inner/MirroredLines.h>
#include <engine/inner/ReadingOrder.h>
#include <engine/inner/TextShaping.h>
#include <engine/inner/Type3Metrics.h>

#include <QMultiHash>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <ranges>
#include <span>
#include <unordered_map>

namespace rudu {

using inner::call;

namespace {

using TextPtr = std::unique_ptr<fz_stext_page, inner::Drop<fz_drop_stext_page>>;
using ProcessorPtr = std::unique_ptr<pdf_processor, inner::Drop<pdf_drop_processor>>;

// Skips operators that do not affect text, mainly to avoid loading images. Operators that set a pattern are not
// skipped, because MuPDF does not draw text whose color is unknown.
void ignoreAllButText(pdf_processor& p)
{
    p.op_m = p.op_l = nullptr;
    p.op_c = nullptr;
    p.op_v = p.op_y = p.op_re = nullptr;
    p.op_h = p.op_W = p.op_Wstar = p.op_n = nullptr;
    p.op_S = p.op_s = p.op_F = p.op_f = p.op_fstar = p.op_B = p.op_Bstar = p.op_b = p.op_bstar = nullptr;
    p.op_sh = nullptr;
    p.op_Do_image = nullptr;
}

// Treats empty glyphs without a character as spaces, because some fonts do not map their space glyph to a character.
void mapEmptyGlyphsToSpaces(fz_context* context, const fz_text& text)
{
    const auto isDrawn = [context](fz_font* font, int glyph) {
        const fz_rect ink = fz_bound_glyph(context, font, glyph, fz_identity);
        return ink.x1 - ink.x0 > 0.001F; // MuPDF returns a tiny width for empty glyphs
    };
    for (const fz_text_span* span = text.head; span; span = span->next)
        for (fz_text_item& item : std::span(span->items, std::size_t(span->len)))
            if (item.ucs == FZ_REPLACEMENT_CHARACTER && item.gid >= 0 && !isDrawn(span->font, item.gid))
                item.ucs = ' ';
}

// Takes the width of the glyph from the PDF file if the font has none. This applies above all to invisible fonts over
// scanned pages.
void addMissingWidth(fz_context* context, fz_font& font, int glyph)
{
    if (!font.ft_face || !font.width_table || glyph >= font.glyph_count
        || fz_advance_glyph(context, &font, glyph, 0) != 0)
        return;
    const short width = glyph < font.width_count ? font.width_table[glyph] : font.width_default;
    float& known = font.advance_cache[glyph >> 8][glyph & 0xFF]; // filled by `fz_advance_glyph`
    known = std::max(known, float(width) / 1000);
}

// Flag in a character's code: it belongs to the same glyph as the previous character.
constexpr int sameGlyph = 1 << 24;
// Flag in a character's code: the file does not map the glyph to a character, and the other bits are the glyph's index.
constexpr int unmappedGlyph = 1 << 25;

// Wraps one of the device's text functions. Adds the flags `sameGlyph` and `unmappedGlyph` to the character codes, and
// missing glyph widths to the fonts. In filled text, also turns empty glyphs into spaces.
template <auto function, bool isFilled = false> void wrapTextFunction(fz_device& device)
{
    static const auto read = device.*function;
    device.*function = [](fz_context* context, fz_device* target, const fz_text* text, auto... arguments) {
        if (isFilled)
            mapEmptyGlyphsToSpaces(context, *text);
        for (fz_text_span* span = text->head; span; span = span->next) {
            restoreLegacyMetrics(*span);
            for (fz_text_item& item : std::span(span->items, std::size_t(span->len)))
                if (item.gid < 0) {
                    item.ucs |= sameGlyph;
                } else if (item.ucs != ' ') {
                    addMissingWidth(context, *span->font, item.gid);
                    if (item.ucs == FZ_REPLACEMENT_CHARACTER)
                        item.ucs = unmappedGlyph | item.gid;
                }
        }
        read(context, target, text, arguments...);
    };
}

TextPtr readText(pdf_document* pdf, const inner::LoadedPage& page, fz_matrix upright, inner::ActualTexts& actualTexts)
{
    TextPtr text(call([](fz_context* context) { return fz_new_stext_page(context, fz_infinite_rect); }));
    const inner::DevicePtr device(call([&](fz_context* context) {
        const fz_stext_options options = {FZ_STEXT_PRESERVE_LIGATURES | FZ_STEXT_INHIBIT_SPACES, 1};
        return fz_new_stext_device(context, text.get(), &options);
    }));
    wrapTextFunction<&fz_device::fill_text, true>(*device);
    wrapTextFunction<&fz_device::stroke_text>(*device);
    wrapTextFunction<&fz_device::clip_text>(*device);
    wrapTextFunction<&fz_device::clip_stroke_text>(*device);
    wrapTextFunction<&fz_device::ignore_text>(*device);
    inner::Cancel never;
    inner::runGuarded(*device, never, [&](fz_context* context, fz_device* guarded) {
        const ProcessorPtr processor(
            pdf_new_run_processor(context, pdf, guarded, upright, -1, "View", nullptr, nullptr, never.cookie()));
        ignoreAllButText(*processor);
        actualTexts.connectTo(context, *processor, *text);
        call([&](fz_context*) {
            // MuPDF reports read errors in the cookie, which `runGuarded` checks.
            pdf_process_contents(context, processor.get(), pdf, pdf_page_resources(context, page.get()),
                pdf_page_contents(context, page.get()), never.cookie(), nullptr);
            pdf_close_processor(context, processor.get());
        });
    });
    call([&](fz_context* context) { fz_close_device(context, device.get()); });
    return text;
}

Point2D toPoint(fz_point point, fz_matrix transform)
{
    const fz_point moved = fz_transform_point(point, transform);
    return {double(moved.x), double(moved.y)};
}

// Converts Arabic presentation forms to plain letters. These characters stand for a letter in a certain position of the
// word, or for two letters.
std::u32string decomposePresentationForm(int code)
{
    const std::u32string glyph(1, char32_t(code));
    if (code < 0xFB50 || code > 0xFEFC)
        return glyph;
    const std::u32string characters =
        QString::fromUcs4(glyph.data(), 1).normalized(QString::NormalizationForm_KC).toStdU32String();
    return std::ranges::all_of(characters, [](char32_t character) { return QChar::isLetter(character); }) ? characters
                                                                                                          : glyph;
}

// Extends a character in vertical text to the font size if MuPDF returns only its lower edge.
fz_quad withHeight(fz_quad quad, const fz_stext_line& line, float size)
{
    const bool isFlat = quad.ll.x == quad.lr.x && quad.ll.y == quad.lr.y;
    if (line.wmode == 1 && isFlat)
        for (fz_point* start : {&quad.ll, &quad.ul})
            *start = {start->x - line.dir.x * size, start->y - line.dir.y * size};
    return quad;
}

// Typical descent and ascent, relative to the font size.
constexpr double descent = 0.25;
constexpr double ascent = 0.9;

// The quad of a character with typical descent and ascent. Used for fonts that declare almost no height or descent,
// like the invisible ones over scanned pages, because highlights would otherwise be too thin, or not cover descenders.
TextQuad2D typicalQuad(const fz_stext_char& c, const fz_stext_line& line, const Point2D& width, fz_matrix transform)
{
    const fz_point upVector = fz_transform_vector({line.dir.y * c.size, -line.dir.x * c.size}, transform);
    const Point2D up(double(upVector.x), double(upVector.y));
    const Point2D start = toPoint(c.origin, transform);
    const Point2D end = start + width;
    return {start - up * descent, end - up * descent, end + up * ascent, start + up * ascent};
}

// The quad of a character. Math fonts declare the ascent and descent of their largest symbols, which are reduced to
// typical values here. The height is not compared with the font size for Type 3 fonts, because their glyphs can have
// any size.
TextQuad2D toQuad(const fz_stext_char& c, const fz_stext_line& line, fz_matrix transform)
{
    const fz_quad quad = withHeight(c.quad, line, c.size);
    const Point2D bottomLeft = toPoint(quad.ll, transform);
    const Point2D bottomRight = toPoint(quad.lr, transform);
    const Point2D topRight = toPoint(quad.ur, transform);
    const Point2D topLeft = toPoint(quad.ul, transform);
    constexpr double maxDescent = 0.42; // maximum descent of text fonts, relative to their height
    constexpr double minHeight = 0.6; // relative to the font size, as the next two
    constexpr double minDescent = 0.02;
    constexpr double maxHeight = 2;
    const double size = double(c.size * fz_matrix_expansion(transform));
    const double height = (topLeft - bottomLeft).length();
    const double below = (toPoint(c.origin, transform) - bottomLeft).length();
    const bool isKnown = height >= minHeight * size && below >= minDescent * size;
    if (line.wmode == 0 && !isKnown && !c.font->t3procs)
        return typicalQuad(c, line, bottomRight - bottomLeft, transform);
    const bool isTall = height > maxHeight * size && !c.font->t3procs;
    if (line.wmode == 1 || (below < maxDescent * height && !isTall))
        return {bottomLeft, bottomRight, topRight, topLeft};
    const double bottom = std::max(0.0, (below - descent * size) / height);
    const double top = std::min(1.0, (below + ascent * size) / height);
    return {bottomLeft.interpolate(topLeft, bottom), bottomRight.interpolate(topRight, bottom),
        bottomRight.interpolate(topRight, top), bottomLeft.interpolate(topLeft, top)};
}

bool isRightToLeft(char32_t character)
{
    return character >= 0x590 && character < 0x900; // includes vowel points, which have no direction of their own
}

bool isMark(char32_t character)
{
    return QChar::isMark(character);
}

// Divides the quad of a glyph that stands for several characters. Known ligatures become one character. Otherwise each
// character gets an equal part of the width, and a mark gets the same part as its base character. `text` is in reading
// order, the result from left to right.
std::vector<inner::Character> splitQuad(const TextQuad2D& quad, const std::u32string& text)
{
    static const std::map<std::u32string, char32_t> ligatures = {
        {U"ff", 0xFB00}, {U"fi", 0xFB01}, {U"fl", 0xFB02}, {U"ffi", 0xFB03}, {U"ffl", 0xFB04}, {U"st", 0xFB06}};
    if (const auto found = ligatures.find(text); found != ligatures.end())
        return {{found->second, quad}};
    const auto isNoMark = [](char32_t character) { return !QChar::isMark(character); };
    constexpr std::ptrdiff_t one = 1; // avoids a division by zero if there are only marks
    const double width = 1 / double(std::max(one, std::ranges::count_if(text, isNoMark)));
    const bool isReversed = std::ranges::any_of(text, isRightToLeft);
    std::vector<inner::Character> characters;
    std::ptrdiff_t count = 0;
    for (const char32_t character : text) {
        count += std::ptrdiff_t(isNoMark(character));
        const double to = width * double(std::max(one, count));
        const double from = isReversed ? 1 - to : to - width;
        characters.push_back({character,
            {quad.point1.interpolate(quad.point2, from), quad.point1.interpolate(quad.point2, from + width),
                quad.point4.interpolate(quad.point3, from + width), quad.point4.interpolate(quad.point3, from)}});
    }
    if (isReversed)
        std::ranges::reverse(characters);
    return characters;
}

// Whether the /ActualText of these characters is plausible. Some programs write wrong texts: they assign the letters of
// an Arabic word to its glyphs in reverse order. So the text may contain additional characters, or lack some, but
// usually not both. Exceptions are soft hyphens and zero-width non-joiners, which fonts show as spaces; marks in
// scripts such as Hindi, Tamil or Thai, which fonts draw in parts on both sides of the letter; and Hebrew vowel points,
// which may have the code of a Latin letter.
bool isPlausibleText(std::span<const inner::Character> characters, std::u32string_view text)
{
    const auto isReadable = [](char32_t character) {
        return character != QChar::ReplacementCharacter
            && (QChar::isPrint(character) || QChar::category(character) == QChar::Other_Format);
    };
    const auto isInText = [&](char32_t character) { return text.find(character) != text.npos; };
    const auto isDrawn = [&](char32_t character) {
        return std::ranges::find(characters, character, &inner::Character::code) != characters.end();
    };
    const auto isMovedMark = [](char32_t character) { return character >= 0x900 && isMark(character); };
    return std::ranges::all_of(text, isReadable)
        && (!std::ranges::all_of(characters, isReadable, &inner::Character::code) || std::ranges::all_of(text, isDrawn)
            || std::ranges::all_of(characters, isInText, &inner::Character::code)
            || std::ranges::any_of(text, isMovedMark)
            || (std::ranges::all_of(text, isMark)
                && !std::ranges::all_of(characters, isRightToLeft, &inner::Character::code))
            || text.find_first_not_of(U"\u00AD\u200C") == text.npos);
}

// Replaces the characters from `first` on with their /ActualText. Characters at both ends that stay the same keep their
// quads, because some files have one /ActualText for a whole line.
void setText(std::vector<inner::Character>& characters, std::size_t first, std::u32string_view text)
{
    std::span drawn = std::span(characters).subspan(first);
    if (drawn.empty() || !isPlausibleText(drawn, text))
        return;
    // If only the order differs, right-to-left text does not have to be replaced, because it is reordered later. Text
    // with marks is an exception.
    if (std::ranges::any_of(text, isRightToLeft) && std::ranges::none_of(text, isMark)
        && std::ranges::is_permutation(text, drawn, {}, {}, &inner::Character::code))
        return;
    const auto repeats = [&](const inner::Character& character, char32_t expected) {
        return character.code == expected && !isRightToLeft(expected) && drawn.size() > 1 && text.size() > 1;
    };
    for (; repeats(drawn.front(), text.front()); text.remove_prefix(1))
        drawn = drawn.subspan(1);
    for (; repeats(drawn.back(), text.back()); text.remove_suffix(1))
        drawn = drawn.first(drawn.size() - 1);
    const auto width = [](const inner::Character& character) {
        return (character.quad.point2 - character.quad.point1).length();
    };
    TextQuad2D quad = std::ranges::max_element(drawn, {}, width)->quad;
    for (const inner::Character& character : drawn)
        quad = quad.unite(character.quad);
    const std::vector<inner::Character> replacement = splitQuad(quad, std::u32string(text));
    const auto at = characters.begin() + (drawn.data() - characters.data());
    characters.insert(characters.erase(at, at + std::ssize(drawn)), replacement.begin(), replacement.end());
}

// Returns the combining mark for a separate accent, or 0.
char16_t combiningMarkFor(char32_t accent)
{
    constexpr std::pair<char32_t, char16_t> marks[] = {{U'`', 0x300}, {0xB4, 0x301}, {U'^', 0x302}, {0x2C6, 0x302},
        {U'~', 0x303}, {0x2DC, 0x303}, {0xAF, 0x304}, {0x2D8, 0x306}, {0x2D9, 0x307}, {0xA8, 0x308}, {0x2DA, 0x30A},
        {0x2DD, 0x30B}, {0x2C7, 0x30C}, {0xB8, 0x327}, {0x2DB, 0x328}};
    const auto* const found = std::ranges::find(marks, accent, &std::pair<char32_t, char16_t>::first);
    return found == std::end(marks) ? 0 : found->second;
}

// Older files draw an accent and its letter separately, in either order. Combines them into one character.
void composeAccents(std::vector<inner::Character>& characters)
{
    const auto join = [](const inner::Character& accent, inner::Character& letter) {
        constexpr char32_t dotlessI = 0x131;
        const char32_t plain = letter.code == dotlessI ? U'i' : letter.code;
        const QString joined = (QString::fromUcs4(&plain, 1) + QChar(combiningMarkFor(accent.code)))
                                   .normalized(QString::NormalizationForm_C);
        if (joined.size() != 1 || !letter.quad.contains(accent.quad.bounds().center()))
            return false;
        letter.code = joined[0].unicode();
        return true;
    };
    auto kept = characters.end();
    for (auto character = characters.end(); character != characters.begin();) {
        --character;
        const bool isJoined = combiningMarkFor(character->code)
            && ((kept != characters.end() && join(*character, *kept))
                || (character != characters.begin() && join(*character, *std::prev(character))));
        if (!isJoined)
            *--kept = *character;
    }
    characters.erase(characters.begin(), kept);
}

// Looks up characters in the font itself, for glyphs that the file does not map to characters.
class FontCharacterMaps {
public:
    int characterOf(fz_font* font, int glyph)
    {
        const auto [found, isNew] = _fonts.try_emplace(font);
        if (isNew && !font->flags.ft_substitute && _remaining > 0) {
            found->second = inner::charactersByGlyph(font);
            _remaining -= std::ssize(found->second);
        }
        const auto character = found->second.find(glyph);
        return character == found->second.end() ? FZ_REPLACEMENT_CHARACTER : int(character->second);
    }

private:
    std::unordered_map<fz_font*, std::unordered_map<int, char32_t>> _fonts;
    // Limits the number of characters in memory, because a small file may have a thousand fonts with 65,000 each.
    std::ptrdiff_t _remaining = 500'000;
};

inner::TextFragment toFragment(const fz_stext_line& line, inner::ActualTexts& actualTexts, FontCharacterMaps& fontMaps,
    fz_matrix toPage, const Rectangle2D& visible)
{
    inner::TextFragment fragment;
    const fz_point direction = fz_transform_vector(line.dir, toPage);
    constexpr double degrees = 180 / std::numbers::pi;
    if (const double angle = std::atan2(double(direction.y), double(direction.x)) * degrees; !std::isnan(angle))
        fragment.angle = angle;
    fragment.start = toPoint(line.first_char->origin, toPage);
    fragment.end = toPoint(line.last_char->origin, toPage);

    std::vector<inner::Character>& characters = fragment.characters;
    std::u32string glyph; // characters of the current glyph
    TextQuad2D glyphQuad;
    const auto endGlyph = [&] {
        if (glyph.size() == 1)
            characters.push_back({glyph.front(), glyphQuad});
        else if (!glyph.empty())
            std::ranges::copy(splitQuad(glyphQuad, glyph), std::back_inserter(characters));
        glyph.clear();
    };
    const inner::ActualTexts::Text* text = nullptr;
    std::size_t textStart = 0;
    for (const fz_stext_char* c = line.first_char; c; c = c->next) {
        const int code =
            c->c & unmappedGlyph ? fontMaps.characterOf(c->font, c->c & ~unmappedGlyph) : c->c & ~sameGlyph;
        const TextQuad2D quad = toQuad(*c, line, toPage);
        // Characters without a width belong to the previous glyph, except marks, and the end of "لا" in some fonts.
        const bool hasOwnPosition =
            quad.point1 != quad.point2 || QChar::isMark(char32_t(code)) || isRightToLeft(char32_t(code));
        if (hasOwnPosition && !(c->c & sameGlyph))
            endGlyph();
        if (const auto* const next = actualTexts.startingWith(*c)) {
            endGlyph();
            text = next;
            textStart = characters.size();
        }
        if (code >= 0x20 && visible.contains(quad.bounds().center())) {
            if (glyph.empty())
                glyphQuad = quad;
            glyph += decomposePresentationForm(code);
            fragment.fontSize = std::max(fragment.fontSize, double(c->size * fz_matrix_expansion(toPage)));
        }
        if (text && text->last == c) {
            endGlyph();
            setText(characters, textStart, text->characters);
        }
    }
    endGlyph();
    composeAccents(characters);
    return fragment;
}

// Removes duplicates of text. Some programs simulate bold text by drawing it several times with a tiny offset, and
// split it into different lines each time.
class DuplicateTextFilter {
public:
    void add(inner::TextFragment fragment)
    {
        std::vector<Spot*> spots;
        std::erase_if(fragment.characters, [&](const inner::Character& character) {
            Spot& spot = spotOf(character);
            // Within a line, only removes characters with a width, because several characters of one glyph may have the
            // same position. Keeps unknown characters, because they may differ.
            if (spot.lastLine == _lines.size())
                return character.quad.point1 != character.quad.point2 && character.code != QChar::ReplacementCharacter;
            spot.lastLine = _lines.size();
            ++spot.lineCount;
            spots.push_back(&spot);
            return false;
        });
        _lines.push_back({std::move(fragment), std::move(spots)});
    }

    // Returns the lines, except those whose characters are all in other lines, too.
    std::vector<inner::TextFragment> take()
    {
        std::vector<inner::TextFragment> fragments;
        for (auto& [fragment, spots] : _lines | std::views::reverse)
            if (std::ranges::all_of(spots, [](const Spot* spot) { return spot->lineCount > 1; }))
                std::ranges::for_each(spots, [](Spot* spot) { --spot->lineCount; });
            else
                fragments.push_back(std::move(fragment));
        std::ranges::reverse(fragments);
        return fragments;
    }

private:
    // A position where the same character is drawn once or several times.
    struct Spot {
        Point2D position;
        std::size_t lineCount = 0;
        std::size_t lastLine = SIZE_MAX;
    };
    struct Line {
        inner::TextFragment fragment;
        std::vector<Spot*> spots;
    };

    Spot& spotOf(const inner::Character& character)
    {
        const TextQuad2D& quad = character.quad;
        const Point2D position = quad.point1;
        const double height = (quad.point4 - position).length();
        const double width = (quad.point2 - position).length();
        // The tolerance is smaller for narrow characters, because the next one may be closer.
        const double tolerance = std::max(width > 0 ? std::min(0.12 * height, 0.5 * width) : 0.12 * height, 0.001);
        const auto cellAt = [&](double x, double y) {
            return qHashMulti(0, character.code, std::floor((position.x + x) / (2 * tolerance)),
                std::floor((position.y + y) / (2 * tolerance)));
        };
        for (const double x : {-tolerance, tolerance})
            for (const double y : {-tolerance, tolerance})
                for (auto [spot, end] = _spots.equal_range(cellAt(x, y)); spot != end; ++spot)
                    if ((spot->second.position - position).length() < tolerance)
                        return spot->second;
        return _spots.emplace(cellAt(0, 0), Spot{position})->second;
    }

    std::vector<Line> _lines;
    // Hashed by character and grid cell, because a page such as a map may contain the same character many thousand
    // times.
    std::unordered_multimap<std::size_t, Spot> _spots;
};

} // namespace

TextExtractor::TextExtractor(const Page& page)
{
    const PDFDoc& document = *page.obj().document();
    std::vector<inner::TextFragment> fragments;
    {
        const inner::ReadLock lock(document);
        const inner::LoadedPage loaded(page);
        const fz_matrix toPage = loaded.toPageSpace();
        inner::ActualTexts actualTexts;
        const TextPtr text = readText(inner::Access::pdf(document), loaded, fz_invert_matrix(toPage), actualTexts);
        inner::unmirrorLines(*text);
        inner::fixType3Metrics(*text);
        const Rectangle2D visible = page.cropBox();
        FontCharacterMaps fontMaps;
        DuplicateTextFilter filter;
        for (const fz_stext_block* block = text->first_block; block; block = block->next)
            if (block->type == FZ_STEXT_BLOCK_TEXT)
                for (const fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                    filter.add(toFragment(*line, actualTexts, fontMaps, toPage, visible));
        fragments = filter.take();
    }
    _lines = inner::arrange(fragments);
}

} // namespace rudu
