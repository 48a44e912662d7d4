#include <engine/TextSearch.h>

#include <engine/TextExtractor.h>
#include <framework/Texts.h>

#include <algorithm>

namespace rudu {

namespace {

// Replaces a hyphen at the end of a line in the searchable text. It matches a hyphen in the search term, or nothing,
// because the hyphen may only divide a word.
constexpr char16_t lineHyphen = 0xAD;
// Separates columns, so that no match extends across them, except for a word that is divided between them.
constexpr char16_t columnBreak = 0xFFFF;
constexpr int contextLength = 40; // width of the text that is returned before and after a match, in Latin characters

// Pairs of characters that match each other. Typographic quotation marks and dashes match ASCII characters, because
// keyboards lack them. So do accents that were typed as apostrophes. Persian letters match Arabic ones that look the
// same within a word, because some fonts map the glyph to the wrong letter.
constexpr std::pair<char16_t, char16_t> equivalents[] = {{0x60, u'\''}, {0xB4, u'\''}, {0x2018, u'\''}, {0x2019, u'\''},
    {0x201A, u'\''}, {0x2039, u'\''}, {0x203A, u'\''}, {0x201C, u'"'}, {0x201D, u'"'}, {0x201E, u'"'}, {0xAB, u'"'},
    {0xBB, u'"'}, {0x2010, u'-'}, {0x2011, u'-'}, {0x2013, u'-'}, {0x2014, u'-'}, {0x2212, u'-'}, {0x06CC, 0x064A},
    {0x0649, 0x064A}, {0x06A9, 0x0643}, {0x06BE, 0x0647}};

// Characters that Unicode does not decompose. Each becomes plain letters and an accent (U+0335), which is optional in a
// search, so that "o" also finds "ø".
constexpr std::pair<char16_t, const char16_t*> decompositions[] = {{0xDF, u"ss\u0335"}, {0x1E9E, u"SS\u0335"},
    {0xD8, u"O\u0335"}, {0xF8, u"o\u0335"}, {0x110, u"D\u0335"}, {0x111, u"d\u0335"}, {0x131, u"i\u0335"},
    {0x141, u"L\u0335"}, {0x142, u"l\u0335"}, {0xC6, u"AE\u0335"}, {0xE6, u"ae\u0335"}, {0x152, u"OE\u0335"},
    {0x153, u"oe\u0335"}};

// Zero-width joiners and non-joiners, and the Arabic tatweel. Search ignores them, because the text of a page and the
// search term often differ in them.
bool isIgnorable(QChar character)
{
    constexpr QChar tatweel(0x640);
    return character == tatweel
        || (character.category() == QChar::Other_Format && character != QChar(QChar::SoftHyphen));
}

// Normalizes a character for comparison: decomposes ligatures, accents and typographic variants, and ignores case if
// requested.
QString fold(QChar character, Qt::CaseSensitivity sensitivity)
{
    const char16_t code = character.unicode();
    if (code < 0x80 && code != u'`')
        return QChar(sensitivity == Qt::CaseInsensitive ? character.toLower() : character);
    if (isIgnorable(character))
        return {};
    const auto* const plain = std::ranges::find(equivalents, code, &std::pair<char16_t, char16_t>::first);
    if (plain != std::end(equivalents))
        return QChar(plain->second);
    const auto* const known = std::ranges::find(decompositions, code, &std::pair<char16_t, const char16_t*>::first);
    const QString form = known != std::end(decompositions)
        ? QString::fromUtf16(known->second)
        : QString(character).normalized(QString::NormalizationForm_KD);
    return sensitivity == Qt::CaseInsensitive ? form.toCaseFolded() : form;
}

// Marks on Latin, Hebrew and Arabic letters, which are optional in a search. In other scripts, marks change the letter.
bool isAccent(char16_t code)
{
    const bool isHebrew = code >= 0x591 && code < 0x5C8 && QChar(code).isMark();
    const bool isArabic = (code >= 0x64B && code < 0x660) || code == 0x670;
    return (code >= 0x300 && code < 0x370) || isHebrew || isArabic;
}

// The vector from the lower edge to the upper edge.
Point2D heightOf(const TextQuad2D& quad)
{
    return quad.point4 - quad.point1;
}

struct PageCharacter {
    QChar character;
    int line = -1; // -1 for spaces between words
    TextQuad2D quad;
};

// The text of a page as a single string, with the position of each character on the page.
class SearchablePage {
public:
    SearchablePage(const Page& page, Qt::CaseSensitivity sensitivity) : _sensitivity(sensitivity)
    {
        const TextExtractor extractor(page);
        const std::vector<TextLine>& lines = extractor.lines();
        for (std::size_t i = 0; i < lines.size(); ++i) {
            if (i > 0)
                endLine(lines[i - 1], lines[i]);
            for (const TextWord& word : lines[i].words) {
                if (&word != &lines[i].words.front())
                    add(' ', {});
                for (qsizetype c = 0; c < word.text.size(); ++c)
                    add(word.text[c], word.quads[std::size_t(c)], int(i));
            }
        }
    }

    std::vector<TextHit> find(const QString& pattern, bool matchWord) const
    {
        std::vector<TextHit> hits;
        for (std::size_t start = 0; start < _text.size(); ++start) {
            const std::size_t end = matchAt(start, pattern);
            if (end == start || (matchWord && (isInWord(start) || isInWord(end))))
                continue;
            hits.push_back(makeHit(_origins[start], _origins[end - 1] + 1));
            start = end - 1;
        }
        return hits;
    }

private:
    void add(QChar character, const TextQuad2D& quad, int line = -1)
    {
        for (const QChar folded : fold(character, _sensitivity))
            addFolded(folded.unicode());
        _characters.push_back({character, line, quad});
    }

    void addFolded(char16_t folded)
    {
        _text.push_back(folded);
        _origins.push_back(_characters.size());
    }

    // Whether the text of both lines has the same size and rotation. Otherwise the second line may be a footnote or
    // margin note, which does not continue the first line.
    static bool isSameStyle(const TextLine& line, const TextLine& next)
    {
        const Point2D height = heightOf(line.words.back().quads.back());
        return (heightOf(next.words.front().quads.front()) - height).length() < 0.15 * height.length();
    }

    void endLine(const TextLine& line, const TextLine& next)
    {
        const QString& text = line.words.back().text;
        QString nextText = next.words.front().text;
        if (next.words.size() > 1)
            nextText += u' ' + next.words[1].text;
        const LineBreak end = lineBreakAfter(text, nextText);
        const bool hasHyphen = lineBreakAfter(text) == LineBreak::WithinWord;
        const bool continuesWord = hasHyphen && nextText.front().isLower() && isSameStyle(line, next);
        if (line.flowId != next.flowId && !continuesWord) {
            addFolded(columnBreak);
            add(' ', {});
            return;
        }
        if (hasHyphen)
            _text.back() = lineHyphen;
        if (end == LineBreak::WithinWord) // the hyphen only divides a word, unlike that of "Weber-Lorenz"
            _characters.back().character = QChar::SoftHyphen;
        else if (end == LineBreak::BetweenWords && hasHyphen) // as in "Ein- und Ausfuhr"
            _characters.push_back({u' ', -1, {}});
        else if (end == LineBreak::BetweenWords)
            add(' ', {});
    }

    // Returns the end of a match that begins at `start`, or `start` if there is none.
    std::size_t matchAt(std::size_t start, const QString& pattern) const
    {
        std::size_t position = start;
        for (const QChar wanted : pattern) {
            if (wanted == u' ' && position > start && _text[position - 1] == lineHyphen && position < _text.size()
                && _text[position] != u' ')
                continue; // the line may end with "Ein-", followed by "und"
            if (position > start && !isAccent(wanted.unicode())) // plain letters match accented ones
                position = skipAccents(position);
            if (position < _text.size() && _text[position] == lineHyphen && wanted != u'-' && position > start)
                ++position;
            const bool isFound = position < _text.size()
                && (_text[position] == wanted.unicode() || (_text[position] == lineHyphen && wanted == u'-'));
            if (!isFound)
                return start;
            ++position;
        }
        return skipAccents(position);
    }

    std::size_t skipAccents(std::size_t position) const
    {
        while (position < _text.size() && isAccent(_text[position]))
            ++position;
        return position;
    }

    // Whether `mark` is a digit of a footnote number, next to the word that contains `neighbor`. It is a character such
    // as "²", or smaller and raised.
    bool isFootnoteMark(std::size_t mark, std::size_t neighbor) const
    {
        const PageCharacter& digit = _characters[_origins[mark]];
        const TextQuad2D& letter = _characters[_origins[neighbor]].quad;
        const Point2D height = heightOf(letter);
        const bool isRaised = heightOf(digit.quad).length() < 0.8 * height.length()
            && (digit.quad.bounds().center() - letter.bounds().center()).dot(height) > 0;
        return QChar(_text[mark]).isDigit() && !QChar(_text[neighbor]).isDigit()
            && (isRaised || digit.character.decompositionTag() == QChar::Super);
    }

    // Whether the characters before and after this position belong to the same word.
    bool isInWord(std::size_t position) const
    {
        const auto isWordCharacter = [&](std::size_t i) {
            const QChar character = _text[i] == lineHyphen ? _characters[_origins[i]].character : QChar(_text[i]);
            return character == QChar::SoftHyphen || character.isLetterOrNumber() || character.isMark();
        };
        return position > 0 && position < _text.size() && isWordCharacter(position - 1) && isWordCharacter(position)
            && !isFootnoteMark(position, position - 1) && !isFootnoteMark(position - 1, position);
    }

    QString plainText(std::size_t begin, std::size_t end) const
    {
        QString text;
        for (std::size_t i = begin; i < end; ++i)
            if (_characters[i].character != QChar::SoftHyphen)
                text += _characters[i].character;
        return text;
    }

    // Returns the end of the text that is shown next to a match. It ends between two words, unless there are no spaces,
    // as in Chinese.
    template <typename Iterator> static Iterator contextEnd(Iterator begin, Iterator end)
    {
        Iterator space = begin;
        int width = 0;
        for (Iterator i = begin; i != end; ++i) {
            width += i->character.unicode() < 0x2E80 ? 1 : 2; // East Asian characters are twice as wide
            if (width > contextLength)
                return space == begin ? i : space;
            if (i->line < 0)
                space = i;
        }
        return end;
    }

    TextHit makeHit(std::size_t begin, std::size_t end) const
    {
        TextHit hit;
        hit.text = plainText(begin, end);

        const auto hitBegin = _characters.begin() + std::ptrdiff_t(begin);
        const auto hitEnd = _characters.begin() + std::ptrdiff_t(end);
        auto from = contextEnd(std::make_reverse_iterator(hitBegin), _characters.rend()).base();
        // A mark, such as a Thai vowel, is displayed incorrectly without its letter.
        while (from != hitBegin && (from->character.isMark() || from->character.isLowSurrogate()))
            ++from;
        const auto to = contextEnd(hitEnd, _characters.end());
        const QString before = plainText(std::size_t(from - _characters.begin()), begin);
        const QString around = before + hit.text + plainText(end, std::size_t(to - _characters.begin()));
        hit.ambientText = around.trimmed();
        hit.ambientStart = before.size() - around.indexOf(hit.ambientText);

        int line = -1;
        for (std::size_t i = begin; i < end; ++i) {
            const PageCharacter& character = _characters[i];
            if (character.line < 0)
                continue;
            if (character.line != line)
                hit.quads.push_back(character.quad);
            hit.quads.back() = hit.quads.back().unite(character.quad);
            line = character.line;
        }
        return hit;
    }

    Qt::CaseSensitivity _sensitivity;
    std::vector<char16_t> _text; // page text, normalized by `fold`
    std::vector<std::size_t> _origins; // index in `_characters` for each character of `_text`
    std::vector<PageCharacter> _characters;
};

} // namespace

TextSearch::TextSearch(PDFDoc& document, const QString& pattern, bool isCaseSensitive, bool matchWord)
    : _document(document.shared_from_this()), _sensitivity(isCaseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive),
      _matchWord(matchWord)
{
    for (const QChar character : pattern.simplified())
        if (character != QChar(QChar::SoftHyphen))
            _pattern += fold(character, _sensitivity);
}

TextSearch::Result TextSearch::run()
{
    if (_hits.empty()) {
        if (_pattern.isEmpty() || _pageNumber >= _document->pageCount())
            return Result::Done;
        const SearchablePage page(_document->page(++_pageNumber), _sensitivity);
        for (TextHit& hit : page.find(_pattern, _matchWord))
            _hits.push_back(std::move(hit));
        if (_hits.empty())
            return Result::Page;
    }
    _hit = std::move(_hits.front());
    _hit.pageNumber = _pageNumber;
    _hits.pop_front();
    return Result::Found;
}

} // namespace rudu
