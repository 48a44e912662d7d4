#include <engine/inner/TurnedLines.h>

#include <algorithm>
#include <QChar>
#include <utility>
#include <vector>

namespace rudu::inner {

namespace {

// Whether the characters of the line are mirrored. The y axis points down.
bool isTurnedOver(const fz_stext_line& line)
{
    const fz_quad& quad = line.first_char->quad;
    return line.wmode == 0 && !line.first_char->font->t3procs
        && line.dir.x * (quad.ul.y - quad.ll.y) > line.dir.y * (quad.ul.x - quad.ll.x);
}

bool isRightToLeft(const fz_stext_char& letter)
{
    const QChar::Direction direction = QChar::direction(char32_t(letter.c));
    return direction == QChar::DirR || direction == QChar::DirAL;
}

bool hasRightToLeft(const fz_stext_line* line)
{
    const fz_stext_char* letter = line->first_char;
    while (letter && !isRightToLeft(*letter))
        letter = letter->next;
    return letter;
}

void turnBack(fz_stext_line& line)
{
    // Numbers and words in other scripts run from left to right. The positions of their characters must be swapped.
    std::vector<fz_stext_char*> foreign;
    const auto isLetter = [](const fz_stext_char* letter) { return QChar::isLetterOrNumber(char32_t(letter->c)); };
    const auto endForeign = [&] {
        while (!foreign.empty() && !isLetter(foreign.back()))
            foreign.pop_back();
        for (std::size_t first = 0, last = foreign.size(); first + 1 < last; ++first) {
            --last;
            std::swap(foreign[first]->quad, foreign[last]->quad);
            std::swap(foreign[first]->origin, foreign[last]->origin);
        }
        foreign.clear();
    };
    line.dir = {-line.dir.x, -line.dir.y};
    for (fz_stext_char* letter = line.first_char; letter; letter = letter->next) {
        const auto [upperLeft, upperRight, lowerLeft, lowerRight] = letter->quad;
        letter->quad = {upperRight, upperLeft, lowerRight, lowerLeft};
        letter->origin.x += lowerRight.x - lowerLeft.x;
        letter->origin.y += lowerRight.y - lowerLeft.y;
        if (letter->c == ' ' || isRightToLeft(*letter))
            endForeign();
        else if (!foreign.empty() || isLetter(letter))
            foreign.push_back(letter);
    }
    endForeign();
}

} // namespace

void turnBackLines(fz_stext_page& text)
{
    std::vector<fz_stext_line*> lines;
    for (const fz_stext_block* block = text.first_block; block; block = block->next)
        if (block->type == FZ_STEXT_BLOCK_TEXT)
            for (fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                if (isTurnedOver(*line))
                    lines.push_back(line);
    if (std::ranges::any_of(lines, hasRightToLeft)) // otherwise, it may be a mirrored drawing
        for (fz_stext_line* line : lines)
            turnBack(*line);
}

} // namespace rudu::inner
