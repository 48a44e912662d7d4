#include <document/AnnotEditArgs.h>
#include <document/DataShapes.h>
#include <document/DocumentExtensions.h>
#include <document/ElementChangeArgs.h>
#include <document/PageStructureArgs.h>
#include <framework/Errors.h>
#include <gtest/gtest.h>
#include <support/FakePage.h>
#include <support/Printing.h>

TEST(PageStructureArgs, putPagesInOrder)
{
    EXPECT_EQ(PagesDuplicateArgs({5, 2, 9}, 1).pageNumbers, (std::vector<quint32>{2, 5, 9}));
    const PagesReorderArgs reorder({7, 3, 4}, {3, 4, 7});
    EXPECT_EQ(reorder.changedRange, Range<quint32>(3, 7));
    EXPECT_THROW(PagesReorderArgs({}, {}), ArgumentError);

    const auto announcement = StructureChangedArgs::create(reorder);
    EXPECT_EQ(announcement.id, reorder.id);
    EXPECT_EQ(announcement.action, DocStructureAction::Reorder);
    EXPECT_TRUE(announcement.pagesReorderArgs);
}

TEST(PageStructureArgs, everyPatternDrawsOnANewPage)
{
    const PaperSize size(PageType::USLetter);
    EXPECT_TRUE(PagesAddArgs(1, 1, size, 0, PageOverlayMode::None).backgroundPattern.empty());
    for (int mode = 1; mode <= 10; ++mode)
        EXPECT_FALSE(PagesAddArgs(1, 1, size, 0, static_cast<PageOverlayMode>(mode)).backgroundPattern.empty()) << mode;
    EXPECT_THROW(createGraphic(static_cast<PageOverlayMode>(11), size), ArgumentOutOfRangeError);
}

TEST(ElementChange, coversThePreviousAndTheNewBounds)
{
    auto element = std::make_shared<DataRectangle>();
    element->setBounds({10, 10, 20, 20});
    ElementChangeArgs args(PageElementAction::Update);
    args.addElement(element);
    EXPECT_EQ(args.region(), Rectangle2D(10, 10, 20, 20));
    args.addRegion({50, 50, 60, 60});
    EXPECT_EQ(args.region(), Rectangle2D(10, 10, 60, 60));
}

TEST(EditArgs, identifyTheAnnotationAndHaveNoChanges)
{
    DataPath path;
    path.setPage(std::make_shared<FakePage>());
    path.setIndex(7);
    const auto args = createEditArgs(path);
    EXPECT_EQ(args->pageNumber, 3U);
    EXPECT_EQ(args->index, 7);
    EXPECT_FALSE(args->hasChanges());
    args->color = ColorPalette::red;
    EXPECT_TRUE(args->hasChanges());
}

TEST(DocLayoutMode, conversionsKeepTheOtherProperties)
{
    using enum DocLayoutMode;
    EXPECT_EQ(asCoverPage(DoubleContinuous), CoverContinuous);
    EXPECT_EQ(asSinglePage(Cover), Single);
    EXPECT_EQ(asContinuous(Double), DoubleContinuous);
    EXPECT_EQ(asContinuous(SingleContinuous), SingleContinuous);
    EXPECT_EQ(asNonContinuous(CoverContinuous), Cover);
    EXPECT_TRUE(isDoublePage(DoubleContinuous) && isContinuous(DoubleContinuous) && isCoverPage(Cover));
    EXPECT_THROW(isContinuous(DocLayoutMode(0)), ArgumentOutOfRangeError);
}
