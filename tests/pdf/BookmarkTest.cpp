#include "PdfFixture.h"

#include <document/DataBookmark.h>
#include <document/SearchQueries.h>
#include <engine/Outline.h>
#include <pdf/PdfRuduPage.h>
#include <support/Qpdf.h>

namespace {

class BookmarkTest : public PdfTest {
protected:
    using BookmarkPtr = std::shared_ptr<IPdfBookmark>;

    static BookmarkPtr add(
        PdfRuduDocument& document, const char* title, int index, const BookmarkPtr& parent = nullptr, double scale = 0)
    {
        const auto record = std::make_shared<DataBookmark>();
        record->setTitle(QString::fromUtf8(title));
        record->setIndex(index);
        record->setParent(parent);
        record->setTargetPage(document.getPage(2));
        record->setScale(scale);
        record->setOffset({100, 300});
        return document.add(record);
    }
    static std::string titles(PdfRuduDocument& document, const BookmarkPtr& parent = nullptr)
    {
        QStringList titles;
        for (const BookmarkPtr& bookmark : document.searchBookmarks(parent))
            titles += bookmark->title();
        return titles.join(' ').toStdString();
    }
};

TEST_F(BookmarkTest, bookmarksAreInsertedAtTheirIndex)
{
    const auto document = documentWithPages(3);
    EXPECT_EQ(titles(*document), "");
    std::vector<BookmarkPtr> announced;
    const auto subscription = document->bookmarkAdded.subscribe([&](const auto& source, const BookmarkPtr& bookmark) {
        EXPECT_EQ(source, document);
        announced.push_back(bookmark);
    });
    const auto b = add(*document, "b", 0);
    add(*document, "a", 0);
    add(*document, "d", 2);
    add(*document, "c", 2);
    add(*document, "e", -1);
    add(*document, "b2", -1, b);
    add(*document, "b1", 0, b);
    EXPECT_EQ(titles(*document), "a b c d e");
    EXPECT_EQ(titles(*document, b), "b1 b2");
    EXPECT_EQ(announced.size(), 7);
    EXPECT_EQ(announced.at(0), b);
    document->remove(b);
    EXPECT_EQ(titles(*document), "a c d e");
    qpdf::expectValid(document->ruduDocument()->saveToBuffer());
}

TEST_F(BookmarkTest, entriesWithoutATargetKeepTheirPosition)
{
    const auto document = documentWithPages(3);
    add(*document, "a", -1);
    const EngineLock engine = document->lockEngine();
    engine->addBookmark(QStringLiteral("address")); // not displayed, because it has neither a target page nor children
    const rudu::Bookmark part = engine->addBookmark(QStringLiteral("part")); // parent of a chapter
    engine->addBookmark(QStringLiteral("chapter"), part).setTargetPage(document->livePage(3)->ruduPage());
    EXPECT_EQ(titles(*document), "a part");
    const auto heading = document->searchBookmarks(nullptr).at(1);
    EXPECT_EQ(heading, document->searchBookmarks(nullptr).at(1)) << "the same entry must be the same object";
    EXPECT_EQ(heading->targetPage(), nullptr);
    EXPECT_EQ(titles(*document, heading), "chapter");

    const auto record = std::make_shared<DataBookmark>();
    record->setTitle(QStringLiteral("last"));
    record->setTargetPage(document->getPage(2));
    record->setPrevious(heading);
    document->add(record);
    EXPECT_EQ(titles(*document), "a part last");
    DataBookmark renamed(heading);
    renamed.setTitle(QStringLiteral("Part"));
    document->update(heading, renamed);
    EXPECT_EQ(titles(*document), "a Part last");
}

TEST_F(BookmarkTest, destinationsSurviveSaving)
{
    const auto document = documentWithPages(3);
    add(*document, "zoomed", -1, nullptr, 1.5);
    add(*document, "whole", -1);
    const auto reopened = open(QStringLiteral("copy.pdf"), document->ruduDocument()->saveToBuffer());
    const auto bookmarks = reopened->searchBookmarks(nullptr);
    ASSERT_EQ(bookmarks.size(), 2);
    EXPECT_EQ(bookmarks[0]->scale(), 1.5);
    EXPECT_EQ(bookmarks[0]->offset(), Point2D(100, 300));
    EXPECT_EQ(bookmarks[1]->fitMode(), PageFitMode::FitPage);
    for (const auto& bookmark : bookmarks)
        EXPECT_EQ(bookmark->targetPage(), reopened->getPage(2));

    DataBookmark changed(bookmarks[0]);
    changed.setTitle(QStringLiteral("Küche"));
    changed.setTargetPage(reopened->getPage(3));
    reopened->update(bookmarks[0], changed);
    const auto again = open(QStringLiteral("again.pdf"), reopened->ruduDocument()->saveToBuffer());
    const auto found = again->searchBookmarks(nullptr).at(0);
    EXPECT_EQ(found->title(), QStringLiteral("Küche"));
    EXPECT_EQ(found->targetPage()->pageNumber(), 3);
    EXPECT_EQ(found->scale(), 1.5);
}

// Other programs write a /FitH destination if a bookmark is created in the zoom mode "fit width".
TEST_F(BookmarkTest, fitWidthDestinationsLeadToTheirHeight)
{
    struct Case {
        PageRotation rotation;
        const char* fit;
        std::optional<double> height;
        Point2D corner;
    };
    const Case cases[] = {
        {PageRotation::None, "FitH", 300, {50, 300}},
        {PageRotation::None, "FitBH", 9000, {50, 700}},
        {PageRotation::None, "FitH", std::nullopt, {50, 700}},
        // On a page that is rotated by 90 degrees, the height is meaningless, so this leads to the upper left corner as
        // seen by the user.
        {PageRotation::Clockwise90, "FitH", 300, {50, 100}},
        {PageRotation::Clockwise180, "FitH", 300, {550, 300}},
        {PageRotation::Clockwise270, "FitH", 300, {550, 700}},
        {PageRotation::Clockwise270, "XYZ", std::nullopt, {550, 700}},
    };
    for (const auto& [rotation, fit, height, corner] : cases) {
        const auto engine = rudu::PDFDoc::create();
        rudu::Page page = engine->createPage({0, 0, 600, 800});
        page.setCropBox({50, 100, 550, 700});
        page.setRotation(rotation);
        engine->appendPage(page);
        rudu::Obj destination = engine->createObject(rudu::NewArray());
        destination.append(page.obj());
        destination.append(rudu::Name{fit});
        if (height)
            destination.append(*height);
        engine->addBookmark(QStringLiteral("a")).obj().put("Dest", destination);
        const rudu::Annot link = engine->createAnnot(rudu::AnnotType::Link, {60, 110, 90, 120});
        link.obj().put("Dest", destination);
        page.appendAnnot(link);

        const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
        EXPECT_EQ(document->searchBookmarks(nullptr).at(0)->offset(), corner) << fit << int(rotation);
        const auto read = std::dynamic_pointer_cast<IPdfLink>(document->getPage(1)->searchAnnotations({}).at(0));
        EXPECT_EQ(read->targetPoint(), corner) << fit << int(rotation);
    }
}

TEST_F(BookmarkTest, bookmarksOfOtherDocumentsAreRejected)
{
    const auto document = documentWithPages(2);
    const auto other = open(QStringLiteral("other.pdf"), numberedPdf(2));
    const auto bookmark = add(*other, "a", 0);
    EXPECT_THROW(document->remove(bookmark), Error);
    EXPECT_THROW(add(*document, "b", 0, bookmark), Error);
    EXPECT_EQ(titles(*other), "a");
    EXPECT_EQ(titles(*document), "");
}

} // namespace
