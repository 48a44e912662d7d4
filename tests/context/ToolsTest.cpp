#include <QJsonArray>
#include <QJsonDocument>
#include <support/ProgramFixture.h>

namespace {

class ToolsTest : public ProgramTest {
protected:
    ITools& tools() { return context().tools(); }

    QJsonArray records(const QString& name) const { return QJsonDocument::fromJson(read(name)).array(); }
    std::shared_ptr<Tool> tool(ToolType type)
    {
        const auto& all = tools().getTools();
        return *std::ranges::find(all, type, &Tool::type);
    }
    std::vector<ToolType> favourites()
    {
        std::vector<ToolType> types;
        for (const auto& tool : tools().getFavourites())
            types.push_back(tool->type);
        return types;
    }
};

} // namespace

TEST_F(ToolsTest, firstStartCreatesToolsAndFavourites)
{
    start();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pen1);
    EXPECT_EQ(favourites(), (std::vector{ToolType::Undo, ToolType::Pen1, ToolType::Pen2}));
    EXPECT_EQ(context().settings().timesLaunched.value(), 1);
    stop();

    const auto available = records("data/v2/AvailableTools.json");
    ASSERT_EQ(available.size(), 32);
    const auto marker = available[14].toObject();
    EXPECT_EQ(marker["Type"], 3);
    EXPECT_EQ(marker["Opacity"], 40);
    EXPECT_EQ(marker["Thickness"], 12);
    EXPECT_EQ(marker["Color"], qint64(4294967040));
    EXPECT_EQ(records("config/v2/FavouriteTools.json").size(), 3);
}

TEST_F(ToolsTest, restoresToolsAfterRestart)
{
    start();
    tool(ToolType::Pen2)->color.set(ColorPalette::green);
    await(tools().removeFavourite(tools().getFavourites().at(0)));
    const auto pen = await(tools().addFavourite(tool(ToolType::Pen2))).result;
    tool(ToolType::Pen2)->color.set(ColorPalette::blue);
    EXPECT_EQ(pen->color.value(), ColorPalette::green);
    await(tools().moveFavourite(pen, 0));
    tools().selectTool(pen);

    start();
    EXPECT_EQ(tool(ToolType::Pen2)->color.value(), ColorPalette::blue);
    EXPECT_EQ(favourites(), (std::vector{ToolType::Pen2, ToolType::Pen1, ToolType::Pen2}));
    EXPECT_EQ(tools().currentTool().value(), tools().getFavourites().at(0));
    EXPECT_EQ(tools().currentTool().value()->id, pen->id);
    EXPECT_EQ(pen->opacity.value(), 0.4F);
    EXPECT_EQ(tools().currentTool().value()->opacity.value(), 0.4F);
}

TEST_F(ToolsTest, storesToolSelectedByListener)
{
    start();
    const auto instead = tools().currentTool().changed.subscribe([&](ITools*, const auto&, const auto& tool) {
        if (tool->type == ToolType::Eraser)
            tools().selectTool(ToolType::Pan);
    });
    tools().selectTool(ToolType::Eraser);
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pan);
    EXPECT_EQ(context().settings().lastToolId.value(), tool(ToolType::Pan)->id);
}

TEST_F(ToolsTest, firstStylusUseSelectsPen)
{
    system->isPenThere = false;
    start();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pan); // a click on a form must not draw a dot
    start();
    tools().onPenUsed();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pen1);
    tools().selectTool(ToolType::Pan);
    start();
    tools().onPenUsed();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pan); // the user has chosen this tool
}

TEST_F(ToolsTest, enablesTouchInputWithoutStylus)
{
    system->isPenThere = false;
    system->isTouchThere = true;
    start();
    auto& isForFingers = context().settings().useTouchToAnnotate;
    tools().selectTool(ToolType::Pan);
    EXPECT_FALSE(isForFingers.value());
    tools().selectTool(ToolType::NoteInsert);
    EXPECT_TRUE(isForFingers.value());
    start();
    tools().onPenUsed(); // some desktops report a pen only when it is used
    EXPECT_FALSE(context().settings().useTouchToAnnotate.value());
    tools().selectTool(ToolType::Eraser);
    EXPECT_FALSE(context().settings().useTouchToAnnotate.value());
}

TEST_F(ToolsTest, damagedListsAreRepaired)
{
    write("data/v2/AvailableTools.json", R"([
        {"Type": 2, "Id": "10000000-0000-4000-8000-000000000001", "Opacity": 250, "Thickness": -3, "Color": 255},
        {"Type": 22, "Thickness": 3, "Opacity": 50}, 7, {"Type": 2, "Thickness": 9}])");
    write("config/v2/FavouriteTools.json", "[{");
    start();
    EXPECT_EQ(tools().getTools().size(), 32);
    const auto pen = tool(ToolType::Pen1);
    EXPECT_EQ(pen->id, QUuid("10000000-0000-4000-8000-000000000001"));
    EXPECT_EQ(pen->opacity.value(), 1);
    EXPECT_EQ(pen->thickness.value(), 0);
    EXPECT_EQ(tool(ToolType::TextHighlight)->thickness.value(), 1);
    EXPECT_EQ(tool(ToolType::TextHighlight)->opacity.value(), 0.5F);
    EXPECT_EQ(tools().currentTool().value(), pen);
    EXPECT_EQ(read("config/v2/FavouriteTools.json.malformed"), "[{");
}

TEST_F(ToolsTest, keepsToolsOfLaterVersions)
{
    const QByteArray later = R"({"Type": 99, "Id": "10000000-0000-4000-8000-000000000099"})";
    write("data/v2/AvailableTools.json", '[' + later + ']');
    write("config/v2/FavouriteTools.json", '[' + later + R"(, {"Type": 5}])");
    start();
    context().settings().timesLaunched.set(7);
    context().settings().lastToolId.set(QUuid("10000000-0000-4000-8000-000000000099"));
    start();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pen1);
    await(tools().addFavourite(ToolType::Pan));
    stop();
    for (const char* file : {"data/v2/AvailableTools.json", "config/v2/FavouriteTools.json"})
        EXPECT_EQ(records(file).last()[u"Type"], 99) << file;
}

// Without the settings, this looks like a first start, which would add the default favorites.
TEST_F(ToolsTest, damagedSettingsDoNotResetFavourites)
{
    start();
    await(tools().addFavourite(ToolType::Eraser));
    const auto mine = favourites();
    stop();
    write("data/Settings.json", "{");
    start();
    EXPECT_EQ(favourites(), mine);

    context().settings().timesLaunched.set(std::numeric_limits<quint32>::max());
    start();
    start();
    EXPECT_EQ(favourites(), mine);
}

TEST_F(ToolsTest, singleActionToolIsNotRestored)
{
    start();
    context().settings().lastToolId.set(tool(ToolType::Undo)->id);
    start();
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Pen1);
}

TEST_F(ToolsTest, singleActionToolsCannotBeSelected)
{
    start();
    const auto pen = tools().currentTool().value();
    EXPECT_THROW(tools().selectTool(ToolType::Undo), ArgumentOutOfRangeError);
    EXPECT_THROW(tools().selectTool(tool(ToolType::ImageInsertFromFile)), ArgumentOutOfRangeError);
    EXPECT_THROW(tools().selectTool(Tool::createNew(ToolType::Pen1, 1, 2, 0xFF000000)), ArgumentOutOfRangeError);
    EXPECT_EQ(tools().currentTool().value(), pen);
    EXPECT_EQ(tools().selectTool(ToolType::Eraser), tool(ToolType::Eraser));
    EXPECT_EQ(tools().currentTool().value()->type, ToolType::Eraser);
}

TEST_F(ToolsTest, uniqueFavouritesAreNotAddedTwice)
{
    start();
    const auto first = await(tools().addFavourite(ToolType::Pan));
    const auto second = await(tools().addFavourite(ToolType::Pan));
    EXPECT_EQ(second.status, ContextResponseType::AlreadyExists);
    EXPECT_EQ(second.result, first.result);
    EXPECT_NE(await(tools().addFavourite(ToolType::Pen1)).result, await(tools().addFavourite(ToolType::Pen1)).result);
    EXPECT_EQ(tools().getFavourites().count(), 6);
}

TEST_F(ToolsTest, aSignatureLooksTheSameAfterARestart)
{
    start();
    const auto signature = std::make_shared<Signature>();
    // A signature without a drawing would be invisible.
    EXPECT_THROW(await(tools().addSignature(signature)), InvalidOperationError);
    signature->name = "Ann";
    signature->path.stroke = ColorPalette::blue;
    signature->path.strokeThickness = 2;
    signature->path.size = Dimensions(120, 40);
    PathFigure2D dot({1, 2}); // outline with curves
    dot.appendBezier({3, 2}, {1, 3}, {3, 3});
    dot.appendBezier({1, 2}, {3, 1}, {1, 1});
    PathGeometry2D drawing(dot);
    drawing.figures.push_back(PathFigure2D::createPolygon(Polygon2D({{10, 10}, {20, 10}, {20, 20}}), false));
    // An open polyline, as in old files.
    drawing.figures.push_back(PathFigure2D::createAsLines(std::vector<Point2D>{{7, 8}, {9, 10}}));
    signature->setDrawing(drawing);
    const Rectangle2D dotBounds = signature->path.data.figures[0].computeBounds();
    EXPECT_GT(dotBounds.height(), 1);
    EXPECT_EQ(signature->path.fill, ColorPalette::blue);
    EXPECT_EQ(signature->path.data.fillRule, FillRule2D::Nonzero);
    EXPECT_TRUE(signature->path.data.figures[1].isFilled);
    EXPECT_FALSE(signature->path.data.figures[2].isFilled);
    await(tools().addSignature(signature));
    EXPECT_EQ(records("data/v2/Signatures.json").size(), 1) << "It is safe when the user hears so.";

    for (int restart = 0; restart < 2; ++restart) {
        start();
        ASSERT_EQ(tools().signatures().count(), 1);
        const auto stored = tools().signatures().at(0);
        EXPECT_EQ(stored->name, "Ann");
        EXPECT_EQ(stored->path, signature->path);
        await(tools().removeSignature(stored));
        await(tools().addSignature(stored)); // writes the list again
    }
}

TEST_F(ToolsTest, undoesSignatureChangesThatCannotBeStored)
{
    start();
    std::vector<std::shared_ptr<Signature>> signatures;
    for (int i = 0; i < 3; ++i) {
        signatures.push_back(std::make_shared<Signature>());
        signatures.back()->path.stroke = ColorPalette::black;
    }
    await(tools().addSignature(signatures[0]));
    await(tools().addSignature(signatures[1]));
    ASSERT_TRUE(QFile::remove(path("data/v2/Signatures.json")));
    ASSERT_TRUE(QDir().mkpath(path("data/v2/Signatures.json/in the way")));

    EXPECT_ANY_THROW(await(tools().addSignature(signatures[2])));
    EXPECT_ANY_THROW(await(tools().removeSignature(signatures[0])));
    signatures.pop_back();
    EXPECT_EQ(tools().signatures().items(), signatures);
    QDir(path("data/v2/Signatures.json")).removeRecursively();
}
