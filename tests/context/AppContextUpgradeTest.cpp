#include <context/AppContextUpgrade.h>
#include <platform/DirectoryWrapper.h>
#include <support/ProgramFixture.h>

using AppContextUpgradeTest = ProgramTest;

TEST_F(AppContextUpgradeTest, importsOldFavouritesAndSignatures)
{
    start();
    write("data/old/SignatureData.json", R"([{"Id": "10000000-0000-4000-8000-000000000001", "SigName": "Ann",
        "Location": "Home", "StrokeColor": 4278190335, "Thickness": 2, "SignatureCanvasWidth": 120,
        "SignatureCanvasHeight": 40, "PathData": "[[10,20,30,40],[5,5]]"}, {"SigName": "Without a colour"}])");
    write("data/old/FavoriteTools.json", R"([
        {"_ToolType": 29, "_Opacity": 50, "_Thickness": 2.5, "_Color": 4294901760},
        {"_ToolType": 60, "_Opacity": 0.4, "_Thickness": 1, "_Color": 4294901760}])");
    write("data/old/WorkingFiles/a.pdf", "");
    const auto old = makeShared<DirectoryWrapper>(path("data/old"), StorageType::Local);
    const auto& favourites = context().tools().getFavourites();
    const int count = favourites.count();
    for (int run = 0; run < 2; ++run)
        await(AppContextUpgrade(context(), old, old).runPost());

    ASSERT_EQ(favourites.count(), count + 2);
    const auto eraser = favourites.at(count);
    EXPECT_EQ(eraser->type, ToolType::Eraser);
    EXPECT_EQ(eraser->opacity.value(), 0.5F);
    EXPECT_EQ(eraser->thickness.value(), 2.5F);
    EXPECT_EQ(eraser->color.value(), ColorPalette::red);
    EXPECT_EQ(favourites.at(count + 1)->type, ToolType::Pen1);
    EXPECT_EQ(favourites.at(count + 1)->opacity.value(), 0.4F);

    ASSERT_EQ(context().tools().signatures().count(), 1);
    const auto signature = context().tools().signatures().at(0);
    EXPECT_EQ(signature->company, "Home");
    EXPECT_EQ(signature->path.stroke, ColorPalette::blue);
    ASSERT_EQ(signature->path.data.figures.size(), 2);
    EXPECT_EQ(signature->path.data.figures[0].getVertices(), (std::vector<Point2D>{{10, 20}, {10, 20}, {30, 40}}));
    EXPECT_EQ(QDir(path("data/old")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
        QStringList("SignatureData.json.malformed"));
}

TEST_F(AppContextUpgradeTest, convertsOldDoubleTapSettings)
{
    const std::tuple<bool, bool, DoubleTapAction> cases[] = {{true, true, DoubleTapAction::Bookmark},
        {true, false, DoubleTapAction::Zoom}, {false, false, DoubleTapAction::None}};
    ISettings& settings = start().settings();
    for (const auto& [isZooming, isBookmarking, action] : cases) {
        settings.clearValue("DoubleTapAction", false);
        settings.setValue("SmartZoom", isZooming, false);
        settings.setValue("AutoBookmark", isBookmarking, false);
        settings.setValue("MaxZoom", 3, true);
        const auto folder = makeShared<DirectoryWrapper>(path("data"), StorageType::Local);
        await(AppContextUpgrade(context(), folder, folder).runPost());
        EXPECT_EQ(settings.doubleTapAction.value(), action);
        EXPECT_FALSE(settings.hasValue("SmartZoom", false) || settings.hasValue("AutoBookmark", false));
        EXPECT_FALSE(settings.hasValue("MaxZoom", true));
    }
}
