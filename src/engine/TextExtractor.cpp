#include <engine/TextExtractor.h>

#include <engine/inner/Document.h>
#include <engine/inner/DrawnFonts.h>
#include <engine/inner/GuardedDevice.h>
#include <engine/inner/LoadedPage.h>
#include <engine/inner/MeantTexts.h>
#include <engine/inner/TextLayout.h>
#include <engine/inner/TextLetters.h>
#include <engine/inner/TurnedLines.h>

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

using TextHold = std::unique_ptr<fz_stext_page, inner::Drop<fz_drop_stext_page>>;
using ProcessorHold = std::unique_ptr<pdf_processor, inner::Drop<pdf_drop_processor>>;

// Skips operators that do not affect text, above all so that images are not loaded. Patterns are kept, because text
// with an unknown color is not drawn.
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

// Some fonts do not map their space glyph to a character. Glyphs without a character that draw nothing are treated as
// spaces.
void nameBlanks(fz_context* context, const fz_text& text)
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

void readBlanksToo(fz_device& device)
{
    static const auto read = device.fill_text;
    device.fill_text = [](fz_context* context, fz_device* target, const fz_text* text, fz_matrix transform,
                           fz_colorspace* space, const float* color, float alpha, fz_color_params parameters) {
        nameBlanks(context, *text);
        read(context, target, text, transform, space, color, alpha, parameters);
    };
}

// Some fonts have no glyph widths, above all the invisible ones over scanned pages. Uses the widths in the PDF file
// instead.
void measure(fz_context* context, fz_font& font, int glyph)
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
constexpr int unnamed = 1 << 25;

// Wraps one of the device's text functions, so that the codes contain these flags, and missing widths are known.
template <auto function> void prepare(fz_device& device)
{
    static const auto read = device.*function;
    device.*function = [](fz_context* context, fz_device* target, const fz_text* text, auto... arguments) {
        for (fz_text_span* span = text->head; span; span = span->next) {
            tellAsBefore(*span);
            for (fz_text_item& item : std::span(span->items, std::size_t(span->len)))
                if (item.gid < 0) {
                    item.ucs |= sameGlyph;
                } else if (item.ucs != ' ') {
                    measure(context, *span->font, item.gid);
                    if (item.ucs == FZ_REPLACEMENT_CHARACTER)
                        item.ucs = unnamed | item.gid;
                }
        }
        read(context, target, text, arguments...);
    };
}

TextHold readText(pdf_document* pdf, const inner::LoadedPage& page, fz_matrix upright, inner::MeantTexts& meant)
{
    TextHold text(call([](fz_context* context) { return fz_new_stext_page(context, fz_infinite_rect); }));
    const inner::DeviceHold device(call([&](fz_context* context) {
        const fz_stext_options options = {FZ_STEXT_PRESERVE_LIGATURES | FZ_STEXT_INHIBIT_SPACES, 1};
        return fz_new_stext_device(context, text.get(), &options);
    }));
    prepare<&fz_device::fill_text>(*device);
    prepare<&fz_device::stroke_text>(*device);
    prepare<&fz_device::clip_text>(*device);
    prepare<&fz_device::clip_stroke_text>(*device);
    prepare<&fz_device::ignore_text>(*device);
    readBlanksToo(*device);
    inner::Cancel never;
    inner::runGuarded(*device, never, [&](fz_context* context, fz_device* guarded) {
        const ProcessorHold processor(
            pdf_new_run_processor(context, pdf, guarded, upright, -1, "View", nullptr, nullptr, never.cookie()));
        ignoreAllButText(*processor);
        meant.listenTo(context, *processor, *text);
        call([&](fz_context*) {
            pdf_process_contents(context, processor.get(), pdf, pdf_page_resources(context, page.get()),
                pdf_page_contents(context, page.get()), never.cookie(), nullptr); // read by `runGuarded`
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
std::u32string plainLetters(int code)
{
    const std::u32string glyph(1, char32_t(code));
    if (code < 0xFB50 || code > 0xFEFC)
        return glyph;
    const std::u32string letters =
        QString::fromUcs4(glyph.data(), 1).normalized(QString::NormalizationForm_KC).toStdU32String();
    return std::ranges::all_of(letters, [](char32_t letter) { return QChar::isLetter(letter); }) ? letters : glyph;
}

// In vertical text, MuPDF returns only the lower edge of some characters. Extends it to the font size.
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
TextQuad2D usualQuad(const fz_stext_char& c, const fz_stext_line& line, const Point2D& width, fz_matrix transform)
{
    const fz_point way = fz_transform_vector({line.dir.y * c.size, -line.dir.x * c.size}, transform);
    const Point2D up(double(way.x), double(way.y));
    const Point2D start = toPoint(c.origin, transform);
    const Point2D end = start + width;
    return {start - up * descent, end - up * descent, end + up * ascent, start + up * ascent};
}

// The quad of a character. Math fonts declare the height of their largest symbols, and may reach as far down as up, so
// that is reduced to typical values. The height is not compared with the font size for Type 3 fonts, because their
// glyphs can have any size.
TextQuad2D toQuad(const fz_stext_char& c, const fz_stext_line& line, fz_matrix transform)
{
    const fz_quad quad = withHeight(c.quad, line, c.size);
    const Point2D bottomLeft = toPoint(quad.ll, transform);
    const Point2D bottomRight = toPoint(quad.lr, transform);
    const Point2D topRight = toPoint(quad.ur, transform);
    const Point2D topLeft = toPoint(quad.ul, transform);
    constexpr double deepest = 0.42; // maximum descent of text fonts, relative to their height
    constexpr double lowest = 0.6; // relative to the font size, as the next two
    constexpr double shallowest = 0.02;
    constexpr double highest = 2;
    const double size = double(c.size * fz_matrix_expansion(transform));
    const double height = (topLeft - bottomLeft).length();
    const double below = (toPoint(c.origin, transform) - bottomLeft).length();
    const bool isKnown = height >= lowest * size && below >= shallowest * size;
    if (line.wmode == 0 && !isKnown && !c.font->t3procs)
        return usualQuad(c, line, bottomRight - bottomLeft, transform);
    const bool isTall = height > highest * size && !c.font->t3procs;
    if (line.wmode == 1 || (below < deepest * height && !isTall))
        return {bottomLeft, bottomRight, topRight, topLeft};
    const double bottom = std::max(0.0, (below - descent * size) / height);
    const double top = std::min(1.0, (below + ascent * size) / height);
    return {bottomLeft.interpolate(topLeft, bottom), bottomRight.interpolate(topRight, bottom),
        bottomRight.interpolate(topRight, top), bottomLeft.interpolate(topLeft, top)};
}

bool isRightToLeft(char32_t letter)
{
    return letter >= 0x590 && letter < 0x900; // includes vowel points, which have no direction of their own
}

bool isMark(char32_t letter)
{
    return QChar::isMark(letter);
}

// Divides the quad of a glyph between its characters. Known ligatures become one character. Otherwise each character
// gets an equal part of the width, and marks that of their base character. `text` is in reading order, the result from
// left to right.
std::vector<inner::Letter> share(const TextQuad2D& place, const std::u32string& text)
{
    static const std::map<std::u32string, char32_t> ligatures = {
        {U"ff", 0xFB00}, {U"fi", 0xFB01}, {U"fl", 0xFB02}, {U"ffi", 0xFB03}, {U"ffl", 0xFB04}, {U"st", 0xFB06}};
    if (const auto found = ligatures.find(text); found != ligatures.end())
        return {{found->second, place}};
    const auto isNoMark = [](char32_t letter) { return !QChar::isMark(letter); };
    constexpr std::ptrdiff_t one = 1; // for marks without a base character
    const double width = 1 / double(std::max(one, std::ranges::count_if(text, isNoMark)));
    const bool isTurned = std::ranges::any_of(text, isRightToLeft);
    std::vector<inner::Letter> letters;
    std::ptrdiff_t count = 0;
    for (const char32_t letter : text) {
        count += std::ptrdiff_t(isNoMark(letter));
        const double to = width * double(std::max(one, count));
        const double from = isTurned ? 1 - to : to - width;
        letters.push_back({letter,
            {place.point1.interpolate(place.point2, from), place.point1.interpolate(place.point2, from + width),
                place.point4.interpolate(place.point3, from + width), place.point4.interpolate(place.point3, from)}});
    }
    if (isTurned)
        std::ranges::reverse(letters);
    return letters;
}

// Whether the text that the file specifies for these characters is plausible. It is usually wrong if it differs from
// the font's characters in more than additional or missing ones, because some programs assign the text of Arabic words
// in reverse order. There are exceptions: soft hyphens and zero-width non-joiners, which fonts show as spaces; marks in
// scripts such as Hindi, Tamil or Thai, which fonts draw in parts on both sides of the letter; and Hebrew vowel points,
// which may have the code of a Latin letter.
bool canMean(std::span<const inner::Letter> letters, std::u32string_view text)
{
    const auto isReadable = [](char32_t letter) {
        return letter != QChar::ReplacementCharacter
            && (QChar::isPrint(letter) || QChar::category(letter) == QChar::Other_Format);
    };
    const auto isInText = [&](char32_t letter) { return text.find(letter) != text.npos; };
    const auto isDrawn = [&](char32_t letter) {
        return std::ranges::find(letters, letter, &inner::Letter::code) != letters.end();
    };
    const auto isMovedMark = [](char32_t letter) { return letter >= 0x900 && isMark(letter); };
    return std::ranges::all_of(text, isReadable)
        && (!std::ranges::all_of(letters, isReadable, &inner::Letter::code) || std::ranges::all_of(text, isDrawn)
            || std::ranges::all_of(letters, isInText, &inner::Letter::code) || std::ranges::any_of(text, isMovedMark)
            || (std::ranges::all_of(text, isMark) && !std::ranges::all_of(letters, isRightToLeft, &inner::Letter::code))
            || text.find_first_not_of(U"\u00AD\u200C") == text.npos);
}

// Replaces the characters from `first` on with the text that the file specifies. Characters at both ends that stay the
// same keep their quads, because some files specify the text of a whole line.
void setText(std::vector<inner::Letter>& letters, std::size_t first, std::u32string_view text)
{
    std::span drawn = std::span(letters).subspan(first);
    if (drawn.empty() || !canMean(drawn, text))
        return;
    // Right-to-left words, and numbers among them, are reordered later, unless they contain marks.
    if (std::ranges::any_of(text, isRightToLeft) && std::ranges::none_of(text, isMark)
        && std::ranges::is_permutation(text, drawn, {}, {}, &inner::Letter::code))
        return;
    const auto repeats = [&](const inner::Letter& letter, char32_t meant) {
        return letter.code == meant && !isRightToLeft(meant) && drawn.size() > 1 && text.size() > 1;
    };
    for (; repeats(drawn.front(), text.front()); text.remove_prefix(1))
        drawn = drawn.subspan(1);
    for (; repeats(drawn.back(), text.back()); text.remove_suffix(1))
        drawn = drawn.first(drawn.size() - 1);
    const auto width = [](const inner::Letter& letter) { return (letter.quad.point2 - letter.quad.point1).length(); };
    TextQuad2D place = std::ranges::max_element(drawn, {}, width)->quad;
    for (const inner::Letter& letter : drawn)
        place = place.unite(letter.quad);
    const std::vector<inner::Letter> meant = share(place, std::u32string(text));
    const auto at = letters.begin() + (drawn.data() - letters.data());
    letters.insert(letters.erase(at, at + std::ssize(drawn)), meant.begin(), meant.end());
}

// Returns the combining mark for a separate accent, or 0.
char16_t markOf(char32_t accent)
{
    constexpr std::pair<char32_t, char16_t> marks[] = {{U'`', 0x300}, {0xB4, 0x301}, {U'^', 0x302}, {0x2C6, 0x302},
        {U'~', 0x303}, {0x2DC, 0x303}, {0xAF, 0x304}, {0x2D8, 0x306}, {0x2D9, 0x307}, {0xA8, 0x308}, {0x2DA, 0x30A},
        {0x2DD, 0x30B}, {0x2C7, 0x30C}, {0xB8, 0x327}, {0x2DB, 0x328}};
    const auto* const found = std::ranges::find(marks, accent, &std::pair<char32_t, char16_t>::first);
    return found == std::end(marks) ? 0 : found->second;
}

// Older files draw an accent and its letter separately, in either order. Combines them into one character.
void joinAccents(std::vector<inner::Letter>& letters)
{
    const auto join = [](const inner::Letter& accent, inner::Letter& letter) {
        constexpr char32_t dotlessI = 0x131;
        const char32_t plain = letter.code == dotlessI ? U'i' : letter.code;
        const QString joined =
            (QString::fromUcs4(&plain, 1) + QChar(markOf(accent.code))).normalized(QString::NormalizationForm_C);
        if (joined.size() != 1 || !letter.quad.contains(accent.quad.bounds().center()))
            return false;
        letter.code = joined[0].unicode();
        return true;
    };
    auto kept = letters.end();
    for (auto letter = letters.end(); letter != letters.begin();) {
        --letter;
        const bool isJoined = markOf(letter->code)
            && ((kept != letters.end() && join(*letter, *kept))
                || (letter != letters.begin() && join(*letter, *std::prev(letter))));
        if (!isJoined)
            *--kept = *letter;
    }
    letters.erase(letters.begin(), kept);
}

// Looks up characters in the font itself, for glyphs that the file does not map to characters.
class NamesByFont {
public:
    int of(fz_font* font, int glyph)
    {
        const auto [found, isNew] = _fonts.try_emplace(font);
        if (isNew && !font->flags.ft_substitute && _room > 0) {
            found->second = inner::lettersIn(font);
            _room -= std::ssize(found->second);
        }
        const auto letter = found->second.find(glyph);
        return letter == found->second.end() ? FZ_REPLACEMENT_CHARACTER : int(letter->second);
    }

private:
    std::unordered_map<fz_font*, std::unordered_map<int, char32_t>> _fonts;
    // Limits the number of characters in memory, because a small file may have a thousand fonts with 65,000 each.
    std::ptrdiff_t _room = 500'000;
};

inner::TextFragment toFragment(const fz_stext_line& line, inner::MeantTexts& meant, NamesByFont& names,
    fz_matrix toPage, const Rectangle2D& visible)
{
    inner::TextFragment fragment;
    const fz_point direction = fz_transform_vector(line.dir, toPage);
    constexpr double degrees = 180 / std::numbers::pi;
    if (const double angle = std::atan2(double(direction.y), double(direction.x)) * degrees; !std::isnan(angle))
        fragment.angle = angle;
    fragment.start = toPoint(line.first_char->origin, toPage);
    fragment.end = toPoint(line.last_char->origin, toPage);

    std::vector<inner::Letter>& letters = fragment.letters;
    std::u32string glyph; // characters of the current glyph
    TextQuad2D place;
    const auto endGlyph = [&] {
        if (glyph.size() == 1)
            letters.push_back({glyph.front(), place});
        else if (!glyph.empty())
            std::ranges::copy(share(place, glyph), std::back_inserter(letters));
        glyph.clear();
    };
    const inner::MeantTexts::Text* text = nullptr;
    std::size_t textStart = 0;
    for (const fz_stext_char* c = line.first_char; c; c = c->next) {
        const int code = c->c & unnamed ? names.of(c->font, c->c & ~unnamed) : c->c & ~sameGlyph;
        const TextQuad2D quad = toQuad(*c, line, toPage);
        // Characters without a width belong to the previous glyph, except marks, and the end of "لا" in some fonts.
        const bool hasPlace =
            quad.point1 != quad.point2 || QChar::isMark(char32_t(code)) || isRightToLeft(char32_t(code));
        if (hasPlace && !(c->c & sameGlyph))
            endGlyph();
        if (const auto* const next = meant.startingWith(*c)) {
            endGlyph();
            text = next;
            textStart = letters.size();
        }
        if (code >= 0x20 && visible.contains(quad.bounds().center())) {
            if (glyph.empty())
                place = quad;
            glyph += plainLetters(code);
            fragment.fontSize = std::max(fragment.fontSize, double(c->size * fz_matrix_expansion(toPage)));
        }
        if (text && text->last == c) {
            endGlyph();
            setText(letters, textStart, text->letters);
        }
    }
    endGlyph();
    joinAccents(letters);
    return fragment;
}

// Removes duplicates of text. Some programs simulate bold text by drawing it several times with a tiny offset, and
// split it into different lines each time.
class PrintedTexts {
public:
    void add(inner::TextFragment fragment)
    {
        std::vector<Spot*> spots;
        std::erase_if(fragment.letters, [&](const inner::Letter& letter) {
            Spot& spot = spotOf(letter);
            // Within a line, only removes characters with a width, because those of a glyph may have the same position.
            // Keeps unknown characters, because they may differ.
            if (spot.lastLine == _lines.size())
                return letter.quad.point1 != letter.quad.point2 && letter.code != QChar::ReplacementCharacter;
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
        Point2D place;
        std::size_t lineCount = 0;
        std::size_t lastLine = SIZE_MAX;
    };
    struct Line {
        inner::TextFragment fragment;
        std::vector<Spot*> spots;
    };

    Spot& spotOf(const inner::Letter& letter)
    {
        const TextQuad2D& quad = letter.quad;
        const Point2D place = quad.point1;
        const double height = (quad.point4 - place).length();
        const double width = (quad.point2 - place).length();
        // The limit is smaller for narrow characters, because the next one may be closer.
        const double hair = std::max(width > 0 ? std::min(0.12 * height, 0.5 * width) : 0.12 * height, 0.001);
        const auto cellAt = [&](double x, double y) {
            return qHashMulti(
                0, letter.code, std::floor((place.x + x) / (2 * hair)), std::floor((place.y + y) / (2 * hair)));
        };
        for (const double x : {-hair, hair})
            for (const double y : {-hair, hair})
                for (auto [spot, end] = _spots.equal_range(cellAt(x, y)); spot != end; ++spot)
                    if ((spot->second.place - place).length() < hair)
                        return spot->second;
        return _spots.emplace(cellAt(0, 0), Spot{place})->second;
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
        inner::MeantTexts meant;
        const TextHold text = readText(inner::Access::pdf(document), loaded, fz_invert_matrix(toPage), meant);
        inner::turnBackLines(*text);
        inner::measureDrawnFonts(*text);
        const Rectangle2D visible = page.cropBox();
        NamesByFont names;
        PrintedTexts printed;
        for (const fz_stext_block* block = text->first_block; block; block = block->next)
            if (block->type == FZ_STEXT_BLOCK_TEXT)
                for (const fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                    printed.add(toFragment(*line, meant, names, toPage, visible));
        fragments = printed.take();
    }
    _lines = inner::arrange(fragments);
}

} // namespace rudu
