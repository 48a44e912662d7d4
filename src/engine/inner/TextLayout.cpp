#include <engine/inner/TextLayout.h>

#include <geometry/Matrix2D.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <span>

namespace rudu::inner {

namespace {

// A fragment seen upright: its baseline runs to the right.
struct Piece {
    Rectangle2D box;
    double fontSize = 0;
    std::vector<Letter> letters;
};
using Pieces = std::span<Piece>;

struct Span {
    double from = 0;
    double to = 0;
    double width() const { return to - from; }
};

// Two columns side by side: the pieces from `first` up to `end`, and the empty strip between them.
struct Columns {
    std::size_t first = 0;
    std::size_t end = 0;
    double middle = 0;
};

constexpr std::size_t fewestLines = 3; // on either side; fewer are a table, or chance
constexpr double narrowestColumn = 8; // in letters' heights; what is narrower are the cells of a table
constexpr std::size_t mostPieces = 2000; // a page with more of them is a map or a drawing

// Cuts the box out of the free spans; answers those of which nothing usable remains.
std::vector<Span> cut(std::vector<Span>& free, const Rectangle2D& box, double narrowest)
{
    std::vector<Span> kept;
    std::vector<Span> lost;
    for (const Span& span : free) {
        const std::size_t before = kept.size();
        for (const Span& part :
            {Span{span.from, std::min(span.to, box.minX())}, Span{std::max(span.from, box.maxX()), span.to}})
            if (part.width() >= narrowest)
                kept.push_back(part);
        if (kept.size() == before)
            lost.push_back(span);
    }
    free = std::move(kept);
    return lost;
}

bool isColumn(const std::vector<const Piece*>& lines)
{
    if (lines.size() < fewestLines)
        return false;
    double widths = 0;
    for (const Piece* line : lines)
        widths += line->box.width() / line->fontSize;
    return widths / double(lines.size()) >= narrowestColumn;
}

bool areColumns(Pieces pieces, double middle)
{
    std::vector<const Piece*> left;
    std::vector<const Piece*> right;
    for (const Piece& piece : pieces)
        (piece.box.center().x < middle ? left : right).push_back(&piece);
    return isColumn(left) && isColumn(right);
}

// The longest stretch of the page that has a strip which no text crosses. The pieces come from the top to the bottom.
std::optional<Columns> findColumns(Pieces pieces)
{
    if (pieces.size() < 2 * fewestLines || pieces.size() > mostPieces)
        return std::nullopt;
    Span extent{pieces[0].box.minX(), pieces[0].box.maxX()};
    for (const Piece& piece : pieces)
        extent = {std::min(extent.from, piece.box.minX()), std::max(extent.to, piece.box.maxX())};

    std::optional<Columns> best;
    const auto consider = [&](const Span& strip, std::size_t first, std::size_t end) {
        const double middle = (strip.from + strip.to) / 2;
        if ((!best || end - first > best->end - best->first) && areColumns(pieces.subspan(first, end - first), middle))
            best = Columns{first, end, middle};
    };
    for (std::size_t first = 0; first + 2 * fewestLines <= pieces.size(); ++first) {
        std::vector<Span> free{extent};
        std::size_t end = first;
        for (; end < pieces.size() && !free.empty(); ++end)
            for (const Span& lost : cut(free, pieces[end].box, pieces[end].fontSize * 0.8))
                consider(lost, first, end);
        for (const Span& strip : free)
            consider(strip, first, end);
    }
    return best;
}

bool isRightToLeft(char32_t code)
{
    constexpr char32_t firstHebrew = 0x590;
    if (code < firstHebrew)
        return false;
    const QChar::Direction direction = QChar::direction(code);
    return direction == QChar::DirR || direction == QChar::DirAL;
}

bool isLeftToRight(char32_t code)
{
    const QChar::Direction direction = QChar::direction(code);
    return direction == QChar::DirL || direction == QChar::DirEN || direction == QChar::DirAN;
}

// The pieces of one region, top to bottom, as lines of letters from left to right.
struct Line {
    Rectangle2D box;
    double fontSize = 0;
    std::vector<Letter> letters;
};

using Row = std::vector<const Piece*>;

// On the same height as the tallest of the row (an exponent may be the first of it), and in nobody's place.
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

Line joinRow(Row row)
{
    std::ranges::sort(row, {}, [](const Piece* piece) { return piece->box.minX(); });
    Line line;
    for (const Piece* piece : row) {
        if (piece->box.minX() - line.box.maxX() > 0.15 * piece->fontSize && !line.letters.empty())
            line.letters.push_back({U' ', {}});
        std::ranges::copy(piece->letters, std::back_inserter(line.letters));
        line.box = line.box.unite(piece->box);
        line.fontSize = std::max(line.fontSize, piece->fontSize);
    }
    return line;
}

std::vector<Line> joinLines(Pieces pieces)
{
    std::vector<Row> rows;
    for (const Piece& piece : pieces) {
        if (rows.empty() || !belongsTo(rows.back(), piece))
            rows.emplace_back();
        rows.back().push_back(&piece);
    }
    std::vector<Line> lines;
    for (Row& row : rows)
        lines.push_back(joinRow(std::move(row)));
    return lines;
}

// Letters of a right-to-left script come as they stand on the page, from left to right. Each run of them is turned, and
// if they are the most, the order of the runs as well.
void putInReadingOrder(std::vector<Letter>& letters)
{
    const auto count = std::ranges::count_if(letters, isRightToLeft, &Letter::code);
    if (count == 0)
        return;
    const bool isMostly = count > std::ranges::count_if(letters, isLeftToRight, &Letter::code);
    if (isMostly)
        std::ranges::reverse(letters);
    // What remains to be turned: the foreign runs, from their first strong letter to their last.
    const auto isForeign = isMostly ? isLeftToRight : isRightToLeft;
    const auto isOwn = isMostly ? isRightToLeft : isLeftToRight;
    for (auto begin = letters.begin(); begin != letters.end();) {
        begin = std::find_if(begin, letters.end(), [&](const Letter& letter) { return isForeign(letter.code); });
        const auto next = std::find_if(begin, letters.end(), [&](const Letter& letter) { return isOwn(letter.code); });
        auto end = next;
        while (end != begin && !isForeign(std::prev(end)->code))
            --end;
        std::reverse(begin, end);
        begin = next;
    }
}

void append(TextWord& word, const Letter& letter)
{
    const TextQuad2D& q = letter.quad;
    // The first side of a quad runs the way one reads.
    const TextQuad2D quad = isRightToLeft(letter.code) ? TextQuad2D{q.point2, q.point1, q.point4, q.point3} : q;
    for (const char16_t unit : QChar::fromUcs4(letter.code)) {
        word.text += QChar(unit);
        word.quads.push_back(quad);
    }
}

std::vector<TextWord> splitWords(const std::vector<Letter>& letters)
{
    std::vector<TextWord> words(1);
    for (const Letter& letter : letters) {
        const bool isSpace = QChar::isSpace(letter.code);
        if (isSpace && !words.back().text.isEmpty())
            words.emplace_back();
        if (!isSpace)
            append(words.back(), letter);
    }
    if (words.back().text.isEmpty())
        words.pop_back();
    return words;
}

double firstWordWidth(const Line& line)
{
    const auto end =
        std::ranges::find_if(line.letters, [](const Letter& letter) { return QChar::isSpace(letter.code); });
    return line.box.width() * double(end - line.letters.begin())
        / double(std::max<std::size_t>(1, line.letters.size()));
}

bool endsWithinWord(const Line& line)
{
    const std::size_t count = line.letters.size();
    const auto isHyphen = [](char32_t code) { return code == U'-' || code == QChar::SoftHyphen; };
    return count > 1 && isHyphen(line.letters[count - 1].code) && QChar::isLetter(line.letters[count - 2].code);
}

// A paragraph ends where the next word would still have fitted into the line, where the lines stand further apart, and
// where the size of the letters changes, but never within a word.
bool endsParagraph(const Line& line, const Line& next, double usualDistance, double right)
{
    if (endsWithinWord(line))
        return false;
    const double distance = line.box.center().y - next.box.center().y;
    const double larger = std::max(line.fontSize, next.fontSize);
    return distance > 1.4 * std::max(usualDistance, 1.1 * next.fontSize)
        || std::abs(line.fontSize - next.fontSize) > 0.2 * larger
        || line.box.maxX() + 0.3 * line.fontSize + firstWordWidth(next) < right;
}

// Further in than the line before it and the one after it, which begin at the same margin.
bool isIndented(const std::vector<Line>& lines, std::size_t i)
{
    if (i == 0 || i + 1 == lines.size())
        return false;
    const double indent = 0.7 * lines[i].fontSize;
    const double margin = lines[i - 1].box.minX();
    return lines[i].box.minX() > margin + indent && std::abs(lines[i + 1].box.minX() - margin) < indent;
}

double usualDistance(const std::vector<Line>& lines)
{
    std::vector<double> distances;
    for (std::size_t i = 1; i < lines.size(); ++i)
        distances.push_back(lines[i - 1].box.center().y - lines[i].box.center().y);
    if (distances.empty())
        return 0;
    const auto middle = distances.begin() + std::ptrdiff_t(distances.size() / 2);
    std::ranges::nth_element(distances, middle);
    return *middle;
}

class Arranger {
public:
    void add(Pieces pieces)
    {
        std::ranges::sort(
            pieces, {}, [](const Piece& piece) { return std::pair(-piece.box.center().y, piece.box.minX()); });
        const std::optional<Columns> columns = findColumns(pieces);
        if (!columns) {
            addFlow(pieces);
            return;
        }
        const Pieces beside = pieces.subspan(columns->first, columns->end - columns->first);
        const auto right =
            std::ranges::partition(beside, [&](const Piece& piece) { return piece.box.center().x < columns->middle; });
        const Pieces leftColumn(beside.begin(), right.begin());
        const Pieces below = pieces.subspan(columns->end);
        if (columns->first > 0)
            add(pieces.first(columns->first));
        add(isRightToLeftText(beside) ? Pieces(right) : leftColumn);
        add(isRightToLeftText(beside) ? leftColumn : Pieces(right));
        if (!below.empty())
            add(below);
    }

    std::vector<TextLine> takeLines() { return std::move(_lines); }

private:
    static bool isRightToLeftText(Pieces pieces)
    {
        std::ptrdiff_t balance = 0;
        for (const Piece& piece : pieces)
            balance += std::ranges::count_if(piece.letters, isRightToLeft, &Letter::code)
                - std::ranges::count_if(piece.letters, isLeftToRight, &Letter::code);
        return balance > 0;
    }

    void addFlow(Pieces pieces)
    {
        std::vector<Line> lines = joinLines(pieces);
        const double distance = usualDistance(lines);
        double right = 0;
        for (const Line& line : lines)
            right = &line == &lines.front() ? line.box.maxX() : std::max(right, line.box.maxX());
        for (std::size_t i = 0; i < lines.size(); ++i) {
            if (i > 0 && (endsParagraph(lines[i - 1], lines[i], distance, right) || isIndented(lines, i)))
                ++_paragraphId;
            putInReadingOrder(lines[i].letters);
            TextLine line{_flowId, _paragraphId, splitWords(lines[i].letters)};
            if (!line.words.empty())
                _lines.push_back(std::move(line));
        }
        ++_flowId;
        ++_paragraphId;
    }

    std::vector<TextLine> _lines;
    int _flowId = 0;
    int _paragraphId = 0;
};

std::optional<Piece> makePiece(TextFragment& fragment)
{
    const Matrix2D upright = Matrix2D::createRotation(Angle(-fragment.angle * std::numbers::pi / 180));
    Piece piece;
    for (const Letter& letter : fragment.letters)
        if (!QChar::isSpace(letter.code))
            piece.box = piece.box.unite(letter.quad.transform(upright).bounds());
    if (!piece.box.hasDimensions())
        return std::nullopt;
    piece.fontSize = std::max(fragment.fontSize, 0.01);
    piece.letters = std::move(fragment.letters);
    return piece;
}

} // namespace

std::vector<TextLine> arrange(std::vector<TextFragment> fragments)
{
    // Text that is turned another way (along the margin, in a drawing) is read on its own, after the most of it.
    std::map<double, std::vector<Piece>> byAngle;
    for (TextFragment& fragment : fragments)
        if (auto piece = makePiece(fragment))
            byAngle[fragment.angle].push_back(std::move(*piece));
    std::vector<std::vector<Piece>*> groups;
    for (auto& [angle, pieces] : byAngle)
        groups.push_back(&pieces);
    std::ranges::sort(groups, std::greater(), [](const auto* pieces) { return pieces->size(); });

    Arranger arranger;
    for (std::vector<Piece>* pieces : groups)
        arranger.add(*pieces);
    return arranger.takeLines();
}

} // namespace rudu::inner
