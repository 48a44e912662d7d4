#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <document/MarkupHistory.h>
#include <document/PageStructureArgs.h>
#include <pdf/PdfRuduRasterizer.h>
#include <support/Qpdf.h>

namespace {

class PdfRuduDocumentTest : public PdfTest { };

// Returns the same document with a wrong offset of the cross-reference table.
QByteArray broken(QByteArray pdf)
{
    const qsizetype start = pdf.lastIndexOf("startxref") + 10;
    return pdf.replace(start, pdf.indexOf('\n', start) - start, "12");
}

void drawStroke(const std::shared_ptr<PdfRuduDocument>& document)
{
    document->edit([](rudu::PDFDoc& engine, auto&) {
        engine.page(1).appendAnnot(engine.createAnnot(rudu::AnnotType::Ink, {10, 10, 20, 20}));
    });
}

TEST_F(PdfRuduDocumentTest, pagesAreReadWhileTheEngineIsBusy)
{
    const auto document = numberedDocument(3);
    const BusyEngine busy(document);
    const auto pages = document->getPages();
    ASSERT_EQ(pages.size(), 3);
    EXPECT_EQ(document->getPage(2), pages[1]);
    EXPECT_EQ(pages[1]->pageNumber(), 2);
    EXPECT_EQ(pages[1]->paperSize(), PaperSize(602, 800));
    EXPECT_FALSE(pages[1]->hasAnnotations());
}

// A long document is displayed before its last pages are read. Until then, they are assumed to have the size of the
// first page.
TEST_F(PdfRuduDocumentTest, layoutChangedIsRaisedForPagesOfAnotherSize)
{
    const auto engine = rudu::PDFDoc::create();
    for (int i = 0; i < 300; ++i)
        engine->appendPage(engine->createPage({0, 0, 600, i == 299 ? 400.0 : 800.0}));
    const auto document = PdfRuduDocument::create(engine);
    const auto last = document->getPage(300);
    std::atomic<int> announced = 0;
    const auto subscription = last->layoutChanged.subscribe([&](const auto&) { ++announced; });
    {
        const BusyEngine busy(document);
        EXPECT_EQ(last->paperSize(), PaperSize(600, 800));
    }
    document->initialize();
    EXPECT_TRUE(waitUntil([&] { return announced == 1; }));
    EXPECT_EQ(last->paperSize(), PaperSize(600, 400));
}

// The page count in the file is too small, because an entry of the page tree contains two pages.
TEST_F(PdfRuduDocumentTest, wrongPageCountIsCorrected)
{
    for (const int count : {5, 300}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(count));
        rudu::Obj branch = engine->createObject(rudu::NewDict());
        branch.put("Kids", rudu::NewArray());
        for (int i = 0; i < 2; ++i)
            branch.find("Kids").append(engine->createPage({0, 0, 500, 500}).obj());
        rudu::Obj pages = engine->catalog().find("Pages").find("Kids");
        pages.eraseAt(count - 2);
        pages.insert(count - 2, branch);
        const auto document = open("a.pdf", engine->saveToBuffer());
        EXPECT_TRUE(waitUntil([&] { return document->pageCount() == quint32(count + 1); }));
        EXPECT_EQ(document->getPage(count)->paperSize(), PaperSize(500, 500));
        EXPECT_EQ(document->getPage(count + 1)->paperSize(), PaperSize(600 + count, 800));
    }
}

TEST_F(PdfRuduDocumentTest, cyclesInThePageTreeAreIgnored)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(2));
    const rudu::Obj root = engine->catalog().find("Pages");
    rudu::Obj circle = engine->createObject(rudu::NewDict());
    circle.put("Type", rudu::Name{"Pages"});
    circle.put("Count", 1);
    circle.put("Kids", rudu::NewArray()).append(circle);
    root.find("Kids").eraseAt(1);
    root.find("Kids").append(circle);
    const auto document = open("a.pdf", engine->saveToBuffer());
    EXPECT_EQ(document->pageCount(), 1);
    EXPECT_EQ(document->getPage(1)->paperSize(), PaperSize(601, 800));
}

TEST_F(PdfRuduDocumentTest, metadataIsRead)
{
    const auto engine = rudu::PDFDoc::create();
    engine->appendPage(engine->createPage({0, 0, 600, 800}));
    engine->setInfo("Author", QStringLiteral("Zoë"));
    engine->setInfo("Title", 5); // not a string
    engine->setInfo("CreationDate", QByteArray("D:20240102030405+02'00'"));
    const auto document = open("a.pdf", engine->saveToBuffer());
    EXPECT_EQ(document->author(), "Zoë");
    EXPECT_EQ(document->title(), "");
    EXPECT_EQ(document->dateCreated(), QDateTime(QDate(2024, 1, 2), QTime(1, 4, 5), Qt::UTC));
    EXPECT_EQ(document->dateModified(), std::nullopt);
}

TEST_F(PdfRuduDocumentTest, damagedFileIsRepairedOnDisk)
{
    const QByteArray damaged = broken(numberedPdf(2));
    const auto source = file("a.pdf", damaged);
    EXPECT_EQ(await(PdfRuduDocument::open(source, false, nullptr))->pageCount(), 2);
    EXPECT_EQ(source->content(), damaged);

    QFile::setPermissions(source->path(), QFile::ReadOwner);
    EXPECT_EQ(await(PdfRuduDocument::open(source, true, nullptr))->pageCount(), 2);
    EXPECT_EQ(source->content(), damaged);

    QFile::setPermissions(source->path(), QFile::ReadOwner | QFile::WriteOwner);
    const auto document = await(PdfRuduDocument::open(source, true, nullptr));
    EXPECT_EQ(pageOrder(document), (std::vector{1, 2}));
    qpdf::expectValid(source->content());
}

TEST_F(PdfRuduDocumentTest, protectedFileIsRepairedOnceItIsUnlocked)
{
    const QByteArray damaged = broken(qpdf::encrypted(numberedPdf(2), "secret", "owner"));
    const auto source = file("a.pdf", damaged);
    const auto document = await(PdfRuduDocument::open(source, true, nullptr));
    EXPECT_EQ(source->content(), damaged);
    EXPECT_TRUE(document->setPassword("secret"));
    EXPECT_EQ(pageOrder(document), (std::vector{1, 2}));
    qpdf::expectValid(source->content(), "secret");
}

TEST_F(PdfRuduDocumentTest, lockedDocumentIsInaccessibleWithoutItsPassword)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(2));
    engine->setInfo("Title", QStringLiteral("Plans"));
    const auto document = open("a.pdf", qpdf::encrypted(engine->saveToBuffer(), "secret", "owner"));
    EXPECT_TRUE(document->isPasswordProtected());
    EXPECT_EQ(document->pageCount(), 1);
    EXPECT_EQ(document->getPage(1), nullptr);
    EXPECT_EQ(document->title(), "");
    EXPECT_THROW(document->deletePages(PagesDeleteArgs({1})), InvalidOperationError);
    EXPECT_THROW(document->flattenAnnotations(std::set<quint32>{1}, true), InvalidOperationError);
    EXPECT_THROW(document->getMarkupHistory({}, {}), InvalidOperationError);

    EXPECT_FALSE(document->setPassword({}));
    EXPECT_FALSE(document->setPassword("wrong"));
    EXPECT_EQ(document->getPage(1), nullptr);

    EXPECT_TRUE(document->setPassword("secret"));
    EXPECT_EQ(document->pageCount(), 2);
    EXPECT_EQ(document->title(), "Plans");
    const auto page = document->getPage(1);
    EXPECT_FALSE(document->setPassword("wrong"));
    EXPECT_TRUE(document->setPassword("owner"));
    EXPECT_EQ(document->getPage(1), page);
}

TEST_F(PdfRuduDocumentTest, strokeDrawnDuringASaveReachesTheUsersFile)
{
    const auto document = numberedDocument(3);
    const auto target = file("user.pdf", "old");
    for (int strokes = 1; strokes <= 20; ++strokes) {
        const Task<> slowSave = document->save({}, false);
        drawStroke(document);
        const Task<> save = document->save({}, strokes % 2 == 0);
        await(document->copyTo(target));
        ASSERT_EQ(rudu::PDFDoc::open(target->content())->page(1).annotCount(), strokes);
        await(slowSave);
        await(save);
    }
    qpdf::expectValid(target->content());
}

TEST_F(PdfRuduDocumentTest, unchangedDocumentIsNotWritten)
{
    const auto source = file("a.pdf", numberedPdf(1) + "% as it came\n");
    const auto document = await(PdfRuduDocument::open(source, true, nullptr));
    await(document->save({}, false));
    EXPECT_TRUE(source->content().endsWith("% as it came\n"));
    await(document->save({}, true));
    EXPECT_FALSE(source->content().endsWith("% as it came\n"));
    qpdf::expectValid(source->content());

    const auto copy = file("b.pdf");
    await(document->saveAs(copy));
    const QByteArray before = source->content();
    drawStroke(document);
    await(document->save({}, false));
    EXPECT_EQ(source->content(), before);
    EXPECT_EQ(rudu::PDFDoc::open(copy->content())->page(1).annotCount(), 1);
}

TEST_F(PdfRuduDocumentTest, failedSaveKeepsTheFileAndCanBeRepeated)
{
    const auto document = numberedDocument(1);
    const auto source = file("a.pdf");
    drawStroke(document);
    QFile::setPermissions(source->path(), QFile::ReadOwner);
    EXPECT_THROW(await(document->save({}, false)), AccessDeniedError);
    EXPECT_EQ(rudu::PDFDoc::open(source->content())->page(1).annotCount(), 0);
    QFile::setPermissions(source->path(), QFile::ReadOwner | QFile::WriteOwner);
    await(document->save({}, false));
    EXPECT_EQ(rudu::PDFDoc::open(source->content())->page(1).annotCount(), 1);
}

TEST_F(PdfRuduDocumentTest, pendingCallsThrowWhenTheDocumentIsDisposed)
{
    const auto document = numberedDocument(3);
    std::promise<bool> isRefused;
    std::jthread waiter;
    {
        const BusyEngine busy(document);
        waiter = std::jthread([&] {
            try {
                document->deletePages(PagesDeleteArgs({1}));
                isRefused.set_value(false);
            } catch (const ObjectDisposedError&) {
                isRefused.set_value(true);
            }
        });
        document->dispose(); // must not wait for the engine
    }
    EXPECT_TRUE(isRefused.get_future().get());
    EXPECT_THROW(document->getPage(1), ObjectDisposedError);
    EXPECT_THROW(document->initialize(), InvalidOperationError);
    EXPECT_THROW(await(document->save({}, false)), ObjectDisposedError);
    EXPECT_TRUE(await(document->renderThumbnail(1, 100, 100, {})).isEmpty());
}

TEST_F(PdfRuduDocumentTest, editsSavesAndDrawingRunConcurrently)
{
    const auto document = numberedDocument(60);
    PdfRuduRasterizer rasterizer(2);
    std::vector<std::jthread> threads;
    const auto repeat = [&](const std::function<void(quint32)>& work) {
        threads.emplace_back([work] {
            for (quint32 i = 0; i < 50; ++i)
                work(i);
        });
    };
    repeat([&](quint32 i) { document->duplicatePages(PagesDuplicateArgs({i % 10 + 1}, 5)); });
    repeat([&](quint32 i) { document->deletePages(PagesDeleteArgs({i % 10 + 1})); });
    repeat([&](quint32) { document->reorderPages(PagesReorderArgs({1, 2, 3}, {3, 1, 2})); });
    repeat([&](quint32) { drawStroke(document); });
    repeat([&](quint32) {
        for (const auto& page : document->getPages())
            EXPECT_EQ(page->bounds().height(), 800);
    });
    std::vector<Task<>> saves;
    std::vector<Task<ImageContent>> pictures;
    for (int i = 0; i < 20; ++i) {
        saves.push_back(document->save({}, false));
        pictures.push_back(rasterizer.rasterize(document->getPage(1), {0, 0, 50, 50}, 1, true, true, {}));
    }
    threads.clear();
    for (const auto& picture : pictures)
        try {
            EXPECT_EQ(await(picture).width, 50);
        } catch (const CanceledError&) { // the page was deleted
        }
    await(all(saves));
    await(document->save({}, false));
    EXPECT_EQ(document->pageCount(), pageOrder(document).size());
    qpdf::expectValid(file("a.pdf")->content());
}

} // namespace
