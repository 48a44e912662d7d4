#include "ViewFixture.h"

#include <presentation/pages/PageManagerVM.h>
#include <support/PresentationFixture.h>
#include <views/pages/ThumbViewCode.h>

namespace {

class PagesTest : public ViewTest, public IPageManagerVmDelegate {
protected:
    PagesTest()
    {
        const PaperSize paper(PageType::A4);
        document = await(context().documents().createAndSelectContextDoc("New", 30, paper, 0xFFFFFFFF)).result;
        manager = makeShared<PageManagerVM>(presentation, document, *this);
    }
    ~PagesTest() override
    {
        hide();
        await(manager->disposeAsync());
    }

    ThumbViewCode& code() { return *item("thumbs").property("code").value<ThumbViewCode*>(); }
    std::vector<int> selected()
    {
        std::vector<int> numbers;
        for (const auto& page : code().selectedPages)
            numbers.push_back(page->pageNumber());
        return numbers;
    }
    void tap(int pageNumber) { press(row("grid", pageNumber - 1)); }

    std::shared_ptr<ContextDoc> document;
    std::shared_ptr<PageManagerVM> manager;
    FakeMain workspace;
    int currentPage = 1;

private:
    int getCurrentPage() const override { return currentPage; }
    void changePage(int pageNumber) override { currentPage = pageNumber; }

    Presentation presentation{{}, start(), workspace};
};

} // namespace

TEST_F(PagesTest, tapsSelectPagesAndRangesOrOpenAPage)
{
    resize(1300, 800);
    show(*manager, "PageManager");
    tap(2);
    tap(9);
    EXPECT_EQ(selected(), (std::vector{2, 9}));
    code().selectRange();
    tap(7);
    tap(4);
    EXPECT_EQ(selected(), (std::vector{2, 9, 7, 4, 5, 6}));
    code().selectRange();
    tap(6);
    tap(1);
    EXPECT_EQ(selected(), (std::vector{9, 7})) << "the range was not deselected together with its first page";
    QTest::qWait(300); // waits for the thumbnails
    takePictures();
    takePictures(item("thumbs"));

    press("edit");
    EXPECT_TRUE(selected().empty());
    tap(11);
    EXPECT_EQ(currentPage, 11);
    EXPECT_EQ(workspace.exits, 1);
}

TEST_F(PagesTest, toolbarAppliesToTheSelectedPages)
{
    resize(1300, 800);
    show(*manager, "PageManager");
    EXPECT_FALSE(item("delete").isEnabled());
    tap(5);
    tap(2);
    press("rotateRight");
    EXPECT_TRUE(waitUntil([&] { return document->getPage(5)->rotation() == PageRotation::Clockwise90; }));
    EXPECT_TRUE(waitUntil([&] { return document->getPage(2)->rotation() == PageRotation::Clockwise90; }));
    EXPECT_EQ(selected(), (std::vector{5, 2}));
    row("grid", 0).forceActiveFocus();
    QTest::keyClick(&desk().window, Qt::Key_Menu);
    press("turnLeft"); // applies only to the page of the menu
    EXPECT_TRUE(waitUntil([&] { return document->getPage(1)->rotation() == PageRotation::Clockwise270; }));
    press("duplicate");
    EXPECT_TRUE(waitUntil([&] { return manager->pages.count() == 32; }));
    EXPECT_TRUE(selected().empty());
    EXPECT_EQ(document->getPage(6)->rotation(), PageRotation::Clockwise90)
        << "the copies do not follow the last selected page";
    EXPECT_EQ(document->getPage(7)->rotation(), PageRotation::Clockwise90);
}

TEST_F(PagesTest, pageMenuClosesWhenThePagesAreScrolled)
{
    resize(1300, 600);
    show(*manager, "PageManager");
    auto& menu = *view().findChild<QObject*>("pageMenu");
    row("grid", 0).forceActiveFocus();
    QTest::keyClick(&desk().window, Qt::Key_Menu);
    ASSERT_TRUE(waitUntil([&] { return menu.property("opened").toBool(); }));
    row("grid", 0).forceActiveFocus();
    QTest::keyClick(&desk().window, Qt::Key_End);
    EXPECT_TRUE(waitUntil([&] { return !menu.property("visible").toBool(); }));
}

TEST_F(PagesTest, panelScrollsToTheCurrentPageOnlyIfItIsHidden)
{
    resize(256, 700);
    manager->focusOnPage(20);
    show(*manager);
    auto& grid = item("grid");
    EXPECT_TRUE(waitUntil([&] { return grid.property("contentY").toDouble() > 0; }));
    const double offset = grid.property("contentY").toDouble();
    tap(19);
    EXPECT_EQ(currentPage, 19);
    manager->focusOnPage(19);
    EXPECT_EQ(grid.property("contentY").toDouble(), offset) << "the list scrolled to a page that was visible";
    QTest::qWait(300);
    takePictures();
}

TEST(ThumbViewCode, visiblePagesAreMoreThanHalfInView)
{
    class Thumb : public IThumbVM {
        CreateImageHandler createThumbnailHandler() const override { return {}; }
        PaperSize paperSize() const override { return {}; }
    };
    ObservableCollection<std::shared_ptr<IThumbVM>> pages;
    for (int number = 1; number <= 11; ++number) {
        pages.add(makeShared<Thumb>());
        pages.at(number - 1)->setPageNumber(number);
    }
    ThumbViewCode code;
    code.setPages(&pages);
    struct Case {
        double offset;
        double height;
        int columns;
        int first;
        int last;
    };
    for (const auto& [offset, height, columns, first, last] :
        {Case{200, 400, 3, 4, 9}, Case{0, 400, 3, 1, 6}, Case{500, 400, 3, 10, 11}, Case{80, 175, 11, 1, 11}}) {
        code.updateVisiblePages(offset, height, 175, columns);
        ASSERT_FALSE(code.visiblePages().empty());
        EXPECT_EQ(code.visiblePages().front()->pageNumber(), first) << offset;
        EXPECT_EQ(code.visiblePages().back()->pageNumber(), last) << offset;
    }
    int changes = 0;
    QObject::connect(&code, &ThumbViewCode::visiblePagesChanged, [&] { ++changes; });
    code.updateVisiblePages(80, 175, 175, 11);
    EXPECT_EQ(changes, 0);
    pages.replace(0, makeShared<Thumb>()); // another page at the same position also changes the visible pages
    code.updateVisiblePages(80, 175, 175, 11);
    EXPECT_EQ(changes, 1);
}
