#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>

namespace {

class PageOperationsTest : public PdfTest {
protected:
    // Checks that page objects stay with their pages, and know their page numbers.
    static void expectPages(
        const std::shared_ptr<PdfRuduDocument>& document, const std::vector<int>& order, const QByteArray& file = {})
    {
        EXPECT_EQ(pageOrder(document), order);
        const auto pages = document->getPages();
        ASSERT_EQ(pages.size(), order.size());
        for (std::size_t i = 0; i < order.size(); ++i) {
            EXPECT_EQ(pages[i]->paperSize().dimensions().width(), 600 + order[i]);
            EXPECT_EQ(pages[i]->pageNumber(), i + 1);
        }
        if (!file.isNull())
            qpdf::expectValid(file);
    }

    static int countEvents(const std::shared_ptr<PdfRuduDocument>& document, const std::function<void()>& work)
    {
        int count = 0;
        const auto subscription = document->docLayoutModified.subscribe([&] { ++count; });
        work();
        return count;
    }
};

TEST_F(PageOperationsTest, pagesAreReordered)
{
    const auto document = numberedDocument(6);
    const auto third = document->getPage(3);
    int notices = 0;
    const auto subscription = third->layoutChanged.subscribe([&](const auto& page) { notices += page == third; });
    EXPECT_EQ(countEvents(document, [&] { document->reorderPages(PagesReorderArgs({3, 4, 5}, {5, 3, 4})); }), 1);
    expectPages(document, {1, 2, 5, 3, 4, 6});
    EXPECT_EQ(document->getPage(4), third);
    EXPECT_EQ(notices, 1);

    document->reorderPages(PagesReorderArgs({1, 2, 3, 4, 5, 6}, {6, 5, 4, 3, 2, 1}));
    expectPages(document, {6, 4, 3, 5, 2, 1}, document->ruduDocument()->saveToBuffer());
}

TEST_F(PageOperationsTest, pagesAreDeleted)
{
    const auto document = numberedDocument(7);
    const auto sixth = document->getPage(6);
    EXPECT_EQ(countEvents(document, [&] { document->deletePages(PagesDeleteArgs({2, 5, 2})); }), 1);
    expectPages(document, {1, 3, 4, 6, 7}, document->ruduDocument()->saveToBuffer());
    EXPECT_EQ(document->getPage(4), sixth);
    EXPECT_EQ(countEvents(document, [&] { document->deletePages(PagesDeleteArgs({})); }), 0);
}

TEST_F(PageOperationsTest, deletedPagesComeBackAsTheSameObjects)
{
    const auto document = numberedDocument(5);
    const auto fourth = document->getPage(4);
    const auto deleted = document->deletePages(PagesDeleteArgs({4, 2}));
    await(document->save({}, true));
    document->attachPages(2, deleted);
    expectPages(document, {1, 2, 4, 3, 5}, document->ruduDocument()->saveToBuffer());
    EXPECT_EQ(document->getPage(3), fourth);
    EXPECT_THROW(document->attachPages(1, deleted), ArgumentError);
    EXPECT_THROW(document->attachPages(1, documentWithPages(1)->getPages()), ArgumentError);
}

TEST_F(PageOperationsTest, copiesOfPagesAreIndependent)
{
    const auto document = numberedDocument(5);
    document->duplicatePages(PagesDuplicateArgs({4, 2}, 9));
    expectPages(document, {1, 2, 3, 4, 5, 2, 4});
    document->rotatePages(PagesRotateArgs({6}, PageRotation::Clockwise90, RotationDirection::Clockwise));
    EXPECT_EQ(document->getPage(2)->rotation(), PageRotation::None);
    EXPECT_EQ(document->getPage(6)->rotation(), PageRotation::Clockwise90);
    document->duplicatePages(PagesDuplicateArgs({3, 1}, 0));
    expectPages(document, {1, 3, 1, 2, 3, 4, 5, 2, 4}, document->ruduDocument()->saveToBuffer());
}

TEST_F(PageOperationsTest, pagesAreRotated)
{
    const auto document = numberedDocument(3);
    EXPECT_EQ(countEvents(document,
                  [&] {
                      document->rotatePages(
                          PagesRotateArgs({0, 1, 99}, PageRotation::Clockwise90, RotationDirection::CounterClockwise));
                  }),
        1);
    EXPECT_EQ(document->getPage(1)->rotation(), PageRotation::Clockwise270);
    EXPECT_EQ(document->getPage(2)->rotation(), PageRotation::None);
}

TEST_F(PageOperationsTest, pagesAreCreated)
{
    const auto document = numberedDocument(2);
    const auto first = document->getPage(1);
    document->createPages(PagesAddArgs(1, 2, {610, 300}, 0xFFFFCC00));
    document->createPages(PagesAddArgs(5, 1, {620, 300}, 0xFFFFFFFF));
    expectPages(document, {10, 10, 1, 2, 20}, document->ruduDocument()->saveToBuffer());
    EXPECT_EQ(document->getPage(3), first);
}

TEST_F(PageOperationsTest, pagesAreImported)
{
    const auto document = numberedDocument(2);
    const auto source = open("b.pdf", numberedPdf(5));
    document->importPages(2, {5, 3}, source);
    expectPages(document, {1, 5, 3, 2}, document->ruduDocument()->saveToBuffer());
    expectPages(source, {1, 2, 3, 4, 5});
}

// Hidden and visible layers keep their state, whichever default state (/BaseState) the two documents define.
TEST_F(PageOperationsTest, importedPagesKeepTheirHiddenLayers)
{
    // The left half of the page is black on a hidden layer, the right half on a visible one.
    const auto layered = [](bool isHiddenAtFirst) {
        const auto engine = rudu::PDFDoc::create();
        rudu::Page page = engine->createPage({0, 0, 200, 100});
        rudu::Obj names = page.obj().put("Resources", rudu::NewDict()).put("Properties", rudu::NewDict());
        rudu::Obj layers = engine->catalog().put("OCProperties", rudu::NewDict());
        layers.put("OCGs", rudu::NewArray());
        for (const char* name : {"Hidden", "Shown"}) {
            rudu::Obj layer = engine->createObject(rudu::NewDict());
            layer.put("Type", rudu::Name{"OCG"});
            layer.put("Name", QString(name));
            names.put(name, layer);
            layers.find("OCGs").append(layer);
        }
        rudu::Obj states = layers.put("D", rudu::NewDict());
        states.put("BaseState", rudu::Name{isHiddenAtFirst ? "OFF" : "ON"});
        states.put(isHiddenAtFirst ? "ON" : "OFF", rudu::NewArray())
            .append(names.find(isHiddenAtFirst ? "Shown" : "Hidden"));
        page.obj().put("Contents",
            engine->createStream("/OC /Hidden BDC 0 0 100 100 re f EMC /OC /Shown BDC 100 0 100 100 re f EMC"));
        engine->appendPage(page);
        return engine->saveToBuffer();
    };
    const auto inked = [](const QImage& image) {
        return std::pair(qGray(image.pixel(50, 50)) < 128, qGray(image.pixel(150, 50)) < 128);
    };
    for (const bool isTargetHidden : {false, true})
        for (const bool isSourceHidden : {false, true}) {
            const auto document = open("a.pdf", layered(isTargetHidden));
            document->importPages(2, {1}, open("b.pdf", layered(isSourceHidden)));
            const QByteArray saved = document->ruduDocument()->saveToBuffer();
            for (const quint32 page : {1, 2}) {
                const auto shown = QImage::fromData(await(document->renderThumbnail(page, 200, 100, {})));
                EXPECT_EQ(inked(shown), std::pair(false, true)) << isTargetHidden << isSourceHidden << page;
                EXPECT_EQ(inked(poppler::draw(saved, int(page))), std::pair(false, true))
                    << isTargetHidden << isSourceHidden << page;
            }
        }
}

// Both documents import from each other at the same time, which must not cause a deadlock.
TEST_F(PageOperationsTest, documentsImportFromEachOtherAtOnce)
{
    const auto first = numberedDocument(1);
    const auto second = open("b.pdf", numberedPdf(1));
    const auto import = [](const auto& target, const auto& source) {
        for (int i = 0; i < 100; ++i)
            target->importPages(1, {1}, source);
    };
    std::thread other(import, first, second);
    import(second, first);
    other.join();
    EXPECT_EQ(first->pageCount(), 101);
    EXPECT_EQ(second->pageCount(), 101);
}

TEST_F(PageOperationsTest, wrongNumbersChangeNothing)
{
    const auto document = numberedDocument(5);
    const auto source = open("b.pdf", numberedPdf(2));
    const std::function<void()> mistakes[] = {
        [&] { document->deletePages(PagesDeleteArgs({0, 2})); },
        [&] { document->deletePages(PagesDeleteArgs({2, 6})); },
        [&] { document->deletePages(PagesDeleteArgs({1, 2, 3, 4, 5})); },
        [&] { document->reorderPages(PagesReorderArgs({3, 4, 5}, {3, 3, 5})); },
        [&] { document->reorderPages(PagesReorderArgs({2, 5}, {5, 2})); },
        [&] { document->reorderPages(PagesReorderArgs({5, 6}, {6, 5})); },
        [&] { document->duplicatePages(PagesDuplicateArgs({2, 6}, 1)); },
        [&] { document->duplicatePages(PagesDuplicateArgs({}, 1)); },
        [&] { document->createPages(PagesAddArgs(7, 1, {600, 800}, 0)); },
        [&] { document->createPages(PagesAddArgs(1, 0, {600, 800}, 0)); },
        [&] { document->createPages(PagesAddArgs(1, 1, {600, 0}, 0)); },
        [&] { document->importPages(7, {1}, source); },
        [&] { document->importPages(1, {1, 3}, source); },
        [&] { document->importPages(1, {1}, nullptr); },
    };
    for (const auto& mistake : mistakes)
        EXPECT_EQ(countEvents(document, [&] { EXPECT_THROW(mistake(), ArgumentError); }), 0);
    expectPages(document, {1, 2, 3, 4, 5});
}

} // namespace
