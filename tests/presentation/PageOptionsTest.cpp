#include "DocVMFixture.h"

namespace {

class PageOptionsTest : public DocVMTest {
protected:
    static std::vector<QString> sizes(const DocVM& view)
    {
        std::vector<QString> sizes;
        for (int page = 1; page <= view.getPageCount(); ++page)
            sizes.push_back(view.getPage(page)->paperSize().dimensions().toString());
        return sizes;
    }
    static std::vector<int> rotations(const DocVM& view)
    {
        std::vector<int> rotations;
        for (int page = 1; page <= view.getPageCount(); ++page)
            rotations.push_back(static_cast<int>(view.getPage(page)->rotation()));
        return rotations;
    }
    static QString size(double width, double height) { return Dimensions(width, height).toString(); }
};

} // namespace

TEST_F(PageOptionsTest, newPagesHaveTheSizeOfTheCurrentOne)
{
    auto& view = show(1);
    auto& form = *view.manipulationInsertViewModel();
    for (const auto& [width, height] : {std::pair{842.0, 595.0}, {800.0, 500.0}, {500.0, 800.0}}) {
        const PagesAddArgs page(1, 1, PaperSize(width, height), 0xFFFFFFFF);
        await(view.getDataEditor()->createPages(page));
        view.changePage(1);
        form.commandReset.execute();
        press(form.commandInsert);
        EXPECT_EQ(sizes(view).at(1), size(width, height));
        EXPECT_LT(form.selectedPageSize.value().dimensions().width(), 600);
    }
    EXPECT_EQ(form.selectedPageSize.options().size(), IMain::pageSizes().size() + 1);
}

TEST_F(PageOptionsTest, newPagesAreInsertedAtTheSelectedPositionInOneUndoStep)
{
    auto& view = show(6);
    auto& form = *view.manipulationInsertViewModel();
    view.changePage(5);
    form.commandReset.execute();
    form.setPagesToAdd(2);
    form.selectedPageSize.set(PaperSize(PageType::A4));
    form.selectedOrientation.set(PageOrientation::Landscape);
    press(form.commandInsert);
    const auto letter = size(612, 792);
    const auto landscape = size(842, 595);
    EXPECT_EQ(sizes(view), (std::vector{letter, letter, letter, letter, letter, landscape, landscape, letter}));
    EXPECT_EQ(form.pageCount(), 8);
    EXPECT_EQ(view.currentPage(), 6); // goes to the first new page, so that the user can write on it
    await(view.getDataEditor()->undo());
    EXPECT_EQ(view.getPageCount(), 6);

    form.selectedPlacement.set(BeforeOrAfter::Before);
    form.setInsertPagePosition(1);
    form.setPagesToAdd(0);
    press(form.commandInsert);
    EXPECT_EQ(sizes(view).front(), landscape);
    EXPECT_EQ(view.getPageCount(), 7);
}

TEST_F(PageOptionsTest, formsFollowTheCurrentPageAndRememberTheBackground)
{
    auto& view = show(9);
    auto& deletion = *view.manipulationDeleteViewModel();
    auto& insertion = *view.manipulationInsertViewModel();
    view.changePage(2);
    deletion.commandReset.execute();
    insertion.commandReset.execute();
    view.changePage(4);
    EXPECT_EQ(deletion.deleteFromPage(), 4);
    EXPECT_EQ(insertion.insertPagePosition(), 4);
    deletion.setDeleteToPage(6);
    view.changePage(5);
    EXPECT_EQ(deletion.deleteFromPage(), 4);

    insertion.setIsPattern(true);
    insertion.selectedBackgroundPattern.set(PageOverlayMode::GridEngineering);
    press(insertion.commandInsert);
    auto& other = *show(1).manipulationInsertViewModel();
    other.commandReset.execute();
    EXPECT_TRUE(other.isPattern());
    EXPECT_EQ(other.selectedBackgroundPattern.value(), PageOverlayMode::GridEngineering);
}

TEST_F(PageOptionsTest, rotatesAllPagesOfTheRange)
{
    auto& view = show(5);
    auto& form = *view.manipulationRotateViewModel();
    form.setRotateFromPage(9);
    form.setRotateToPage(4);
    press(form.commandRotate);
    form.setRotateFromPage(-1);
    form.setRotateToPage(1);
    form.selectedRotation.set(RotationDirection::CounterClockwise);
    press(form.commandRotate);
    EXPECT_EQ(rotations(view), (std::vector{270, 0, 0, 90, 90}));
}

TEST_F(PageOptionsTest, deletingRequiresConfirmationAndKeepsOnePage)
{
    auto& view = show(5);
    auto& form = *view.manipulationDeleteViewModel();
    view.changePage(2);
    form.commandReset.execute();
    form.setDeleteToPage(4);
    dialogs->answers = {false, true};
    press(form.commandDelete);
    EXPECT_EQ(view.getPageCount(), 5);
    press(form.commandDelete);
    EXPECT_EQ(view.getPageCount(), 2);
    EXPECT_EQ(form.pageCount(), 2);

    form.setDeleteFromPage(1);
    form.setDeleteToPage(9);
    press(form.commandDelete);
    EXPECT_EQ(dialogs->shown.size(), 3u);
    EXPECT_TRUE(
        dialogs->shown.back().startsWith("Delete|Cannot continue, the document must have at least 1 page remaining."));
    EXPECT_EQ(view.getPageCount(), 2);
}
