#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <services/IPrintManager.h>

namespace {

class FakePrintManager : public IPrintManager {
public:
    Task<> print(PrintJob job) override
    {
        if (!isReady)
            throw InvalidOperationError("No printer");
        jobs.push_back(std::move(job));
        co_return;
    }

    bool isReady = true;
    std::vector<PrintJob> jobs;
};

class PrintingTest : public PdfTest {
protected:
    std::shared_ptr<FakePrintManager> _manager = std::make_shared<FakePrintManager>();
};

TEST_F(PrintingTest, pagesArePrintedWithRotationAndUserUnit)
{
    const auto engine = rudu::PDFDoc::create();
    rudu::Page page = engine->createPage({0, 0, 200, 100});
    page.obj().put("Contents", engine->createStream("1 0 0 rg 0 0 100 100 re f"));
    page.setRotation(PageRotation::Clockwise90);
    page.obj().put("UserUnit", 2);
    engine->setInfo("Title", QStringLiteral("Plans"));
    engine->appendPage(page);
    const auto document = PdfRuduDocument::create(engine, _manager);
    document->initialize();
    await(document->print({}, {}));

    ASSERT_EQ(_manager->jobs.size(), 1);
    const PrintJob& job = _manager->jobs.front();
    EXPECT_EQ(job.title, "Plans");
    EXPECT_EQ(job.pageCount, 1);
    EXPECT_EQ(job.pageSize(1), Dimensions(200, 400));
    const QByteArray pixels = job.drawPage({1, 1, 2, true, {0, 0, 1, 2}});
    // One red pixel above a white one, because the page is rotated, and its left half is red.
    EXPECT_EQ(pixels,
        QByteArray::fromHex("FF0000FF"
                            "FFFFFFFF"));
    EXPECT_EQ(job.drawPage({1, 25, 50, true, {12, 24, 1, 2}}), pixels);
}

TEST_F(PrintingTest, onlyAnnotationsWithThePrintFlagArePrinted)
{
    constexpr int hidden = 2;
    constexpr int print = 4;
    constexpr int noView = 32;
    for (const auto& [flags, isPrinted] :
        {std::pair(0, false), {print, true}, {noView, false}, {print | noView, true}, {print | hidden, false}}) {
        const auto engine = rudu::PDFDoc::create();
        const rudu::Page page = engine->createPage({0, 0, 10, 10});
        engine->appendPage(page);
        rudu::Annot stamp = engine->createAnnot(rudu::AnnotType::Stamp, {0, 0, 10, 10});
        rudu::Obj drawing = engine->createStream("1 0 0 rg 0 0 10 10 re f");
        drawing.put("Subtype", rudu::Name{"Form"});
        drawing.put("BBox", Rectangle2D(0, 0, 10, 10));
        stamp.setAppearance(drawing);
        stamp.obj().put("F", flags);
        rudu::Page(page).appendAnnot(stamp);
        const auto document = PdfRuduDocument::create(engine, _manager);
        document->initialize();
        await(document->print({}, {}));
        const QByteArray pixels = _manager->jobs.back().drawPage({1, 1, 1, true, {0, 0, 1, 1}});
        EXPECT_EQ(pixels, QByteArray::fromHex(isPrinted ? "FF0000FF" : "FFFFFFFF")) << flags;
        EXPECT_EQ(stamp.obj().find("F").asInt(), flags);
    }
}

TEST_F(PrintingTest, formFieldsArePrintedEvenWithoutAnnotations)
{
    const auto engine = rudu::PDFDoc::create();
    rudu::Page page = engine->createPage({0, 0, 10, 10});
    engine->appendPage(page);
    const auto add = [&](rudu::AnnotType type, const char* color) {
        rudu::Annot annot = engine->createAnnot(type, {0, 0, 10, 10});
        rudu::Obj drawing = engine->createStream(color + QByteArray(" rg 0 0 10 10 re f"));
        drawing.put("Subtype", rudu::Name{"Form"});
        drawing.put("BBox", Rectangle2D(0, 0, 10, 10));
        annot.setAppearance(drawing);
        page.appendAnnot(annot);
        return annot.obj();
    };
    rudu::Obj field = add(rudu::AnnotType::Widget, "1 0 0");
    field.put("FT", rudu::Name{"Btn"});
    field.put("T", QStringLiteral("agreed"));
    add(rudu::AnnotType::Stamp, "0 0 1");
    const auto document = PdfRuduDocument::create(engine, _manager);
    document->initialize();
    await(document->print({}, {}));
    const auto draw = [&](bool hasAnnotations) {
        return _manager->jobs.back().drawPage({1, 1, 1, hasAnnotations, {0, 0, 1, 1}}).toHex();
    };
    EXPECT_EQ(draw(true), "0000ffff");
    EXPECT_EQ(draw(false), "ff0000ff");
}

TEST_F(PrintingTest, callbackIsCalledExactlyOnce)
{
    int calls = 0;
    const auto count = [&] { ++calls; };
    const auto document = PdfRuduDocument::create(rudu::PDFDoc::open(numberedPdf(1)), _manager);

    await(document->print(count, "scan.pdf"));
    EXPECT_EQ(_manager->jobs.front().title, "scan.pdf"); // the document has no title of its own
    EXPECT_EQ(calls, 0);
    _manager->jobs.front().completed();
    _manager->jobs.clear();
    EXPECT_EQ(calls, 1);

    await(document->print(count, {}));
    _manager->jobs.clear(); // destroys the job before it has finished
    EXPECT_EQ(calls, 2);

    _manager->isReady = false;
    EXPECT_THROW(await(document->print(count, {})), InvalidOperationError);
    EXPECT_EQ(calls, 3);

    EXPECT_THROW(await(PdfRuduDocument::create(rudu::PDFDoc::open(numberedPdf(1)))->print(count, {})), Error);
    EXPECT_EQ(calls, 4);
}

} // namespace
