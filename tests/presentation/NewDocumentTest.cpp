#include <presentation/files/NewDocumentViewModel.h>
#include <support/PresentationFixture.h>

namespace {

class NewDocumentTest : public PresentationTest {
protected:
    ~NewDocumentTest() override { await(form->disposeAsync()); }

    void openAgain()
    {
        await(form->deactivate());
        await(form->activate());
    }

    const std::shared_ptr<NewDocumentViewModel> form = makeShared<NewDocumentViewModel>(presentation);
};

} // namespace

TEST_F(NewDocumentTest, opensWithTheStoredDefaults)
{
    for (const auto& [country, paper] : {std::pair("en_US", PageType::USLetter), {"en_GB", PageType::A4}}) {
        QLocale::setDefault(QLocale(country));
        openAgain();
        EXPECT_EQ(form->selectedPageSize.value().type(), paper) << country;
    }
    QLocale::setDefault(QLocale::system());
    EXPECT_EQ(form->title(), "New Document");
    EXPECT_EQ(form->selectedColor.option.name(), "White");
    EXPECT_EQ(form->selectedBackgroundPattern.value(), PageOverlayMode::Notebook);

    form->setTitle("Minutes");
    form->setIsLandscape(true);
    form->selectedPageSize.set(PaperSize(PageType::A5));
    form->selectedColor.set(0xFF123456);
    form->commandSaveDefaults.execute();
    form->setTitle("Something else");
    form->selectedColor.customColor.set(0xFF000000);
    form->selectedColor.option.setIndex(0);
    openAgain();
    EXPECT_EQ(form->title(), "Minutes");
    EXPECT_TRUE(form->isLandscape());
    EXPECT_EQ(form->selectedPageSize.value().type(), PageType::A5);
    EXPECT_TRUE(form->selectedColor.isCustom());
    EXPECT_EQ(form->selectedColor.value(), ColorComponents(0xFF123456));

    context().settings().defaultBlankPageType.set(PageType(99));
    context().settings().defaultBlankPageCount.set(0);
    openAgain();
    EXPECT_EQ(form->selectedPageSize.value().type(), PageType::A0);
    EXPECT_EQ(form->pageCount(), 1);

    for (const auto& [isMetric, name] : {std::pair(false, "US Letter - 8.5 x 11 in"), {true, "A4 - 209.9 x 297 mm"}}) {
        context().settings().isMetric.set(isMetric);
        openAgain();
        EXPECT_TRUE(form->selectedPageSize.names().contains(name)) << name;
    }
}

TEST_F(NewDocumentTest, createsTheDocumentAndKeepsThePaperSettings)
{
    openAgain();
    form->setTitle("Minutes");
    form->setPageCount(3);
    form->setIsLandscape(true);
    form->selectedPageSize.set(PaperSize(PageType::A4));
    form->setIsPattern(true);
    form->commandCreate.execute();
    form->commandCreate.execute(); // simulates a double click
    ASSERT_TRUE(waitUntil([&] { return form->commandCreate.isEnabled(); }));
    const auto document = context().documents().selectedContextDoc().value();
    ASSERT_TRUE(document);
    EXPECT_EQ(context().documents().tabbedDocs().count(), 1);
    EXPECT_EQ(document->title.value(), "Minutes");
    EXPECT_EQ(document->pageCount.value(), 3u);
    EXPECT_EQ(document->getPaperSize(1), PaperSize(842, 595));
    EXPECT_EQ(form->title(), "New Document");
    EXPECT_EQ(form->pageCount(), 1);
    EXPECT_TRUE(form->isLandscape());
    EXPECT_TRUE(presentation.lastBackground.isPattern); // used for pages that are added later
}
