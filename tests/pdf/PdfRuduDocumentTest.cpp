#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <future>
#include <thread>

namespace {

class PdfRuduDocumentTest : public PdfTest { };

TEST_F(PdfRuduDocumentTest, pagesAreReadWhileTheEngineIsBusy)
{
    const auto document = documentWithPages(3);
    std::promise<void> isHeld;
    std::promise<void> isRead;
    std::thread busy([&] {
        const EngineHold engine = document->holdEngine();
        isHeld.set_value();
        isRead.get_future().wait();
    });
    isHeld.get_future().wait();
    const auto pages = document->getPages();
    EXPECT_EQ(pages.size(), 3);
    EXPECT_EQ(document->getPage(2), pages[1]);
    EXPECT_EQ(pages[1]->pageNumber(), 2);
    EXPECT_EQ(pages[1]->paperSize(), PaperSize(600, 800));
    EXPECT_FALSE(pages[1]->hasAnnotations());
    EXPECT_EQ(document->pageCount(), 3);
    isRead.set_value();
    busy.join();
}

} // namespace
