#include <engine/inner/TextLines.h>

#include <framework/Texts.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

namespace rudu::inner {

namespace {

enum class ColumnKind { Nothing, Columns, NotesAtLeft, NotesAtRight };

// Two columns side by side, which consist of the pieces from `first` up to `end`, with an empty strip between the
// columns.
struct Columns {
    std::size_t first = 0;
    std::size_t end = 0;
    Span strip;
    ColumnKind kind = ColumnKind::Nothing;
    std::size_t count() const { return end - first; }
    double middle() const { return (strip.from + strip.to) / 2; }
};

constexpr std::size_t minLineCount = 3; // lines in each column; fewer are probably a table or a coincidence
constexpr double minColumnWidth = 8; // in font sizes; narrower columns are table cells
constexpr double minTextWidth = 20; // in font sizes; lines of running text are longer than those of lists or verses
constexpr double maxWordWidth = 5; // in font sizes; a full line may end this much before the margin
constexpr std::size_t maxPieces = 2000; // a page with more of them is a map or a drawing

// Removes the box from the free spans, which are sorted from left to right. Returns the spans of which no part with the
// minimum width remains.
std::vector<Span> subtract(std::vector<Span>& free, const Rectangle2D& box, double minWidth)
{
    const auto next = std::ranges::upper_bound(free, box.minX(), {}, &Span::to);
    if (next == free.end() || next->from >= box.maxX())
        return {};
    std::vector<Span> kept;
    std::vector<Span> lost;
    for (const Span& span : free) {
        const std::size_t before = kept.size();
        for (const Span& part :
            {Span{span.from, std::min(span.to, box.minX())}, Span{std::max(span.from, box.maxX()), span.to}})
            if (part.width() >= minWidth)
                kept.push_back(part);
        if (kept.size() == before)
            lost.push_back(span);
    }
    free = std::move(kept);
    return lost;
}

// Pieces at the same height in a column.
struct Row {
    double y = 0;
    double fontSize = 0;
    double width = 0; // width of the longest piece, in font sizes; line numbers and other short pieces do not count
};
using Rows = std::vector<Row>;

// Returns the rows to the left or to the right of the middle. The pieces are sorted from top to bottom.
Rows rowsOf(Pieces pieces, double middle, bool isLeft)
{
    Rows rows;
    for (const Piece& piece : pieces) {
        const Point2D center = piece.box.center();
        if ((center.x < middle) != isLeft)
            continue;
        if (rows.empty() || rows.back().y - center.y > 0.5 * rows.back().fontSize)
            rows.push_back({center.y, piece.fontSize});
        rows.back().width = std::max(rows.back().width, piece.box.width() / piece.fontSize);
    }
    return rows;
}

bool isColumn(const Rows& rows, double minWidth = minColumnWidth)
{
    double width = 0;
    for (const Row& row : rows)
        width += row.width;
    return rows.size() >= minLineCount && width >= minWidth * double(rows.size());
}

// Counts the rows that are at a normal line spacing below the previous row. The first row counts, too.
std::size_t countClose(std::span<const Row> rows)
{
    constexpr double maxLineSpacing = 1.8;
    std::size_t close = 1;
    for (std::size_t i = 1; i < rows.size(); ++i)
        close += std::size_t(rows[i - 1].y - rows[i].y < maxLineSpacing * rows[i].fontSize);
    return close;
}

// Whether at least two thirds of the rows have a normal line spacing.
bool areClose(std::span<const Row> rows)
{
    return 3 * countClose(rows) >= 2 * rows.size();
}

// Whether at least half of the rows have the minimum width, and are at most one word shorter than the longest row.
bool areFull(std::span<const Row> rows, double minWidth)
{
    const double shortest = std::max(minWidth, std::ranges::max(rows, {}, &Row::width).width - maxWordWidth);
    return 2 * std::ranges::count_if(rows, [&](const Row& row) { return row.width >= shortest; }) >= std::ssize(rows);
}

bool isText(std::span<const Row> rows)
{
    return rows.size() >= minLineCount && areClose(rows) && areFull(rows, minTextWidth);
}

// Returns the rows between two heights. The rows are sorted from top to bottom.
std::span<const Row> between(const Rows& rows, double top, double bottom)
{
    const auto first = std::ranges::lower_bound(rows, top, std::greater(), &Row::y);
    return {first, std::ranges::upper_bound(first, rows.end(), bottom, std::greater(), &Row::y)};
}

// Counts the elements of `rows` that are at the same height as one of `others`.
std::ptrdiff_t countBeside(const Rows& rows, const Rows& others)
{
    return std::ranges::count_if(rows, [&](const Row& row) {
        const double tolerance = 0.2 * row.fontSize;
        return !between(others, row.y + tolerance, row.y - tolerance).empty();
    });
}

// Whether `notes` are notes in the margin, or a box with facts, next to running text. In tables and lists, each row
// would have another one at the same height.
bool areNotes(const Rows& notes, const Rows& text)
{
    constexpr double minNoteWidth = 3;
    return isColumn(notes, minNoteWidth) && areClose(notes)
        && isText(between(text, notes.front().y + notes.front().fontSize, notes.back().y - notes.back().fontSize))
        && (text.size() >= 2 * notes.size() || 2 * countBeside(notes, text) <= std::ssize(notes));
}

// Whether the columns are a list of names and values, with a wide line spacing. Text columns may have the same spacing,
// but their lines are longer.
bool isList(const Rows& left, const Rows& right)
{
    constexpr double minTextColumnWidth = 15; // in font sizes
    const auto areApart = [](const Rows& rows) { return 3 * countClose(rows) <= rows.size(); };
    if (!areApart(left) || !areApart(right)
        || (areFull(left, minTextColumnWidth) && areFull(right, minTextColumnWidth)))
        return false;
    const bool isLeftShorter = left.size() < right.size();
    const Rows& shorter = isLeftShorter ? left : right;
    return 3 * countBeside(shorter, isLeftShorter ? right : left) >= 2 * std::ssize(shorter);
}

ColumnKind classifyColumns(Pieces pieces, double middle)
{
    const Rows left = rowsOf(pieces, middle, true);
    const Rows right = rowsOf(pieces, middle, false);
    if (isColumn(left) && isColumn(right))
        return isList(left, right) ? ColumnKind::Nothing : ColumnKind::Columns;
    if (areNotes(left, right))
        return ColumnKind::NotesAtLeft;
    return areNotes(right, left) ? ColumnKind::NotesAtRight : ColumnKind::Nothing;
}

double medianSize(Pieces pieces)
{
    std::vector<double> sizes;
    std::ranges::transform(pieces, std::back_inserter(sizes), &Piece::fontSize);
    return median(std::move(sizes));
}

// Finds the longest sequence of pieces with an empty vertical strip that divides them into columns. The pieces are
// sorted from top to bottom.
std::optional<Columns> findColumns(Pieces pieces)
{
    if (pieces.size() < 2 * minLineCount || pieces.size() > maxPieces)
        return std::nullopt;
    Span extent{pieces[0].box.minX(), pieces[0].box.maxX()};
    for (const Piece& piece : pieces)
        extent = {std::min(extent.from, piece.box.minX()), std::max(extent.to, piece.box.maxX())};

    // Depends on the median font size, because a large heading must not require a wider strip.
    const double minWidth = cellGap * medianSize(pieces);
    std::vector<std::size_t> wide;
    for (std::size_t i = 0; i < pieces.size(); ++i)
        if (pieces[i].box.width() >= minColumnWidth * pieces[i].fontSize)
            wide.push_back(i);

    // If two strips divide the same number of pieces, the first one is used unless the second one is this much wider. A
    // gap between two tables is wider than the gaps between their cells.
    constexpr double muchWider = 2;
    Columns best;
    const auto consider = [&](const Span& strip, std::size_t first, std::size_t end) {
        const std::size_t count = end - first;
        if (count < best.count() || (count == best.count() && strip.width() < muchWider * best.strip.width()))
            return;
        const double middle = (strip.from + strip.to) / 2;
        const auto countWide = [&](bool isLeft) {
            return std::size_t(std::ranges::count_if(wide,
                [&](std::size_t i) { return i >= first && i < end && (pieces[i].box.center().x < middle) == isLeft; }));
        };
        const std::size_t left = countWide(true);
        const std::size_t right = countWide(false);
        // Rejects the strips in long tables of numbers, which have few wide pieces. There may be thousands of these
        // strips, and `classifyColumns` is slow.
        if ((left == 0 || right == 0) && 4 * (left + right) < end - first)
            return;
        const ColumnKind kind = classifyColumns(pieces.subspan(first, end - first), middle);
        if (kind != ColumnKind::Nothing)
            best = {first, end, strip, kind};
    };
    for (std::size_t first = 0; first + std::max(2 * minLineCount, best.count() + 1) <= pieces.size(); ++first) {
        std::vector<Span> free{extent};
        std::size_t end = first;
        for (; end < pieces.size() && !free.empty(); ++end)
            for (const Span& lost : subtract(free, pieces[end].box, minWidth))
                consider(lost, first, end);
        for (const Span& strip : free)
            consider(strip, first, end);
    }
    return best.count() > 0 ? std::optional(best) : std::nullopt;
}

// Whether both lines have a gap at the same position, like the rows of a table.
bool areRows(const Line& line, const Line& next)
{
    const double minWidth = cellGap * std::min(line.fontSize, next.fontSize);
    return std::ranges::any_of(line.gaps, [&](const Span& gap) {
        return std::ranges::any_of(next.gaps,
            [&](const Span& other) { return std::min(gap.to, other.to) - std::max(gap.from, other.from) > minWidth; });
    });
}

// Whether the line has leader dots, as in a table of contents.
bool hasLeader(const Line& line)
{
    constexpr int minDotCount = 5;
    int dots = 0;
    for (const TextWord& word : line.words)
        for (const QChar character : word.text) {
            dots = character == u'.' ? dots + 1 : 0;
            if (dots == minDotCount)
                return true;
        }
    return false;
}

bool hasLargerSpacing(const Line& line, const Line& next, double medianDistance)
{
    return line.box.center().y - next.box.center().y > 1.4 * std::max(medianDistance, 1.1 * next.fontSize);
}

// Whether a paragraph ends between these lines. Signs of it are a larger line spacing, another font size, a table row,
// leader dots, and space in which the next word would have fitted. If a word is divided between the lines, only the
// line spacing counts.
bool endsParagraph(const Line& line, const Line& next, double medianDistance, double end)
{
    if (hasLargerSpacing(line, next, medianDistance))
        return true;
    if (lineBreakAfter(line.words.back().text) == LineBreak::WithinWord)
        return false;
    const std::vector<TextQuad2D>& nextWord = next.words.front().quads;
    const double needed = 0.3 * line.fontSize + (nextWord.back().point2 - nextWord.front().point1).length();
    return std::abs(line.fontSize - next.fontSize) > 0.2 * std::max(line.fontSize, next.fontSize) || areRows(line, next)
        || line.extent.to + needed < end || hasLeader(line);
}

// Whether the line is indented, while the lines before and after it begin at the same margin.
bool isIndented(const std::vector<Line>& lines, std::size_t i)
{
    if (i == 0 || i + 1 == lines.size())
        return false;
    const double indent = 0.7 * lines[i].fontSize;
    const double margin = lines[i - 1].extent.from;
    return lines[i].extent.from > margin + indent && std::abs(lines[i + 1].extent.from - margin) < indent;
}

double medianDistance(const std::vector<Line>& lines)
{
    std::vector<double> distances;
    for (std::size_t i = 1; i < lines.size(); ++i)
        distances.push_back(lines[i - 1].box.center().y - lines[i].box.center().y);
    return median(std::move(distances));
}

// Whether the block is running text, in which at least half of the lines reach the end of the block, or stop at most
// one word before it. Rows of a table do not count.
bool isText(std::span<const Line> block, double end)
{
    const auto isFull = [&](const Line& line) {
        return line.gaps.empty() && line.extent.width() >= minTextWidth * line.fontSize
            && line.extent.to + maxWordWidth * line.fontSize > end;
    };
    return block.size() > 2 && 2 * std::ranges::count_if(block, isFull) >= std::ssize(block);
}

// Returns, for each line, the position at which full lines of the surrounding text end. Abstracts and quotations are
// narrower than the rest of the page, and running heads are wider.
std::vector<double> endsOf(const std::vector<Line>& lines, double medianDistance)
{
    const auto endOf = [](std::span<const Line> block) {
        return std::ranges::max(block | std::views::transform([](const Line& line) { return line.extent.to; }));
    };
    const double widest = endOf(lines);
    std::vector<double> ends;
    for (auto first = lines.begin(); first != lines.end();) {
        const auto last = std::adjacent_find(first, lines.end(),
            [&](const Line& line, const Line& next) { return hasLargerSpacing(line, next, medianDistance); });
        const std::span<const Line> block(first, last == lines.end() ? last : last + 1);
        const double end = endOf(block);
        ends.insert(ends.end(), block.size(), isText(block, end) ? end : widest);
        first += std::ssize(block);
    }
    return ends;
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
        const Pieces columnPieces = pieces.subspan(columns->first, columns->end - columns->first);
        const auto right = std::ranges::partition(
            columnPieces, [&](const Piece& piece) { return piece.box.center().x < columns->middle(); });
        Pieces first(columnPieces.begin(), right.begin());
        Pieces second(right);
        if (columns->kind == ColumnKind::Columns ? isRightToLeft(columnPieces)
                                                 : columns->kind == ColumnKind::NotesAtLeft)
            std::swap(first, second); // a text comes before its notes
        const Pieces below = pieces.subspan(columns->end);
        if (columns->first > 0)
            add(pieces.first(columns->first));
        add(first);
        add(second);
        if (!below.empty())
            add(below);
    }

    std::vector<TextLine> takeLines() { return std::move(_lines); }

private:
    void addFlow(Pieces pieces)
    {
        std::vector<Line> lines = joinLines(pieces);
        const double distance = medianDistance(lines);
        const std::vector<double> ends = endsOf(lines, distance);
        const std::size_t first = _lines.size();
        for (std::size_t i = 0; i < lines.size(); ++i) {
            if (i > 0 && (endsParagraph(lines[i - 1], lines[i], distance, ends[i - 1]) || isIndented(lines, i)))
                ++_paragraphId;
            _lines.push_back({_flowId, _paragraphId, {}});
        }
        for (std::size_t i = 0; i < lines.size(); ++i)
            _lines[first + i].words = std::move(lines[i].words);
        ++_flowId;
        ++_paragraphId;
    }

    std::vector<TextLine> _lines;
    int _flowId = 0;
    int _paragraphId = 0;
};

double medianAngle(const std::vector<TextFragment>& fragments)
{
    // Steps per degree. The angles are rounded, so that straight text is not rotated by a tiny angle.
    constexpr double steps = 10;
    std::vector<double> angles;
    std::ranges::transform(fragments, std::back_inserter(angles), &TextFragment::angle);
    return std::round(steps * median(std::move(angles))) / steps;
}

// Returns `mainAngle` if the angle of the text is close to it. The angles of lines on a scanned page differ a little,
// and OCR may treat short lines as straight.
double angleToRead(const TextFragment& fragment, double mainAngle)
{
    constexpr double maxSkewAngle = 3;
    if (std::abs(std::remainder(fragment.angle - mainAngle, 360)) < maxSkewAngle)
        return mainAngle;
    const double angle = std::round(fragment.angle);
    return angle == -180 ? 180 : angle;
}

} // namespace

std::vector<TextLine> arrange(const std::vector<TextFragment>& fragments)
{
    // Arranges the text of each angle separately, because there may be rotated text in the margin or in a drawing. The
    // angle with the most text comes first.
    const double mainAngle = medianAngle(fragments);
    std::map<double, std::vector<Piece>> byAngle;
    for (const TextFragment& fragment : fragments) {
        const double angle = angleToRead(fragment, mainAngle);
        if (auto piece = makePiece(fragment, angle))
            addPiece(byAngle[angle], std::move(*piece));
    }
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
