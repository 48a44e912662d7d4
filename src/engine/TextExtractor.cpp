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

// Everything that is no text is left out of the way: above all, pictures are not even read. Patterns stay, for text
// whose colour is unknown is not drawn.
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

// Some fonts name no blank. A letter without a name that draws nothing is one.
void nameBlanks(fz_context* context, const fz_text& text)
{
    const auto isDrawn = [context](fz_font* font, int glyph) {
        const fz_rect ink = fz_bound_glyph(context, font, glyph, fz_identity);
        return ink.x1 - ink.x0 > 0.001F; // MuPDF gives a hair to what is empty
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

// Some fonts have no widths, above all the unseen ones over scanned pages. The file tells how wide their letters are.
void measure(fz_context* context, fz_font& font, int glyph)
{
    if (!font.ft_face || !font.width_table || glyph >= font.glyph_count
        || fz_advance_glyph(context, &font, glyph, 0) != 0)
        return;
    const short width = glyph < font.width_count ? font.width_table[glyph] : font.width_default;
    float& known = font.advance_cache[glyph >> 8][glyph & 0xFF]; // by `fz_advance_glyph`
    known = std::max(known, float(width) / 1000);
}

// Set in the code of a letter that shares the glyph of the one before it.
constexpr int sameGlyph = 1 << 24;
// Set in the code of a letter that the file does not name: the rest is its glyph.
constexpr int unnamed = 1 << 25;

// What the device reads by this function, it reads with all of these.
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
                pdf_page_contents(context, page.get()), never.cookie(), nullptr); // without a cookie, nothing stops it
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

// Arabic fonts have a glyph for each place in the word, and some for two letters. Files name the glyph; its letters are
// meant.
std::u32string plainLetters(int code)
{
    const std::u32string glyph(1, char32_t(code));
    if (code < 0xFB50 || code > 0xFEFC)
        return glyph;
    const std::u32string letters =
        QString::fromUcs4(glyph.data(), 1).normalized(QString::NormalizationForm_KC).toStdU32String();
    return std::ranges::all_of(letters, [](char32_t letter) { return QChar::isLetter(letter); }) ? letters : glyph;
}

// MuPDF knows only the lower edge of some letters that stand below each other.
fz_quad withHeight(fz_quad quad, const fz_stext_line& line, float size)
{
    const bool isFlat = quad.ll.x == quad.lr.x && quad.ll.y == quad.lr.y;
    if (line.wmode == 1 && isFlat)
        for (fz_point* start : {&quad.ll, &quad.ul})
            *start = {start->x - line.dir.x * size, start->y - line.dir.y * size};
    return quad;
}

// What letters reach below and above their baseline, in sizes of the font.
constexpr double descent = 0.25;
constexpr double ascent = 0.9;

// Of a font that tells hardly any height, or no depth, as the unseen one over scans: a mark on its text would be a
// hair, or leave out the lower ends of its letters.
TextQuad2D usualQuad(const fz_stext_char& c, const fz_stext_line& line, const Point2D& width, fz_matrix transform)
{
    const fz_point way = fz_transform_vector({line.dir.y * c.size, -line.dir.x * c.size}, transform);
    const Point2D up(double(way.x), double(way.y));
    const Point2D start = toPoint(c.origin, transform);
    const Point2D end = start + width;
    return {start - up * descent, end - up * descent, end + up * ascent, start + up * ascent};
}

// Fonts for formulas tell the height of their largest signs, which may reach as far down as up. That is narrowed to
// what other letters have. The size of a font whose letters are drawings says nothing about these.
TextQuad2D toQuad(const fz_stext_char& c, const fz_stext_line& line, fz_matrix transform)
{
    const fz_quad quad = withHeight(c.quad, line, c.size);
    const Point2D bottomLeft = toPoint(quad.ll, transform);
    const Point2D bottomRight = toPoint(quad.lr, transform);
    const Point2D topRight = toPoint(quad.ur, transform);
    const Point2D topLeft = toPoint(quad.ul, transform);
    constexpr double deepest = 0.42; // of the height of a font for text
    constexpr double lowest = 0.6; // sizes of the font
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
    return letter >= 0x590 && letter < 0x900; // with its points, which have no direction of their own
}

bool isMark(char32_t letter)
{
    return QChar::isMark(letter);
}

// Letters that share one place: the ligature that they are, or each with its part of the width, and marks on theirs.
// They come as one reads them, and go as they stand from left to right.
std::vector<inner::Letter> share(const TextQuad2D& place, const std::u32string& text)
{
    static const std::map<std::u32string, char32_t> ligatures = {
        {U"ff", 0xFB00}, {U"fi", 0xFB01}, {U"fl", 0xFB02}, {U"ffi", 0xFB03}, {U"ffl", 0xFB04}, {U"st", 0xFB06}};
    if (const auto found = ligatures.find(text); found != ligatures.end())
        return {{found->second, place}};
    const auto isNoMark = [](char32_t letter) { return !QChar::isMark(letter); };
    constexpr std::ptrdiff_t one = 1; // where marks stand alone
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

// Whether these letters may stand for that text. Where the file says something else than the font, and not only more or
// less, it is wrong: some programs count the letters of Arabic words from the wrong end. But it knows which blanks are
// hyphens that the line does not need, or part two letters of a Persian word. And in Hindi, Tamil or Thai only it knows
// which marks there are: fonts draw these in parts, on either side of their letter. Where the file does not name a
// vowel point of Hebrew, its code passes for a Latin letter.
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

// The letters from the first one on stand for this text. Those at both ends that it only repeats keep their places:
// some files tell a whole line.
void setText(std::vector<inner::Letter>& letters, std::size_t first, std::u32string_view text)
{
    std::span drawn = std::span(letters).subspan(first);
    if (drawn.empty() || !canMean(drawn, text))
        return;
    // Right-to-left words and the numbers among them are put in order later, but for their marks.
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

// The mark that an accent by itself is above or below a letter.
char16_t markOf(char32_t accent)
{
    constexpr std::pair<char32_t, char16_t> marks[] = {{U'`', 0x300}, {0xB4, 0x301}, {U'^', 0x302}, {0x2C6, 0x302},
        {U'~', 0x303}, {0x2DC, 0x303}, {0xAF, 0x304}, {0x2D8, 0x306}, {0x2D9, 0x307}, {0xA8, 0x308}, {0x2DA, 0x30A},
        {0x2DD, 0x30B}, {0x2C7, 0x30C}, {0xB8, 0x327}, {0x2DB, 0x328}};
    const auto* const found = std::ranges::find(marks, accent, &std::pair<char32_t, char16_t>::first);
    return found == std::end(marks) ? 0 : found->second;
}

// Older files draw an accent by itself over its letter, before or after it. The two are one letter.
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

// Letters that the file does not name: their fonts may.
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
    std::ptrdiff_t _room = 500'000; // letters: a small file may have a thousand fonts with 65,000 each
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
    std::u32string glyph; // the letters of the last one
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
        // Without a width, only marks stand for themselves, and the end of "لا" in some fonts.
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

// Some programs make a text bold by printing it again and again, a hair apart, each time cut into other lines.
class PrintedTexts {
public:
    void add(inner::TextFragment fragment)
    {
        std::vector<Spot*> spots;
        std::erase_if(fragment.letters, [&](const inner::Letter& letter) {
            Spot& spot = spotOf(letter);
            // All letters of one glyph may lie in one place, and who cannot be read may be any letter.
            if (spot.lastLine == _lines.size())
                return letter.quad.point1 != letter.quad.point2 && letter.code != QChar::ReplacementCharacter;
            spot.lastLine = _lines.size();
            ++spot.lineCount;
            spots.push_back(&spot);
            return false;
        });
        _lines.push_back({std::move(fragment), std::move(spots)});
    }

    // Without the lines whose letters all stand in others, too.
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
    // Where a letter stands, once or more often.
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
        // Of narrow letters, the next one stands closer than that.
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
    // By their letter and a small cell of the page: a map may hold the same one many thousand times.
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
