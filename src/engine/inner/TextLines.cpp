#include <engine/inner/TextLines.h>

#include <geometry/Matrix2D.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

namespace rudu::inner {

namespace {

constexpr double wordGap = 0.1; // minimum gap between words, in font sizes

constexpr char32_t space = U' ';

constexpr std::size_t maxPieces = 1000; // pieces in a line; a damaged file may have a million in one place

using Glyph = Piece::Glyph;
using Row = std::vector<const Piece*>;

bool isLeftToRightLetter(char32_t code)
{
    const QChar::Direction direction = QChar::direction(code);
    return direction == QChar::DirL || direction == QChar::DirEN || direction == QChar::DirAN;
}

// Whether the piece is at the height of the row, and overlaps none of the pieces in it. The tallest piece determines
// the height, because the first one may be a superscript.
bool belongsTo(const Row& row, const Piece& piece)
{
    const Rectangle2D& tallest =
        (*std::ranges::max_element(row, {}, [](const Piece* other) { return other->box.height(); }))->box;
    const double shared = std::min(piece.box.maxY(), tallest.maxY()) - std::max(piece.box.minY(), tallest.minY());
    return shared > 0.5 * std::min(piece.box.height(), tallest.height())
        && std::ranges::none_of(row, [&](const Piece* other) {
               const double overlap =
                   std::min(piece.box.maxX(), other->box.maxX()) - std::max(piece.box.minX(), other->box.minX());
               return overlap > 0.3 * piece.fontSize;
           });
}

std::ptrdiff_t countPairs(const std::vector<Character>& characters, char32_t opening, char32_t closing)
{
    std::ptrdiff_t pairs = 0;
    std::ptrdiff_t open = 0;
    for (const Character& character : characters) {
        if (character.code == opening) {
            ++open;
        } else if (character.code == closing && open > 0) {
            --open;
            ++pairs;
        }
    }
    return pairs;
}

// Mirrors brackets that only form pairs after they are mirrored. In right-to-left text, some software uses the code of
// the opposite bracket. The characters must be in visual order, in which the code of a bracket matches its shape.
void fixBracketCodes(std::vector<Character>& characters)
{
    for (const char32_t opening : {U'(', U'[', U'{', U'\u00AB', U'\u2039'}) {
        const char32_t closing = QChar::mirroredChar(opening);
        if (countPairs(characters, closing, opening) > countPairs(characters, opening, closing))
            for (Character& character : characters)
                if (character.code == opening || character.code == closing)
                    character.code = QChar::mirroredChar(character.code);
    }
}

// Converts characters from visual order (left to right) to logical order, in which they are read. Reverses each
// sequence of right-to-left characters. If most characters are right-to-left, also reverses the order of the sequences.
void putInReadingOrder(std::vector<Character>& characters)
{
    const auto count = std::ranges::count_if(characters, isRightToLeftLetter, &Character::code);
    if (count == 0)
        return;
    fixBracketCodes(characters);
    const bool isMostly = count > std::ranges::count_if(characters, isLeftToRightLetter, &Character::code);
    const auto reverse = [](auto begin, auto end) {
        std::reverse(begin, end);
        std::for_each(begin, end, [](Character& character) { character.code = QChar::mirroredChar(character.code); });
    };
    if (isMostly)
        reverse(characters.begin(), characters.end());
    // Reverses the sequences in the less frequent direction, from their first strong character to their last.
    const auto isOppositeLetter = isMostly ? isLeftToRightLetter : isRightToLeftLetter;
    const auto isMainLetter = isMostly ? isRightToLeftLetter : isLeftToRightLetter;
    for (auto begin = characters.begin(); begin != characters.end();) {
        begin = std::find_if(
            begin, characters.end(), [&](const Character& character) { return isOppositeLetter(character.code); });
        const auto next = std::find_if(
            begin, characters.end(), [&](const Character& character) { return isMainLetter(character.code); });
        auto end = next;
        while (end != begin && !isOppositeLetter(std::prev(end)->code))
            --end;
        reverse(begin, end);
        begin = next;
    }
}

void append(TextWord& word, const Character& character)
{
    const TextQuad2D& q = character.quad;
    // `point1` and `point2` of the result are in reading direction, so the sides are swapped for right-to-left letters.
    const TextQuad2D quad =
        isRightToLeftLetter(character.code) ? TextQuad2D{q.point2, q.point1, q.point4, q.point3} : q;
    for (const char16_t unit : QChar::fromUcs4(character.code)) {
        word.text += QChar(unit);
        word.quads.push_back(quad);
    }
}

std::vector<TextWord> splitWords(const std::vector<Character>& characters)
{
    std::vector<TextWord> words(1);
    for (const Character& character : characters)
        if (character.code == space)
            words.emplace_back();
        else
            append(words.back(), character);
    return words;
}

// Returns the letter spacing of a spaced-out heading in font sizes, and 0 for other text. `gaps` are the gaps between
// the glyphs.
double letterSpacing(const std::vector<Glyph>& glyphs, const std::vector<double>& gaps)
{
    constexpr std::ptrdiff_t minGapCount = 3;
    const auto wide = std::ranges::count_if(gaps, [](double gap) { return gap > wordGap / 2; });
    if (wide < minGapCount || 8 * wide < 7 * std::ssize(gaps))
        return 0;
    const auto letterCount =
        std::ranges::count_if(glyphs, [](const Glyph& glyph) { return QChar::isLetter(glyph.character->code); });
    const double medianGap = median(gaps);
    return 4 * letterCount >= 3 * std::ssize(glyphs) && medianGap < cellGap ? medianGap : 0;
}

// Returns the letter spacing after each glyph except the last, in font sizes. It is 0 except in words that are
// emphasized by wide spacing, as in German print. `gaps` are the gaps between the glyphs.
std::vector<double> spacingsWithinLine(const std::vector<Glyph>& glyphs, const std::vector<double>& gaps)
{
    constexpr double maxSpacing = 0.3; // wider gaps separate words and table cells that consist of a single letter
    constexpr std::size_t minGapCount = 3;
    const auto isLetter = [&](std::size_t i) {
        return i < glyphs.size() && QChar::isLetter(glyphs[i].character->code);
    };
    std::vector<double> spacings(gaps.size());
    std::size_t end = 0;
    for (std::size_t first = 0; first < gaps.size(); first = end + 1) {
        std::vector<double> withinWords;
        for (end = first; end < gaps.size() && gaps[end] > wordGap / 2; ++end)
            if (!glyphs[end].isBeforeSpace && isLetter(end) && isLetter(end + 1))
                withinWords.push_back(gaps[end]);
        const double spacing = median(withinWords);
        if (withinWords.size() < minGapCount || spacing > maxSpacing)
            continue;
        // The distance to the words before and after must be larger. Otherwise, these are words of a single letter.
        const auto isBetweenWords = [&](std::size_t i) {
            return glyphs[i].isBeforeSpace || gaps[i] > spacing + wordGap;
        };
        if ((isBetweenWords(first) || first == 0 || !isLetter(first - 1))
            && (isBetweenWords(end - 1) || !isLetter(end + 1)))
            std::fill(spacings.begin() + std::ptrdiff_t(first), spacings.begin() + std::ptrdiff_t(end), spacing);
    }
    return spacings;
}

// Whether the glyph is drawn over another one. This applies to combining marks, and to invisible characters that
// separate letters, as in Persian: some software draws a space for them, and the next letter over it. Some fonts also
// draw the end of "لا" as a zero-width letter over the first one.
bool isAttached(const Glyph& glyph)
{
    const auto& [code, quad] = *glyph.character;
    return QChar::isMark(code) || QChar::category(code) == QChar::Other_Format
        || (isRightToLeftLetter(code) && quad.point1 == quad.point2);
}

// Whether this is a zero-width mark over the previous letter. The mark may begin slightly after the letter.
bool isOverLast(const Character& mark, double start, const Piece& piece)
{
    return QChar::isMark(mark.code) && mark.quad.point1 == mark.quad.point2 && !piece.glyphs.empty()
        && start < piece.glyphs.back().range.to + 2 * wordGap * piece.fontSize;
}

// Moves the vowel points of right-to-left scripts to the position of their letter, because fonts draw them anywhere
// near it. The letter is the previous glyph if the text is drawn in reading order, and the next glyph if it is drawn
// from left to right. A point at exactly the position of the next glyph always belongs to that glyph, and is not moved.
void attachVowelPoints(std::vector<Glyph>& glyphs)
{
    std::ptrdiff_t balance = 0;
    const Glyph* previous = nullptr;
    for (const Glyph& glyph : glyphs)
        if (isRightToLeftLetter(glyph.character->code)) {
            if (previous)
                balance += glyph.range.from < previous->range.from ? -1 : 1;
            previous = &glyph;
        }
    const auto isAtNext = [&](std::size_t i) {
        return i + 1 < glyphs.size() && glyphs[i].range.width() > 0 && glyphs[i].range == glyphs[i + 1].range;
    };
    for (std::size_t i = 1; i < glyphs.size() && balance < 0; ++i)
        if (isAttached(glyphs[i]) && !isAtNext(i))
            glyphs[i].range = glyphs[i - 1].range;
    for (std::size_t i = glyphs.size(); i-- > 1 && balance > 0;)
        if (isAttached(glyphs[i - 1]))
            glyphs[i - 1].range = glyphs[i].range;
}

bool isRightToLeft(const Glyph& glyph)
{
    return isRightToLeftLetter(glyph.character->code);
}

double startOf(const Glyph& glyph)
{
    return glyph.range.from;
}

// Sorts the glyphs from left to right, in whatever order they were drawn. The vowel points of right-to-left scripts
// come before their letter.
void putFromLeftToRight(std::vector<Glyph>& glyphs)
{
    std::ranges::sort(glyphs, {},
        [](const Glyph& glyph) { return std::tuple(glyph.range.from, isAttached(glyph), glyph.character); });
    for (Glyph& glyph : glyphs)
        glyph.isBeforeSpace = false; // only valid in drawing order; gaps separate the words instead
    for (auto base = glyphs.begin(); base != glyphs.end();) {
        const auto next = std::find_if_not(std::next(base), glyphs.end(), isAttached);
        if (isRightToLeft(*base))
            std::reverse(base, next);
        base = next;
    }
}

// Whether some glyphs were drawn into gaps between others.
bool areInterleaved(std::vector<Glyph> glyphs)
{
    std::erase_if(glyphs, isAttached);
    if (std::ranges::is_sorted(glyphs, {}, startOf))
        return false;
    std::ranges::sort(glyphs, {}, startOf);
    const auto isOver = [](const Glyph& glyph, const Glyph& next) {
        return glyph.range.to - next.range.from > 0.5 * std::min(glyph.range.width(), next.range.width());
    };
    return std::ranges::adjacent_find(glyphs, isOver) == glyphs.end();
}

Line joinRow(Row row)
{
    std::ranges::sort(row, {}, [](const Piece* piece) { return piece->box.minX(); });
    Line line;
    std::vector<Glyph> glyphs;
    for (const Piece* piece : row) {
        glyphs.insert(glyphs.end(), piece->glyphs.begin(), piece->glyphs.end());
        line.box = line.box.unite(piece->box);
        line.fontSize = std::max(line.fontSize, piece->fontSize);
    }
    line.extent = {line.box.minX(), line.box.maxX()};
    if ((std::ranges::any_of(row, &Piece::isInterleaved) || std::ranges::any_of(glyphs, isRightToLeft))
        && !std::ranges::is_sorted(glyphs, {}, startOf))
        putFromLeftToRight(glyphs);
    std::vector<double> gaps; // after each glyph except the last, in font sizes
    for (std::size_t i = 1; i < glyphs.size(); ++i)
        gaps.push_back((glyphs[i].range.from - glyphs[i - 1].range.to) / glyphs[i].fontSize);

    // Some headings are spaced out with space characters, which do not separate words.
    const double spacing = letterSpacing(glyphs, gaps);
    const bool doSpacesSeparateWords =
        spacing == 0 || 2 * std::ranges::count_if(glyphs, &Glyph::isBeforeSpace) < std::ssize(glyphs);
    const std::vector<double> spacings =
        spacing > 0 ? std::vector(gaps.size(), spacing) : spacingsWithinLine(glyphs, gaps);
    std::vector<Character> characters;
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        characters.push_back(*glyphs[i].character);
        if (i == gaps.size())
            break;
        if ((glyphs[i].isBeforeSpace && doSpacesSeparateWords) || gaps[i] > spacings[i] + wordGap)
            characters.push_back({space, {}});
        if (gaps[i] > cellGap)
            line.gaps.push_back({glyphs[i].range.to, glyphs[i + 1].range.from});
    }
    putInReadingOrder(characters);
    line.words = splitWords(characters);
    return line;
}

} // namespace

bool isRightToLeftLetter(char32_t code)
{
    constexpr char32_t firstHebrew = 0x590;
    if (code < firstHebrew)
        return false;
    const QChar::Direction direction = QChar::direction(code);
    return direction == QChar::DirR || direction == QChar::DirAL;
}

double median(std::vector<double> values)
{
    if (values.empty())
        return 0;
    const auto middle = values.begin() + std::ptrdiff_t(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

std::optional<Piece> makePiece(const TextFragment& fragment, double angle)
{
    const Matrix2D upright = Matrix2D::createRotation(Angle(-angle * std::numbers::pi / 180));
    Piece piece;
    piece.fontSize = std::max(fragment.fontSize, 0.01);
    piece.firstBaseline = fragment.start.transform(upright).y;
    piece.lastBaseline = fragment.end.transform(upright).y;
    piece.glyphs.reserve(fragment.characters.size());
    for (const Character& character : fragment.characters) {
        if (!QChar::isSpace(character.code)) {
            const TextQuad2D quad = character.quad.transform(upright);
            const Rectangle2D box = quad.bounds();
            const auto [from, to] = std::minmax(quad.point1.x, quad.point2.x); // the box of slanted text is wider
            const Span own = {from, to};
            const Span range = isOverLast(character, own.from, piece) ? piece.glyphs.back().range : own;
            piece.glyphs.push_back({&character, range, piece.fontSize});
            piece.box = piece.box.unite(box);
        } else if (!piece.glyphs.empty()) {
            piece.glyphs.back().isBeforeSpace = true;
        }
    }
    attachVowelPoints(piece.glyphs);
    return piece.box.hasDimensions() ? std::optional(std::move(piece)) : std::nullopt;
}

void addPiece(std::vector<Piece>& pieces, Piece piece)
{
    constexpr std::size_t longestLine = 300; // characters
    const double tolerance = 0.01 * piece.fontSize;
    const auto isOnLine = [&](const Piece& other) {
        return std::abs(other.lastBaseline - piece.firstBaseline) < tolerance
            && std::abs(other.fontSize - piece.fontSize) < tolerance;
    };
    const std::size_t first = pieces.size() - std::min(pieces.size(), maxPieces);
    for (std::size_t i = pieces.size(); i-- > first && isOnLine(pieces[i]);) {
        const Piece& other = pieces[i];
        const double gap = std::max(piece.box.minX(), other.box.minX()) - std::min(piece.box.maxX(), other.box.maxX());
        if (gap > cellGap * piece.fontSize)
            continue;
        std::vector<Glyph> glyphs = other.glyphs;
        glyphs.insert(glyphs.end(), piece.glyphs.begin(), piece.glyphs.end());
        if (glyphs.size() > longestLine || !areInterleaved(glyphs))
            break;
        attachVowelPoints(glyphs);
        piece = {piece.box.unite(other.box), piece.fontSize, other.firstBaseline, piece.lastBaseline, std::move(glyphs),
            true};
        pieces.erase(pieces.begin() + std::ptrdiff_t(i));
    }
    pieces.push_back(std::move(piece));
}

bool isRightToLeft(Pieces pieces)
{
    std::ptrdiff_t balance = 0;
    for (const Piece& piece : pieces)
        for (const Glyph& glyph : piece.glyphs)
            balance +=
                int(isRightToLeftLetter(glyph.character->code)) - int(isLeftToRightLetter(glyph.character->code));
    return balance > 0;
}

std::vector<Line> joinLines(Pieces pieces)
{
    std::vector<Row> rows;
    for (const Piece& piece : pieces) {
        if (rows.empty() || rows.back().size() == maxPieces || !belongsTo(rows.back(), piece))
            rows.emplace_back();
        rows.back().push_back(&piece);
    }
    std::vector<Line> lines;
    for (Row& row : rows)
        lines.push_back(joinRow(std::move(row)));
    if (isRightToLeft(pieces))
        for (Line& line : lines)
            line.extent = {-line.box.maxX(), -line.box.minX()};
    return lines;
}

} // namespace rudu::inner
