#include <engine/PDFDoc.h>
#include <engine/TextExtractor.h>
#include <engine/TextSearch.h>

#include <gmock/gmock.h>

using namespace rudu;
using testing::ElementsAre;

namespace {

// Creates pages with text in two fonts. /H is a standard font. In /L, the codes 1 and 2 are the ligature "ffi". The
// first is mapped to the character of the ligature, the second to three letters.
struct Text {
    std::shared_ptr<PDFDoc> document = PDFDoc::create();

    Page append(const QByteArray& content)
    {
        Page page = document->createPage({0, 0, 600, 800});
        page.obj().put("Contents", document->createStream("BT /H 10 Tf " + content + " ET"));
        Obj fonts = page.obj().find("Resources").put("Font", NewDict());
        fonts.put("H", newFont());
        Obj ligatures = fonts.put("L", newFont());
        Obj differences = ligatures.put("Encoding", NewDict()).put("Differences", NewArray());
        differences.append(1);
        differences.append(Name{"ffi"});
        differences.append(Name{"ffi"});
        ligatures.put("FirstChar", 1);
        ligatures.put("LastChar", 2);
        ligatures.put("Widths", std::vector<double>{800, 800});
        ligatures.put("ToUnicode",
            document->createStream(
                "/CIDInit /ProcSet findresource begin 1 begincmap 1 begincodespacerange <00> <ff> "
                "endcodespacerange 2 beginbfchar <01> <fb03> <02> <006600660069> endbfchar endcmap"));
        document->appendPage(page);
        return page;
    }

    Obj newFont()
    {
        Obj font = document->createObject(NewDict());
        font.put("Type", Name{"Font"});
        font.put("Subtype", Name{"Type1"});
        font.put("BaseFont", Name{"Helvetica"});
        return font;
    }

    // Adds a Type 3 font. Its only glyph has the code "A", and is drawn by a content stream.
    void addDrawnFont(const Page& page, const char* letter, double width)
    {
        Obj font = page.obj().find("Resources").find("Font").put("D", NewDict());
        font.put("Type", Name{"Font"});
        font.put("Subtype", Name{"Type3"});
        font.put("FontBBox", Rectangle2D(0, -3000, 1000, 3500)); // very tall, as in math fonts with large symbols
        font.put("FontMatrix", std::vector<double>{0.001, 0, 0, 0.001, 0, 0});
        font.put("CharProcs", NewDict()).put(letter, document->createStream("500 0 0 0 500 700 d1 0 0 500 700 re f"));
        Obj differences = font.put("Encoding", NewDict()).put("Differences", NewArray());
        differences.append(65);
        differences.append(Name{letter});
        font.put("FirstChar", 65);
        font.put("LastChar", 65);
        font.put("Widths", std::vector<double>{width});
    }

    // Adds a font without /ToUnicode, so that only its TrueType file maps the glyphs to characters. `program` is this
    // file, compressed with `qCompress` and encoded as Base64.
    void addUnmappedFont(const Page& page, const char* program)
    {
        Obj font = document->createObject(NewDict());
        page.obj().find("Resources").find("Font").put("S", font);
        font.put("Type", Name{"Font"});
        font.put("Subtype", Name{"Type0"});
        font.put("BaseFont", Name{"Unseen"});
        font.put("Encoding", Name{"Identity-H"});
        Obj descendant = font.put("DescendantFonts", NewArray()).append(NewDict());
        descendant.put("Type", Name{"Font"});
        descendant.put("Subtype", Name{"CIDFontType2"});
        descendant.put("BaseFont", Name{"Unseen"});
        descendant.put("CIDToGIDMap", Name{"Identity"});
        descendant.put("DW", 500);
        Obj descriptor = descendant.put("FontDescriptor", NewDict());
        descriptor.put("Type", Name{"FontDescriptor"});
        descriptor.put("FontName", Name{"Unseen"});
        descriptor.put("Flags", 4);
        descriptor.put("FontFile2", document->createStream(qUncompress(QByteArray::fromBase64(program))));
    }
};

QByteArray line(int x, int y, const QByteArray& text)
{
    return "1 0 0 1 " + QByteArray::number(x) + ' ' + QByteArray::number(y) + " Tm (" + text + ") Tj ";
}

QString textOf(const TextLine& line)
{
    QStringList words;
    for (const TextWord& word : line.words)
        words += word.text;
    return words.join(' ');
}

// Returns the text in reading order, with "/" between lines, two spaces between paragraphs, and "|" between columns.
std::string readingOrder(const Page& page)
{
    QString text;
    const TextExtractor extractor(page);
    const TextLine* previous = nullptr;
    for (const TextLine& line : extractor.lines()) {
        if (previous)
            text += previous->flowId != line.flowId ? "|" : previous->paragraphId != line.paragraphId ? "  " : "/";
        text += textOf(line);
        previous = &line;
    }
    return text.toStdString();
}

std::vector<TextHit> search(
    const Text& text, const QString& pattern, bool isCaseSensitive = false, bool matchWord = false)
{
    std::vector<TextHit> hits;
    TextSearch search(*text.document, pattern, isCaseSensitive, matchWord);
    for (auto result = search.run(); result != TextSearch::Result::Done; result = search.run())
        if (result == TextSearch::Result::Found)
            hits.push_back(search.hit());
    return hits;
}

} // namespace

TEST(Text, aLigatureIsOneCharacterWithOneQuadAndFoundByItsLetters)
{
    for (const char* const code : {"\\001", "\\002"}) {
        Text text;
        const Page page = text.append(QByteArray("20 20 Td (O) Tj /L 10 Tf (") + code + ") Tj /H 10 Tf (ce) Tj");
        const TextWord word = TextExtractor(page).lines().at(0).words.at(0);
        EXPECT_EQ(word.text, QString::fromUtf8("Oﬃce"));
        ASSERT_EQ(word.quads.size(), 4);
        EXPECT_GT((word.quads[1].point2 - word.quads[1].point1).length(), 5);
        ASSERT_EQ(search(text, "office").size(), 1);
        EXPECT_EQ(search(text, "ffi").at(0).quads.at(0), word.quads[1]);
        EXPECT_EQ(search(text, "ffi", false, true).size(), 0);
    }
}

TEST(Text, quadsFollowTheTextWhereverItIsTurned)
{
    Text text;
    Page page = text.append("0 1 -1 0 100 200 Tm (Up) Tj");
    page.setRotation(PageRotation::Clockwise90);
    const TextQuad2D quad = TextExtractor(page).lines().at(0).words.at(0).quads.at(0);
    EXPECT_TRUE(quad.point1.equalTo({100, 200}, 3)) << quad.point1.toString().toStdString(); // below the baseline
    EXPECT_GT(quad.point2.y, quad.point1.y + 5);
    EXPECT_LT(quad.point4.x, quad.point1.x - 5);
}

TEST(Text, lettersOfFormulasAreAsHighAsOthers)
{
    Text text;
    const Page page = text.append("/D 10 Tf 1 0 0 1 20 100 Tm (A) Tj");
    text.addDrawnFont(page, "A", 500);
    const Rectangle2D box = TextExtractor(page).lines().at(0).words.at(0).quads.at(0).bounds();
    EXPECT_TRUE(box.equals({20, 97.5, 25, 109}, 0.1)) << box.toString().toStdString();
}

// Older TeX documents contain bitmap fonts. Their units are pixels, and they define neither a font size nor a height.
TEST(Text, lettersThatArePicturesHaveTheSizeThatOneSees)
{
    Text text;
    const Page page = text.append("/D 1 Tf 0.01 0 0 -0.01 20 100 Tm (A) Tj 530 0 Td (A) Tj");
    text.addDrawnFont(page, "A", 500);
    Obj font = page.obj().find("Resources").find("Font").find("D");
    font.put("FontMatrix", std::vector<double>{1, 0, 0, -1, 0, 0});
    font.put("FontBBox", Rectangle2D(0, 0, 1, 1));
    font.find("CharProcs").put("logo", text.document->createStream("0 0 0 0 9000 9000 d1 0 0 9000 9000 re f"));
    font.find("Encoding").find("Differences").append(Name{"logo"});
    EXPECT_EQ(readingOrder(page), "AA");
    const Rectangle2D box = TextExtractor(page).lines().at(0).words.at(0).quads.at(0).bounds();
    EXPECT_TRUE(box.equals({20, 100, 25, 107}, 0.1)) << box.toString().toStdString();
}

// Scanned pages contain invisible text from OCR. The glyphs of its font are empty and have no descent, and in older
// files neither height nor width. The PDF file does not map them to characters, only the TrueType font does.
TEST(Text, wordsOverAScanAreWhereOneSeesThem)
{
    constexpr const char* fonts[] = {
        "AAAC/HjaY2BkYGBgZ3BgYGIwSM5NLGCAgBog1knPqUyD8leAiIzUxBQkvlkGUADKfwDEKhm5JRUQLiMLkHiVk58MlWf8AOLnJlZAzWe6AyQUQ"
        "BIMzAwgF/AwsID5LEAI4hf//w8kE8EkI8QIOIshnt/mKwMD8wsG3IAD6B8GhD6wObgAI8MoGJ4AFLMluKUB6a4dIQ==",
        "AAAC/HjaY2BkYGBgZ3BgYGIwSM5NLGCAgBog1knPqUyD8leAiIzUxBQkvlkGUADKfwDEKhm5JRUQLiMLkHiVk58MlWf8AOLnJlZAzWe6AyQUQ"
        "BIMzAwgF/AwsID5LEAI4hf//w8kE8EkI8QIOIshnt/mKwMD8wsG3IAD6B8GmD7mF2BzcAFGhlEwPAEoZktwSwMA0tUeCw=="};
    for (const char* const program : fonts) {
        Text text;
        const Page page = text.append("/S 10 Tf 3 Tr 1 0 0 1 20 100 Tm <00610073> Tj 13 0 Td <0069006e> Tj");
        text.addUnmappedFont(page, program);

        EXPECT_EQ(readingOrder(page), "as in");
        const Rectangle2D box = TextExtractor(page).lines().at(0).words.at(1).quads.at(1).bounds();
        EXPECT_TRUE(box.equals({38, 97.5, 43, 109}, 0.1)) << box.toString().toStdString();
    }
}

// The font maps each glyph to two characters: a Cyrillic letter, and the Latin letter with the same code in Windows
// ("Ì" for "М").
TEST(Text, cyrillicFontsWithWindowsCodesAreReadAsCyrillic)
{
    Text text;
    const Page page = text.append("/S 10 Tf 3 Tr 20 100 Td <000100020003> Tj");
    text.addUnmappedFont(page,
        "AAABZHjaY2BkYGBgZwCD5NzEAgiLoQaIQ9JzKtOg/AsgIiM1MQWJb5YBFIBwGTmAhEpGbkkFlK8DJLhy8pNh8hYgfm5iBdR8RhcgoQBiMDAzg"
        "FzAw8DC4AGk+aDmH2A4w/CARYBFhsXg/390/n/n/6b/lX5//v309yWwbmTACMVAEM9v85WBgfkFAzEArA9sFz4VuGVYcGsEAEQpJyA=");
    EXPECT_EQ(readingOrder(page), "МаА");
}

TEST(Text, columnsAreReadOneAfterTheOtherAndTablesByTheirRows)
{
    const auto column = [](int x, const QByteArray& name) {
        QByteArray content;
        for (int i = 0; i < 4; ++i)
            content += line(x, 700 - 12 * i, name + QByteArray::number(i) + " is a line of a column");
        return content;
    };
    Text text;
    const QByteArray headline = line(100, 730, "A headline that stands above of both of the columns there");
    const QByteArray footer = line(180, 640, "The footer is below of both of them");
    EXPECT_EQ(readingOrder(text.append(footer + column(250, "R") + column(100, "L") + headline)),
        "A headline that stands above of both of the columns there"
        "|L0 is a line of a column/L1 is a line of a column/L2 is a line of a column/L3 is a line of a column"
        "|R0 is a line of a column/R1 is a line of a column/R2 is a line of a column/R3 is a line of a column"
        "|The footer is below of both of them");

    QByteArray table;
    for (int i = 0; i < 4; ++i)
        table += line(300, 700 - 12 * i, QByteArray::number(i) + ",50") + line(100, 700 - 12 * i, "tea");
    EXPECT_EQ(readingOrder(text.append(table)), "tea 0,50  tea 1,50  tea 2,50  tea 3,50");
    const auto list = [](int x, int distance, const QByteArray& name, int valueX, const QByteArray& value) {
        QByteArray content;
        for (int i = 0; i < 3; ++i)
            content +=
                line(x, 700 - distance * i, name) + line(valueX, 700 - distance * i, QByteArray::number(i) + value);
        return content;
    };
    EXPECT_EQ(readingOrder(text.append(list(100, 24, "Effective date and time", 300, " May 2026, 12:01"))),
        "Effective date and time 0 May 2026, 12:01  Effective date and time 1 May 2026, 12:01"
        "  Effective date and time 2 May 2026, 12:01");
    EXPECT_EQ(readingOrder(text.append(list(
                  50, 24, "as much air between the lines of a text", 300, " lines of text in the other column of it"))),
        "as much air between the lines of a text/as much air between the lines of a text"
        "/as much air between the lines of a text|0 lines of text in the other column of it"
        "/1 lines of text in the other column of it/2 lines of text in the other column of it");
    EXPECT_EQ(readingOrder(text.append(list(50, 12, "Income from the business", 185, ",50")
                  + list(350, 12, "Equity at the end of May", 485, ",50"))),
        "Income from the business 0,50  Income from the business 1,50  Income from the business 2,50"
        "|Equity at the end of May 0,50  Equity at the end of May 1,50  Equity at the end of May 2,50");
    // One column contains a heading that is higher than the gap between the columns, the other one an entry of short
    // words.
    const QByteArray heading = "/H 20 Tf " + line(100, 650, "Heading") + "/H 10 Tf ";
    const QByteArray entry = line(222, 650, "1") + line(242, 650, "Entry") + line(300, 650, "9");
    EXPECT_EQ(readingOrder(text.append(column(100, "L") + heading + column(222, "R") + entry)),
        "L0 is a line of a column/L1 is a line of a column/L2 is a line of a column/L3 is a line of a column  Heading"
        "|R0 is a line of a column/R1 is a line of a column/R2 is a line of a column/R3 is a line of a column/1 Entry "
        "9");
    EXPECT_EQ(
        readingOrder(text.append(line(54, 696, "in the way") + line(50, 700, "one label"))), "one label/in the way");
}

TEST(Text, notesInTheMarginAreReadBehindTheTextBesideThem)
{
    QByteArray content = line(40, 688, "A note of") + line(40, 676, "three lines") + line(40, 664, "at the left");
    for (int i = 0; i < 6; ++i)
        content += line(100, 700 - 12 * i, "and a line of the text, which is as long as all the others");
    Text text;
    const std::string read = readingOrder(text.append(content));
    EXPECT_TRUE(read.ends_with("others|A note of/three lines/at the left")) << read;
}

TEST(Text, paragraphsEndWhereTheirLastLineIsShortOrTheNextIsIndented)
{
    Text text;
    EXPECT_EQ(readingOrder(text.append(line(50, 700, "The first paragraph has got two lines")
                  + line(50, 688, "of text.") + line(50, 676, "The second has three, and a last line")
                  + line(50, 664, "that is as long as any of them can be")
                  + line(50, 652, "in this column of text that we do have")
                  + line(62, 640, "So only the indent tells of the third") + line(50, 628, "one, which goes on here"))),
        "The first paragraph has got two lines/of text."
        "  The second has three, and a last line/that is as long as any of them can be/in this column of text that we "
        "do "
        "have"
        "  So only the indent tells of the third/one, which goes on here");
    // Lines do not count as short if all lines are shorter than the running head.
    EXPECT_EQ(readingOrder(text.append(line(50, 740, "Journal") + line(400, 740, "Page 7")
                  + line(50, 700, "The lines of this paragraph are as long as their words let them,")
                  + line(50, 688, "so each one ends at another place, and in none of them is there")
                  + line(50, 676, "any room for more."))),
        "Journal Page 7  The lines of this paragraph are as long as their words let them,"
        "/so each one ends at another place, and in none of them is there/any room for more.");
    // Rows of a table are not joined into a paragraph, although all of them end at the last column.
    EXPECT_EQ(readingOrder(text.append(line(50, 740, "Journal") + line(400, 740, "Page 8") + line(50, 700, "Income")
                  + line(300, 700, "110") + line(50, 688, "Costs") + line(300, 688, "112") + line(50, 676, "Tax")
                  + line(300, 676, "113") + line(50, 664, "Rates:"))),
        "Journal Page 8  Income 110  Costs 112  Tax 113  Rates:");
}

TEST(Text, wordsArePartedAsTheEyeSeesThem)
{
    const struct {
        const char* content;
        const char* read;
    } cases[] = {
        {"20 20 Td [(End.) -120 (Next) 20 (word)] TJ", "End. Nextword"}, // the gap after a period may be narrow
        {"20 20 Td 4 Tc (SPACED HEADING) Tj 0 Tc", "SPACED HEADING"},
        {"20 20 Td (S P A C E D   H E A D I N G) Tj", "SPACED HEADING"},
        {"20 20 Td [(x) -250 (=) -250 (y) -250 (+) -250 (z)] TJ", "x = y + z"},
        {"20 20 Td (Mr ) Tj 1.5 Tc (Smith) Tj 0 Tc ( was here) Tj", "Mr Smith was here"}, // letter-spaced for emphasis
        {"20 20 Td [(all) -250 (a) -250 (b) -250 (c) -250 (are)] TJ", "all a b c are"},
        {"1 0 0.36 1 20 20 Tm [(in) -250 (italics)] TJ", "in italics"},
        // Characters from another font are drawn last, into the gaps. The first gap is so wide that MuPDF splits the
        // line.
        {"20 20 Td [(Ng) -1112 (i Vi) -556 (t)] TJ 1 0 0 1 32.78 20 Tm [(uo) -1389 (e)] TJ", "Nguoi Viet"},
    };
    Text text;
    for (const auto& row : cases)
        EXPECT_EQ(readingOrder(text.append(row.content)), row.read);
}

TEST(Text, anAccentAndItsLetterAreOne)
{
    // The accent is drawn before its letter, above a dotless i, and after its letter.
    Text text;
    text.append(line(20, 20, "fr") + line(28, 20, "\\310") + line(27, 20, "uh") + line(50, 20, "na")
        + line(61, 20, "\\310") + line(61, 20, "\\365f") + line(80, 20, "E") + line(82, 22, "\\302")
        + line(87, 20, "t"));
    EXPECT_EQ(readingOrder(text.document->page(1)), "früh naïf Ét");
}

TEST(Text, aMarkWithoutAWidthEndsNoWord)
{
    Text text;
    const Page page =
        text.append(line(20, 20, "m") + "/D 10 Tf " + line(24, 20, "A") + "/H 10 Tf " + line(28, 20, "n"));
    text.addDrawnFont(page, "uni0304", 0);
    EXPECT_EQ(readingOrder(page), "m\u0304n");
}

TEST(Text, actualTextReplacesCharacters)
{
    const auto meant = [](const QByteArray& text, const QByteArray& drawn) {
        return "/Span << /ActualText " + text + " >> BDC (" + drawn + ") Tj EMC ";
    };
    const struct {
        QByteArray content;
        const char* read;
    } cases[] = {
        {"20 20 Td (i) Tj " + meant("(n)", "nn") + "(to) Tj", "into"}, // character that is drawn in two parts
        {"20 20 Td (of) Tj " + meant("(fice)", "fe") + "(r) Tj", "officer"},
        // The glyphs are drawn in another order than the text, as in Hindi, where some vowels precede their consonant.
        {"20 20 Td " + meant("(noon)", "onno") + "(s) Tj", "noons"},
        {"20 20 Td " + meant("<feff0b950bca>", "ka"),
            "கொ"}, // a Tamil vowel sign with two parts, of which the font maps only one
        {"20 20 Td (so) Tj " + meant("<feff00ad>", " ") + "(fort) Tj", "so\u00ADfort"},
        // Some programs write a wrong /ActualText for plain letters.
        {"20 20 Td " + meant("(x)", "a") + "(bc) Tj", "abc"},
        {"20 20 Td /Span << /ActualText (one) >> BDC " + meant("(x)", "on") + "EMC (s) Tj", "ones"},
    };
    for (const auto& row : cases) {
        Text text;
        EXPECT_EQ(readingOrder(text.append(row.content)), row.read) << row.content.toStdString();
    }
}

TEST(Text, lettersKeepTheirPlacesInALineThatTheFileTellsAsItIs)
{
    Text text;
    const auto quads = [&](const QByteArray& content) {
        return TextExtractor(text.append(content)).lines().at(0).words.at(0).quads;
    };
    EXPECT_EQ(quads("20 20 Td /Span << /ActualText (William) >> BDC (William) Tj EMC"), quads("20 20 Td (William) Tj"));
}

TEST(Text, linesOfAScanAreReadInOrderHoweverAskewEachLies)
{
    Text text;
    const Page page = text.append("1 0.007 -0.007 1 50 700 Tm (one) Tj 1 0.0105 -0.0105 1 50 685 Tm (two) Tj "
                                  "1 0.007 -0.007 1 50 670 Tm (three) Tj");
    EXPECT_EQ(readingOrder(page), "one/two/three");
}

TEST(Text, rightToLeftScriptsAreReadTheirWayHoweverTheyWereWritten)
{
    Text text;
    Page page = text.append("");
    Obj font = page.obj().find("Resources").find("Font").put("R", text.newFont());
    font.put("ToUnicode",
        text.document->createStream(
            "/CIDInit /ProcSet findresource begin 1 begincmap 1 begincodespacerange <00> <ff> endcodespacerange "
            "2 beginbfrange <28> <39> <0028> <61> <64> <05d0> endbfrange "
            "2 beginbfchar <6c> <fefb> <70> <05b8> endbfchar endcmap"));
    const struct {
        QByteArray content;
        const char* read;
    } cases[] = {
        // Drawn from left to right: the vowel point precedes its letter, and brackets are mirrored.
        {"20 20 Td [(\\(dc\\) 12 p) 500 (ba)] TJ", "אבָ 12 (גד)"},
        {line(62, 20, "a") + line(56, 20, "b") + line(53, 20, "p") + line(39, 20, "12") + line(33, 20, "\\)")
                + line(28, 20, "c") + line(23, 20, "d") + line(20, 20, "\\("),
            "אבָ 12 (גד)"},
        {"20 20 Td [(\\)dc\\( 12 p) 500 (ba)] TJ", "אבָ 12 (גד)"}, // here, the brackets are not mirrored
        {"20 20 Td (f\\(x\\)=1 ]dc[ a \\(2 ba) Tj", "אב 2) א [גד] f(x)=1"}, // only some of the brackets are mirrored
        {line(62, 20, "a") + line(56, 20, "b") + line(53, 20, "p") + line(50, 20, " ") + line(44, 20, "c"), "אבָ ג"},
        {line(20, 20, "12 34") + line(60, 20, "b") + line(54, 20, "c") + line(70, 20, "567"), "12 34 בג 567"},
        // The /ActualText contains a letter with its point, and the glyphs are drawn in reading order.
        {line(62, 20, "b") + "/Span << /ActualText <feff05d005b8> >> BDC " + line(56, 20, "a") + line(57, 20, "p")
                + "EMC " + line(50, 20, "c"),
            "באָג"},
        // The font does not map the point, but the /ActualText contains it.
        {line(62, 20, "b") + line(56, 20, "a") + "/Span << /ActualText <feff05b8> >> BDC " + line(57, 20, "Z") + "EMC "
                + line(50, 20, "c"),
            "באָג"},
        {"20 20 Td /Span << /ActualText <feff05d005d105d200310032> >> BDC (12cba) Tj EMC", "אבג12"},
        // In OCR text over a scan, each line is mirrored.
        {"-1 0 0 1 80 40 Tm (dab 12) Tj 0 -12 Td (\\(cd\\) 3) Tj", "דאב 12/(גד) 3"},
        {"20 20 Td (l) Tj", "لا"}, // one glyph for two letters
    };
    for (const auto& row : cases) {
        page.obj().put("Contents", text.document->createStream("BT /R 10 Tf " + row.content + " ET"));
        EXPECT_EQ(readingOrder(page), row.read) << row.content.toStdString();
    }
}

TEST(Text, whatIsPrintedTwiceToLookBoldIsReadOnce)
{
    Text text;
    const QByteArray twice = "20 100 Td (bold) Tj 0.3 0 Td (bold) Tj 0 -12 Td (bold) Tj ";
    EXPECT_EQ(readingOrder(text.append(twice + line(20, 100, "bold") + line(60, 100, "bold"))), "bold bold/bold");
    // The copies are split differently, or lack some characters.
    EXPECT_EQ(
        readingOrder(text.append(line(20, 100, "No") + line(20, 100, "No. 12:") + line(20, 100, "No. 1"))), "No. 12:");
}

TEST(Text, whatCannotBeSeenIsNotRead)
{
    Text text;
    Page page = text.append(line(50, 700, "seen") + line(50, 100, "cut off") + line(50, 900, "outside"));
    page.setCropBox({0, 600, 600, 800});
    EXPECT_EQ(readingOrder(page), "seen");
}

// Each form XObject draws the next one twice, so that the last of 30 forms would be drawn 500 million times.
TEST(Text, formsWithinFormsEnd)
{
    Text text;
    const Page page = text.append(line(10, 700, "above") + "ET /X Do BT");
    Obj above = page.obj();
    for (int level = 0; level < 30; ++level) {
        Obj form = text.document->createStream("/X Do /X Do");
        form.put("Subtype", Name{"Form"});
        form.put("BBox", Rectangle2D(0, 0, 9, 9));
        form.put("Resources", NewDict());
        above.find("Resources").put("XObject", NewDict()).put("X", form);
        above = form;
    }
    EXPECT_EQ(readingOrder(page), "above");
}

TEST(TextSearch, findsArabicWordsWithoutTheirPointsAndWithPersianLetters)
{
    Text text;
    const Page page = text.append("/P 10 Tf [(ac) 500 (db)] TJ 0 20 Td [(bf) 285 (gb)] TJ");
    page.obj()
        .find("Resources")
        .find("Font")
        .put("P", text.newFont())
        .put("ToUnicode",
            text.document->createStream(
                "/CIDInit /ProcSet findresource begin 1 begincmap 1 begincodespacerange <00> <ff> "
                "endcodespacerange 6 beginbfchar <61> <06cc> <62> <06be> <63> <064e> <64> <0640> "
                "<66> <200c> <67> <0633> endbfchar endcmap"));
    EXPECT_EQ(search(text, "هي").size(), 1);
    EXPECT_EQ(search(text, "هَي").size(), 1);
    EXPECT_EQ(search(text, "ه\u200Cي").size(), 1); // zero-width non-joiner between the letters, as in Persian
    // The non-joiner between the letters has a width, but is covered by the next letter.
    EXPECT_EQ(search(text, "هسه").size(), 1);
}

TEST(TextSearch, joinsAWordThatIsDividedBetweenColumnsButNotWithANote)
{
    const char* const notes[] = {
        "0 1 -1 0 40 600 Tm (tents) Tj", // in the margin
        "/H 7 Tf 1 0 0 1 200 640 Tm (tents of a footer that is below both of the columns) Tj",
    };
    for (const char* const note : notes) {
        Text text;
        text.append(line(100, 700, "first line of the left column") + line(100, 688, "second line of this column")
            + line(100, 676, "third line with some infor-") + line(300, 700, "mation in the right column")
            + line(300, 688, "second line of this column") + line(300, 676, "third line with some con-") + note);
        EXPECT_EQ(search(text, "information", false, true).size(), 1) << note;
        EXPECT_EQ(search(text, "tents", false, true).size(), 1) << note;
    }
}

TEST(TextSearch, findsPageByPageWhatIsAskedFor)
{
    Text text;
    text.append(line(50, 700, "Nothing here"));
    text.append(line(50, 700, "The cat sat with the other Cat on a con-") + line(50, 688, "catenated mat, well-")
        + line(50, 676, "known to all of the cats and all others in the house of the long tails"));
    text.append(line(50, 700, "cat"));

    struct Case {
        const char* pattern;
        bool isCaseSensitive, matchWord;
        std::vector<std::string> hits;
    };
    const Case cases[] = {
        {"cat", false, false, {"2 cat", "2 Cat", "2 cat", "2 cat", "3 cat"}},
        {"Cat", true, false, {"2 Cat"}},
        {"cat", false, true, {"2 cat", "2 Cat", "3 cat"}},
        {"concatenated", false, true, {"2 concatenated"}}, // the hyphen only marks the end of the line
        {"well-known", false, true, {"2 wellknown"}},
        {"  mat,   well", false, false, {"2 mat, well"}},
        {"dog", false, false, {}},
        {" ", false, false, {}},
    };
    for (const Case& c : cases) {
        std::vector<std::string> hits;
        for (const TextHit& hit : search(text, c.pattern, c.isCaseSensitive, c.matchWord))
            hits.push_back(std::to_string(hit.pageNumber) + ' ' + hit.text.toStdString());
        EXPECT_EQ(hits, c.hits) << c.pattern;
    }

    // A search term without accents matches all variants, one with an accent only that variant.
    text.append("/H 10 Tf " + line(50, 700, "r") + line(53, 700, "\\302") + line(53, 700, "esum")
        + line(77, 700, "\\302") + line(77, 700, "es resumes"));
    EXPECT_EQ(search(text, "resumes", false, true).size(), 2);
    EXPECT_EQ(search(text, QString::fromUtf8("résumé")).size(), 1);
    text.append(line(50, 700, "Wa\\370cz, Hauptstra\\373e, Walcz, Masse, c\\372ur"));
    EXPECT_EQ(search(text, "walcz").size(), 2);
    EXPECT_EQ(search(text, QString::fromUtf8("wałcz")).size(), 1);
    EXPECT_EQ(search(text, "HAUPTSTRASSE").size(), 1);
    EXPECT_EQ(search(text, "coeur").size(), 1);
    EXPECT_EQ(search(text, QString::fromUtf8("maße")).size(), 0);

    text.append(line(50, 700, "pages 34-") + line(50, 688, "35 of it"));
    EXPECT_EQ(search(text, "34-35").at(0).text, "34-35");
    text.append(line(50, 700, "Java-") + line(50, 688, "Script"));
    for (const char* const part : {"java", "script", "java-script", "javascript"})
        EXPECT_EQ(search(text, part, false, true).size(), 1) << part;
    const char* const lineEnds[][3] = {
        {"Ein-", "und Ausfuhr", "Ein- und Ausfuhr"},
        {"A4-", "und A5-Hefte", "A4- und A5-Hefte"},
        {"lig-", "and binding", "ligand binding"},
        {"two-", "or three-dimensional", "two- or three-dimensional"},
        {"state-", "of-the-art", "state-of-the-art"},
    };
    for (const auto& [end, next, copied] : lineEnds) {
        text.append(line(50, 700, end) + line(50, 688, next));
        EXPECT_EQ(search(text, copied, false, true).at(0).text, copied);
    }
    EXPECT_EQ(search(text, "lig- and").size(), 1); // the end of the line could also be read like this
    text.append("50 700 Td (Vor) Tj /Span << /ActualText <feff00ad> >> BDC (-) Tj EMC ( und nach) Tj");
    EXPECT_EQ(search(text, "vor- und").size(), 1); // the font maps the hyphen to a soft hyphen
    text.append(line(50, 700, "\\271Yes\\252 and \\253no\\273, this\\320or that"));
    for (const char* const typed : {"\"yes\"", "\"no\"", "this-or"})
        EXPECT_EQ(search(text, typed).size(), 1) << typed;
    text.append(line(50, 700, "O\\302Neill and D\\301Angelo")); // accents that were typed as apostrophes
    for (const char* const typed : {"o'neill", "d'angelo"})
        EXPECT_EQ(search(text, typed).size(), 1) << typed;
    text.append("50 700 Td (Smith) Tj /H 6 Tf 4 Ts (12) Tj");
    EXPECT_EQ(search(text, "smith", false, true).size(), 1); // the number refers to a footnote
    text.append("50 700 Td /H 6 Tf 4 Ts (12) Tj /H 10 Tf 0 Ts (Jones) Tj"); // the footnote itself
    EXPECT_EQ(search(text, "jones", false, true).size(), 1);
    const Page page = text.append("50 700 Td (Brown\\262) Tj"); // the character "²"
    page.obj().find("Resources").find("Font").find("H").put("Encoding", Name{"WinAnsiEncoding"});
    EXPECT_EQ(search(text, "brown", false, true).size(), 1);
    text.append("50 700 Td (CO) Tj /H 6 Tf -2 Ts (2) Tj");
    EXPECT_EQ(search(text, "co", false, true).size(), 0);

    const TextHit divided = search(text, "concatenated").at(0);
    EXPECT_EQ(divided.quads.size(), 2);
    EXPECT_EQ(
        divided.ambientText, "The cat sat with the other Cat on a concatenated mat, wellknown to all of the cats and");
    EXPECT_EQ(divided.ambientStart, 36);
    text.append(line(50, 700, QByteArray(50, 'i') + "bird" + QByteArray(50, 'l'))); // no spaces, as in Chinese
    EXPECT_EQ(search(text, "bird").at(0).ambientText, QString(40, 'i') + "bird" + QString(40, 'l'));
    TextSearch steps(*text.document, "cat", false, false);
    EXPECT_EQ(steps.run(), TextSearch::Result::Page); // the caller can stop after each page
    EXPECT_EQ(steps.run(), TextSearch::Result::Found);
}
