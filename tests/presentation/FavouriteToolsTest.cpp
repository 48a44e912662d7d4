#include <presentation/workspace/FavouriteToolsViewModel.h>
#include <support/PresentationFixture.h>

namespace {

using enum ToolType;

class FavouriteToolsTest : public PresentationTest, public IFavouriteToolsVMDelegate {
protected:
    FavouriteToolsTest() { await(strip->activate()); }
    ~FavouriteToolsTest() override { await(strip->disposeAsync()); }

    void insertImageFromFile() override { actions.push_back(ImageInsertFromFile); }
    void insertImageFromCamera() override { actions.push_back(ImageInsertFromCamera); }
    void undo() override { actions.push_back(Undo); }
    void redo() override { actions.push_back(Redo); }

    ITools& controller() { return context().tools(); }
    std::vector<ToolType> shown() const
    {
        std::vector<ToolType> types;
        for (const auto& tool : strip->tools)
            types.push_back(tool->type);
        return types;
    }

    std::vector<ToolType> actions;
    const std::shared_ptr<FavouriteToolsViewModel> strip = makeShared<FavouriteToolsViewModel>(presentation, *this);
};

} // namespace

TEST_F(FavouriteToolsTest, selectsToolsButExecutesActions)
{
    const auto undoing = strip->tools.at(0);
    const auto marker = strip->tools.at(2);
    strip->commandSelect.execute(marker);
    strip->commandSelect.execute(undoing);
    EXPECT_EQ(controller().currentTool().value(), marker);
    EXPECT_EQ(strip->selectedTool(), marker);
    EXPECT_EQ(actions, (std::vector{Undo}));

    controller().selectTool(Eraser);
    EXPECT_EQ(strip->selectedTool(), nullptr);
}

TEST_F(FavouriteToolsTest, uniqueToolsAreAddedOnlyOnce)
{
    controller().selectTool(Pan);
    strip->commandAdd.execute();
    ASSERT_TRUE(waitUntil([&] { return strip->selectedTool() != nullptr; }));
    EXPECT_EQ(shown(), (std::vector{Undo, Pen1, Pen2, Pan}));
    strip->commandAdd.execute();
    ASSERT_TRUE(waitUntil([&] { return !toasts->shown.empty(); }));
    EXPECT_TRUE(toasts->shown.back().startsWith("Favorite Tools|This tool is already in your favorites.|short"));
    EXPECT_EQ(shown().size(), 4);
}

TEST_F(FavouriteToolsTest, movingAFavoriteChangesTheStoredOrder)
{
    strip->tools.move(2, 0);
    EXPECT_TRUE(waitUntil([&] { return controller().getFavourites().at(0)->type == Pen2; }));
    EXPECT_EQ(shown(), (std::vector{Pen2, Undo, Pen1}));
}

TEST_F(FavouriteToolsTest, leavesRoomForAMenuThatIsNotPinned)
{
    auto& settings = context().settings();
    EXPECT_FALSE(strip->isPadded()); // the strip is on the right
    strip->commandSwapSides.execute();
    EXPECT_TRUE(strip->isPadded());
    settings.isMainMenuPinned.set(true);
    EXPECT_FALSE(strip->isPadded());
}
