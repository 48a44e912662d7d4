#include "RadialFixture.h"

#include <context/tools/ToolKind.h>
#include <document/DataShapes.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <radial/menu/RadialMenuCode.h>

namespace {

using enum RadialPage;
using enum ToolType;

class RadialMenuTest : public RadialTest {
protected:
    RadialMenuTest() { open(); }

    void open()
    {
        menu = std::make_unique<RadialMenuCode>();
        menu->setViewModel(workspace.get());
        menu->open();
    }
    RadialButton& at(int angle) { return *menu->buttons.at(angle / 45); }
    void tap(int angle) { menu->tap(&at(angle)); }
    void expand(int angle) { menu->expand(&at(angle)); }

    std::unique_ptr<RadialMenuCode> menu;
};

} // namespace

TEST_F(RadialMenuTest, everyButtonSelectsItsTool)
{
    std::set<ToolType> found;
    for (const RadialPage page : {TopMenu, PanMenu, InsertMenu, InsertMeasureMenu, InsertShapeMenu, HighlightMenu}) {
        menu->setPage(page);
        for (int angle = 0; angle < 360; angle += 45) {
            const auto row = RadialRow::find(page, angle);
            const auto* const select = row ? std::get_if<RadialActions::SelectTool>(&row->tap) : nullptr;
            if (!select)
                continue;
            found.insert(select->type);
            tap(angle);
            EXPECT_EQ(selectedTool()->type, select->type);
            EXPECT_TRUE(at(angle).isActive()) << int(select->type);
            EXPECT_EQ(at(angle).label(), QString(ToolKind::find(select->type)->text));
        }
    }
    EXPECT_EQ(found.size(), 27);
}

TEST_F(RadialMenuTest, lastTextMarkupToolIsRestoredAfterARestart)
{
    expand(225);
    ASSERT_EQ(menu->page(), HighlightMenu);
    tap(90);
    const auto underline = selectedTool();
    ASSERT_EQ(underline->type, TextUnderline);
    underline->color.set(0xFF123456);
    menu->tapCentre();
    EXPECT_TRUE(at(225).isActive());
    tap(0);
    EXPECT_FALSE(at(225).isActive());
    menu.reset();
    restart();
    open();
    EXPECT_EQ(at(225).label(), "Underline");
    EXPECT_EQ(at(225).icon(), "ToolTextUnderline");
    EXPECT_EQ(at(225).iconBackgroundColor(), QColor("#123456"));
    tap(225);
    EXPECT_EQ(selectedTool()->type, TextUnderline);
}

TEST_F(RadialMenuTest, centerGoesBackPageByPageAlsoAfterClosing)
{
    expand(45);
    tap(135);
    menu->close();
    tap(0); // the menu does not respond while it closes
    EXPECT_EQ(selectedTool()->type, Pen1);
    menu->tapCentre();
    EXPECT_EQ(menu->page(), StrokeMenu);
    EXPECT_TRUE(menu->canGoBack());
    menu->tapCentre();
    EXPECT_EQ(menu->page(), OptionsMenu);
    menu->tapCentre();
    EXPECT_EQ(menu->page(), TopMenu);
    EXPECT_FALSE(menu->canGoBack());
    menu->tapCentre();
    EXPECT_FALSE(menu->isOpen());
    EXPECT_FALSE(context().settings().isRadialMenuOpen.value());
}

TEST_F(RadialMenuTest, needlePointsAtTheValue)
{
    struct Case {
        ToolType tool;
        RadialPage page;
        float thickness;
        std::optional<double> angle;
    };
    for (const auto& [tool, page, thickness, angle] :
        std::vector<Case>{{Pen1, StrokeMenu, 2.5F, 297}, {Pen1, StrokeMenu, 1, 270}, {Pen1, StrokeMenu, 20, 612},
            {Pen1, StrokeMenu, 20.5F, {}}, {Pen1, StrokeMenu, 0.5F, {}}, {TextInsert, TextSizeMenu, 12.7F, 324},
            {TextInsert, TextSizeMenu, 16, 0}, {TextInsert, TextSizeMenu, 11, {}}}) {
        context().tools().selectTool(tool)->thickness.set(thickness);
        menu->setPage(tool == Pen1 ? TopMenu : InsertMenu);
        tap(45);
        menu->setPage(OptionsMenu);
        tap(135);
        EXPECT_EQ(menu->page(), page);
        EXPECT_EQ(menu->isNeedleShown(), angle.has_value()) << thickness;
        if (angle) {
            EXPECT_FLOAT_EQ(menu->needleAngle(), *angle);
        }
    }
    menu->setPage(OptionsMenu);
    tap(90);
    selectedTool()->opacity.set(0.45F); // simulates the rotary dial
    EXPECT_NEAR(menu->needleAngle(), 396, 0.001);
    menu->pick(menu->steps.at(0).get());
    EXPECT_EQ(selectedTool()->opacity.value(), 0.35F);
}

TEST_F(RadialMenuTest, typedSizeIsLimitedToTheRangeOfTheTool)
{
    struct Case {
        ToolType tool;
        float before;
        const char* typed;
        float after;
        const char* shown;
    };
    for (const auto& [tool, before, typed, after, shown] : std::vector<Case>{{Pen1, 2, "25", 20, "20"},
             {Pen1, 2, "0.27", 0.27F, "0.3"}, {Pen1, 0.37F, "0.4", 0.37F, "0.4"}, {Pen1, 2, "nan", 2, "2"},
             {Pen1, 2, "thick", 2, "2"}, {TextInsert, 12, "100", 72, "72"}, {TextInsert, 12, "1", 6, "6"}}) {
        menu->setPage(tool == Pen1 ? TopMenu : InsertMenu);
        tap(45);
        selectedTool()->thickness.set(before);
        menu->setPage(OptionsMenu);
        ASSERT_TRUE(at(180).isNumeric());
        menu->type(&at(180), typed);
        EXPECT_EQ(selectedTool()->thickness.value(), after) << typed;
        EXPECT_EQ(at(180).tip(), shown) << typed;
    }
}

TEST_F(RadialMenuTest, favouriteStaysSelectedWhileAnotherToolIsChanged)
{
    auto& tools = context().tools();
    expand(45);
    const auto favourite = await(tools.addFavourite(Pen1, 1, 3, ColorPalette::yellow)).result;
    const auto pen = selectedTool();
    tools.selectTool(favourite);
    menu->type(&at(180), "9"); // as if the text box had lost the focus when the favorite was selected
    EXPECT_EQ(pen->thickness.value(), 9);
    EXPECT_EQ(selectedTool(), favourite);
    menu->tapCentre();
    EXPECT_FALSE(at(45).isActive());
    const auto count = tools.getFavourites().count();
    tap(135); // adds the current tool to the favorites
    EXPECT_TRUE(waitUntil([&] { return tools.getFavourites().count() > count; }));
    EXPECT_EQ(tools.getFavourites().items().back()->color.value(), ColorPalette::yellow);
    EXPECT_EQ(selectedTool(), favourite);
}

TEST_F(RadialMenuTest, currentToolIsShownAndTheRingLeadsToIt)
{
    struct Case {
        ToolType tool;
        std::vector<int> ways;
        QColor color;
    };
    auto& tools = context().tools();
    for (const auto& [tool, ways, color] : std::vector<Case>{{Pen1, {}, "#3676f5"}, {Eraser, {}, Qt::transparent},
             {LineSelect, {0}, Qt::transparent}, {TextInsert, {180}, "#123456"}, {ShapeArrow, {180}, "#123456"},
             {TextHighlight, {}, "#123456"}, {TextUnderline, {225}, "#123456"}}) {
        tools.selectTool(tool)->color.set(color.rgb());
        std::vector<int> found;
        for (const auto& button : menu->buttons)
            if (button->leadsToTool())
                found.push_back(button->angle);
        EXPECT_EQ(found, ways) << int(tool);
        EXPECT_EQ(menu->toolIcon(), QString(ToolKind::find(tool)->icon));
        EXPECT_EQ(menu->toolColor(), color) << int(tool);
    }
    tools.selectTool(await(tools.addFavourite(Pen1, 1, 3, ColorPalette::yellow)).result);
    EXPECT_EQ(menu->toolColor(), QColor(Qt::yellow));

    context().settings().timesLaunched.set(9);
    menu->close(0);
    menu = std::make_unique<RadialMenuCode>();
    menu->setViewModel(workspace.get()); // simulates the next start with a closed menu
    EXPECT_EQ(menu->toolColor(), QColor(Qt::yellow));
}

TEST_F(RadialMenuTest, shadeIsAppliedToTheToolOfTheMenuAndRemembered)
{
    expand(90);
    ASSERT_EQ(menu->page(), OptionsMenu);
    context().tools().selectTool(Pan); // the user selects another tool elsewhere, for example in the favorites
    expand(270);
    ASSERT_EQ(menu->page(), RedMenu);
    tap(180);
    EXPECT_EQ(selectedTool()->type, Pen2);
    EXPECT_EQ(selectedTool()->color.value(), ColorComponents(0xFFC14522));
    EXPECT_TRUE(at(180).isActive());
    menu->tapCentre();
    EXPECT_EQ(at(270).iconBackgroundColor(), QColor("#c14522"));
    EXPECT_TRUE(at(270).isActive());
}

TEST_F(RadialMenuTest, textMarkupToolsHaveNoSizeButton)
{
    expand(225);
    expand(0);
    ASSERT_EQ(menu->page(), OptionsMenu);
    EXPECT_FALSE(at(135).isShown());
    EXPECT_FALSE(at(180).isShown());
    EXPECT_TRUE(at(90).isShown());
}

TEST_F(RadialMenuTest, undoOnItsOwnPageRunsOnceWhenPressed)
{
    const auto document = RadialTest::open();
    const auto draw = [&] {
        const auto page = document->getPage(1);
        await(document->addAnnotation(DataLine::createNew(page, {100, 100, 200, 200}, LineEndStyle::None,
            LineEndStyle::None, 2, ColorPalette::red, ColorPalette::transparent)));
    };
    draw();
    draw();
    const auto count = [&] { return document->getPage(1)->searchAnnotations({}).size(); };
    ASSERT_EQ(count(), 2);
    menu->setPage(UndoMenu);
    menu->press(&at(270));
    menu->tap(&at(270));
    EXPECT_TRUE(waitUntil([&] { return count() == 1; }));
    menu->press(&at(90));
    EXPECT_EQ(count(), 1);
    menu->tap(&at(90));
    EXPECT_TRUE(waitUntil([&] { return count() == 2; }));
}
