#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <future>
#include <thread>

namespace {

class PdfRuduDocumentTest : public PdfTest { };

// Keeps the engine from everybody else, as a long save does.
class BusyEngine {
public:
    explicit BusyEngine(std::shared_ptr<PdfRuduDocument> document)
    {
        std::promise<void> isHeld;
        _thread = std::jthread([&, document](const std::stop_token& token) {
            const EngineHold engine = document->holdEngine();
            isHeld.set_value();
            while (!token.stop_requested())
                std::this_thread::yield();
        });
        isHeld.get_future().wait();
    }

private:
    std::jthread _thread;
};

TEST_F(PdfRuduDocumentTest, pagesAreReadWhileTheEngineIsBusy)
{
    const auto document = documentWithPages(3);
    const BusyEngine busy(document);
    const auto pages = document->getPages();
    ASSERT_EQ(pages.size(), 3);
    EXPECT_EQ(document->getPage(2), pages[1]);
    EXPECT_EQ(pages[1]->pageNumber(), 2);
    EXPECT_EQ(pages[1]->paperSize(), PaperSize(600, 800));
    EXPECT_FALSE(pages[1]->hasAnnotations());
}

// A long document is on screen before its last page is read.
TEST_F(PdfRuduDocumentTest, pagesThatTurnOutDifferentAreAnnounced)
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

} // namespace
