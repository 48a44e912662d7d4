#include <engine/inner/MirroredLines.h>

#include <engine/inner/TextLines.h>

#include <algorithm>
#include <QChar>
#include <utility>
#include <vector>

namespace rudu::inner {

namespace {

// Whether the characters of the line are mirrored. The y axis points down.
bool isMirrored(const fz_stext_line& line)
{
    const fz_quad& quad = line.first_char->quad;
    return line.wmode == 0 && !line.first_char->font->t3procs
        && line.dir.x * (quad.ul.y - quad.ll.y) > line.dir.y * (quad.ul.x - quad.ll.x);
}

bool hasRightToLeft(const fz_stext_line* line)
{
    const fz_stext_char* character = line->first_char;
    while (character && !isRightToLeftLetter(char32_t(character->c)))
        character = character->next;
    return character;
}

void unmirror(fz_stext_line& line)
{
    // Characters of a number, or of words in another script, such as Latin. Within right-to-left text, they still run
    // from left to right, so their positions are swapped.
    std::vector<fz_stext_char*> leftToRight;
    const auto isLetter = [](const fz_stext_char* character) {
        return QChar::isLetterOrNumber(char32_t(character->c));
    };
    const auto endLeftToRight = [&] {
        while (!leftToRight.empty() && !isLetter(leftToRight.back()))
            leftToRight.pop_back();
        for (std::size_t first = 0, last = leftToRight.size(); first + 1 < last; ++first) {
            --last;
            std::swap(leftToRight[first]->quad, leftToRight[last]->quad);
            std::swap(leftToRight[first]->origin, leftToRight[last]->origin);
        }
        leftToRight.clear();
    };
    line.dir = {-line.dir.x, -line.dir.y};
    for (fz_stext_char* character = line.first_char; character; character = character->next) {
        const auto [upperLeft, upperRight, lowerLeft, lowerRight] = character->quad;
        character->quad = {upperRight, upperLeft, lowerRight, lowerLeft};
        character->origin.x += lowerRight.x - lowerLeft.x;
        character->origin.y += lowerRight.y - lowerLeft.y;
        if (character->c == ' ' || isRightToLeftLetter(char32_t(character->c)))
            endLeftToRight();
        else if (!leftToRight.empty() || isLetter(character))
            leftToRight.push_back(character);
    }
    endLeftToRight();
}

} // namespace

void unmirrorLines(fz_stext_page& text)
{
    std::vector<fz_stext_line*> lines;
    for (const fz_stext_block* block = text.first_block; block; block = block->next)
        if (block->type == FZ_STEXT_BLOCK_TEXT)
            for (fz_stext_line* line = block->u.t.first_line; line; line = line->next)
                if (isMirrored(*line))
                    lines.push_back(line);
    if (std::ranges::any_of(lines, hasRightToLeft)) // otherwise, the text may be mirrored on purpose, as in a drawing
        for (fz_stext_line* line : lines)
            unmirror(*line);
}

} // namespace rudu::inner
