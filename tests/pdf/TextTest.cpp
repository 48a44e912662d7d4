#include "PdfFixture.h"

#include <document/IPdfTextElement.h>
#include <document/SearchQueries.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduPage.h>

namespace {

class TextTest : public PdfTest {
protected:
    // Writes text on the page. The character "*" is extracted as an emoji.
    static void write(PdfRuduDocument& document, quint32 pageNumber, const QByteArray& content)
    {
        const EngineLock engine = document.lockEngine();
        rudu::Obj page = document.livePage(pageNumber)->ruduPage().obj();
        page.put("Contents", engine->createStream("BT /F 12 Tf 14 TL 100 700 Td " + content + " ET"));
        rudu::Obj font = page.put("Resources", rudu::NewDict()).put("Font", rudu::NewDict()).put("F", rudu::NewDict());
        font.put("Type", rudu::Name{"Font"});
        font.put("Subtype", rudu::Name{"Type1"});
        font.put("BaseFont", rudu::Name{"Helvetica"});
        font.put("ToUnicode",
            engine->createStream("/CIDInit /ProcSet findresource begin 1 begincmap 1 begincodespacerange <00> <ff> "
                                 "endcodespacerange 1 beginbfchar <2a> <d83dde00> endbfchar endcmap"));
    }
};

TEST_F(TextTest, textTreeOfAPageIsExtracted)
{
    const auto document = documentWithPages(2);
    write(*document, 1, "(Smile * now) Tj T* (again.) Tj");
    const auto root = document->getPage(1)->extractText();
    EXPECT_EQ(root->page(), document->getPage(1));
    EXPECT_EQ(root->toString(), QStringLiteral("Smile 😀 now again."));

    const auto smile = root->findElementAt({138, 704}, TextElementType::Word);
    ASSERT_TRUE(smile);
    EXPECT_EQ(smile->toString(), QStringLiteral("😀"));
    EXPECT_EQ(document->getPage(2)->extractText()->toString(), QString());
}

TEST_F(TextTest, matchesAreInDocumentOrder)
{
    const auto document = documentWithPages(5);
    IPdfDocForView& view = *document;
    write(*document, 2, "(A net, nets, a Net.) Tj");
    write(*document, 5, "(Planet) Tj");
    const struct {
        bool isCaseSensitive, matchWord;
        std::vector<quint32> pages;
    } cases[] = {
        {false, false, {2, 2, 2, 5}},
        {true, false, {2, 2, 5}},
        {false, true, {2, 2}},
        {true, true, {2}},
    };
    for (const auto& row : cases) {
        std::vector<quint32> pages;
        view.searchText(QStringLiteral("net"), row.isCaseSensitive, row.matchWord,
            [&](const DocumentSearchResult& hit) { pages.push_back(hit.page->pageNumber()); });
        EXPECT_EQ(pages, row.pages) << row.isCaseSensitive << row.matchWord;
    }
}

TEST_F(TextTest, matchesHaveContextAndPosition)
{
    const auto document = documentWithPages(1);
    write(*document, 1, "(one two three) Tj T* (four) Tj");
    std::vector<DocumentSearchResult> hits;
    std::stop_source stop;
    const auto collect = [&](const DocumentSearchResult& hit) {
        hits.push_back(hit);
        stop.request_stop();
    };
    document->searchText(QStringLiteral("t"), false, false, collect, stop.get_token());
    ASSERT_EQ(hits.size(), 1) << "the search went on after it was stopped";
    EXPECT_EQ(hits[0].result, QStringLiteral("t"));
    EXPECT_EQ(hits[0].ambientContent, QStringLiteral("one two three four"));
    ASSERT_EQ(hits[0].lines.size(), 1);
    EXPECT_TRUE(hits[0].lines[0].contains({125, 704})) << hits[0].lines[0].toString().toStdString();
    document->searchText(QStringLiteral("three four"), false, false, collect, {});
    ASSERT_EQ(hits.size(), 2);
    ASSERT_EQ(hits[1].lines.size(), 2);
    EXPECT_TRUE(hits[1].lines[1].contains({105, 690})) << hits[1].lines[1].toString().toStdString();
    EXPECT_THROW(document->searchText(QString(), false, false, collect, {}), ArgumentError);
}

TEST_F(TextTest, pagesAreFoundByTheirRotation)
{
    const auto document = documentWithPages(3);
    document->edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        document->livePage(2)->setRotation(PageRotation::Clockwise90, changes);
    });
    const auto pages = document->searchPages(PageSearchQuery().rotation(PageRotation::Clockwise90));
    ASSERT_EQ(pages.size(), 1);
    EXPECT_EQ(pages[0]->pageNumber(), 2);
}

} // namespace
