#include "DocVMFixture.h"

#include <document/DataTexts.h>
#include <platform/FileWrapper.h>

TEST_F(DocVMTest, aDocumentIsShownWhereItWasLeft)
{
    const auto document = createDocument(12);
    context().settings().defaultDocLayoutMode.set(DocLayoutMode::Cover);
    context().settings().defaultPageViewMode.set(PageFitMode::FitHeight);
    struct Case {
        const char* file;
        int page;
        double scale;
        DocLayoutMode layout;
        PageFitMode fit;
        bool areAnnotationsVisible;
    };
    using enum DocLayoutMode;
    using enum PageFitMode;
    const std::vector<Case> cases{
        {nullptr, 1, 1, Cover, FitHeight, true},
        {"{", 1, 1, Cover, FitHeight, true},
        {R"({"CurrentPage": 40})", 12, 1, Cover, FitPage, true},
        {R"({"CurrentPage": -3, "AreAnnotationsVisible": false})", 1, 1, Cover, FitPage, false},
        {R"({"Scale": 2.5})", 1, 2.5, Cover, FitPage, true},
        {R"({"Scale": 1e300, "DocLayoutMode": 7, "PageFitMode": "wide"})", 1, 1, Cover, FitPage, true},
        {R"({"DocLayoutMode": 4, "PageFitMode": 1})", 1, 1, DoubleContinuous, FitWidth, true},
    };
    for (const auto& [file, page, scale, layout, fit, areAnnotationsVisible] : cases) {
        SCOPED_TRACE(file ? file : "no file");
        if (file)
            replaceFile(document->cacheDirectory()->path() + "/ViewSettings.json", file);
        const auto& view = show(document);
        EXPECT_EQ(view.currentPage(), page);
        EXPECT_EQ(view.scale(), scale);
        EXPECT_EQ(view.docLayoutMode(), layout);
        EXPECT_EQ(view.pageFitMode(), fit);
        EXPECT_EQ(view.includeAnnotations(), areAnnotationsVisible);
        leave();
    }
}

TEST_F(DocVMTest, aQuickChangeOfTabAndBackKeepsThePlace)
{
    const auto document = createDocument(9);
    auto& first = show(document);
    first.changePage(7);
    first.setScrollOffset({3, 4000});
    first.setIsNightMode(true);
    const auto& second = show(document);
    EXPECT_EQ(second.currentPage(), 7);
    EXPECT_EQ(second.scrollOffset(), Point2D(3, 4000));
    EXPECT_TRUE(second.isNightMode());
}

TEST_F(DocVMTest, zoomsAndTurnsPagesWithinBounds)
{
    auto& view = show(9);
    view.setScale(20);
    view.commandZoomIn.execute();
    EXPECT_EQ(view.scale(), 25);
    view.commandSetZoom.execute(1);
    EXPECT_EQ(view.scale(), 0.25);
    view.setDocLayoutMode(DocLayoutMode::Cover);
    view.changePage(2);
    view.commandNextPage.execute();
    EXPECT_EQ(view.currentPage(), 4);
    view.changePage(2);
    view.commandPreviousPage.execute();
    EXPECT_EQ(view.currentPage(), 1);
}

TEST_F(DocVMTest, theSameFitChosenAgainFitsAgain)
{
    auto& view = show(1);
    view.setIsFitToWidth(true);
    int triggers = 0;
    QObject::connect(&view, &DocVM::triggerZoomToFitModeChanged, [&] { ++triggers; });
    view.setIsFitToWidth(true);
    EXPECT_EQ(triggers, 1);
    EXPECT_EQ(view.triggerZoomToFitMode(), PageFitMode::FitWidth);
    view.setIsFitToWidth(false);
    EXPECT_EQ(triggers, 1);
    EXPECT_TRUE(view.isFitToWidth());
}

TEST_F(DocVMTest, theWayBackFollowsItsPages)
{
    auto& view = show(30);
    view.changePage(3);
    view.changePageWithHistory(10);
    view.changePageWithHistory(25);
    await(view.deletePages({10}));
    view.undoPageNavigation();
    EXPECT_EQ(view.currentPage(), 3);
    EXPECT_EQ(told.back(), "3 on");
    view.changePageWithHistory(7);
    EXPECT_EQ(told.back(), "7 back");
}

TEST_F(DocVMTest, theWayForwardOpensAlsoWhereNoPageTurns)
{
    auto& view = show(12);
    view.changePage(3);
    view.changePageWithHistory(10);
    view.changePage(3); // scrolled
    view.undoPageNavigation();
    EXPECT_EQ(told.back(), "3 on");
    view.redoPageNavigation();
    EXPECT_EQ(view.currentPage(), 10);
}

TEST_F(DocVMTest, copiesLieSideBySideAlsoWhenTheirSourceIsGone)
{
    struct Case {
        PageRotation rotation;
        Point2D offset;
    };
    for (const auto& [rotation, offset] :
        {Case{PageRotation::None, {10, -10}}, Case{PageRotation::Clockwise90, {10, 10}}}) {
        auto& view = show(1);
        if (rotation != PageRotation::None)
            await(view.getDataEditor()->rotatePages(PagesRotateArgs({1}, rotation, RotationDirection::Clockwise)));
        const auto record = std::make_shared<DataRectangle>();
        record->setPage(view.getPage(1));
        record->setBounds({100, 100, 200, 150});
        view.selectElements({await(view.getDataEditor()->addAnnotation(record))});
        const auto place = annotations(view).at(0);
        clipboard->text = "older";
        view.addSelectedElementsToCopyBuffer();
        await(view.deleteSelectedElements());
        view.commandPasteCopiedElements.execute();
        view.commandPasteCopiedElements.execute();
        ASSERT_TRUE(waitUntil([&] { return annotations(view).size() == 2; }));
        EXPECT_EQ(annotations(view), (std::vector{place + offset, place + offset * 2}));
        EXPECT_TRUE(waitUntil([&] { return view.selectedElements.count() == 1; }));
    }
}

TEST_F(DocVMTest, pastedTextLiesInTheMiddleAndShowsWhole)
{
    auto& view = show(1);
    clipboard->text = "ink";
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return view.selectedElements.count() == 1; }));
    EXPECT_EQ(annotations(view).at(0), Rectangle2D(206, 296, 406, 496));
    clipboard->text = QString("line\n").repeated(30);
    view.commandPasteCopiedElements.execute();
    ASSERT_TRUE(waitUntil([&] { return annotations(view).size() == 2; }));
    EXPECT_EQ(annotations(view).at(1).maxY(), 496);
    EXPECT_GE(annotations(view).at(1).height(), 30 * 12);
    await(view.getDataEditor()->undo());
    EXPECT_EQ(annotations(view).size(), 1u);
}

TEST_F(DocVMTest, copyingNothingLeavesTheClipboardAlone)
{
    auto& view = show(1);
    clipboard->text = "older";
    view.addSelectedElementsToCopyBuffer();
    EXPECT_EQ(clipboard->text, "older");
}

TEST_F(DocVMTest, aFailedExportIsToldAndNotCounted)
{
    auto& view = show(1);
    storage->pick = makeShared<FileWrapper>("/proc/no such folder/a.xfdf", StorageType::External);
    analytics->calls.clear();
    press(view.commandExportXfdf);
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    EXPECT_TRUE(dialogs->shown.back().startsWith("Unable to export annotations|"));
    EXPECT_TRUE(analytics->calls.empty());
}
