#include <document/PageTextLayoutBuilder.h>
#include <engine/TextExtractor.h>
#include <pdf/PdfRuduPage.h>

namespace {

void addWord(PageTextLayoutBuilder& builder, const rudu::TextWord& word)
{
    builder.beginWord();
    for (qsizetype i = 0; i < word.text.size(); ++i) {
        const TextQuad2D& quad = word.quads[std::size_t(i)];
        const QChar character = word.text[i];
        // A surrogate pair, such as that of an emoji, is a single character here.
        if (character.isHighSurrogate() && i + 1 < word.text.size())
            builder.commitCharacter(quad, QChar::surrogateToUcs4(character, word.text[++i]));
        else
            builder.commitCharacter(quad, character.unicode());
    }
    builder.commitWord();
}

} // namespace

std::shared_ptr<const IPdfTextElement> PdfRuduPage::extractText()
{
    PageTextLayoutBuilder builder(shared_from_this());
    const rudu::TextExtractor extractor(ruduPage());
    for (const rudu::TextLine& line : extractor.lines()) {
        builder.beginLine(line.flowId, line.paragraphId);
        for (const rudu::TextWord& word : line.words)
            addWord(builder, word);
        builder.commitLine();
    }
    return builder.extractRoot();
}
