#include "ViewFixture.h"

#include <presentation/workspace/FavouriteToolsViewModel.h>
#include <support/FakeWorkspace.h>
#include <support/PresentationFixture.h>
#include <views/workspace/FavouriteToolsCode.h>

#include <QStyleHints>

namespace {

class MenusTest : public ViewTest, public IFavouriteToolsVMDelegate {
protected:
    ~MenusTest() override
    {
        hide();
        await(menu->disposeAsync());
        await(strip->disposeAsync());
    }

    void createDocument(const QString& title)
    {
        await(context().documents().createAndSelectContextDoc(title, 1, PaperSize(PageType::USLetter), 0xFFFFFFFF));
    }

    void insertImageFromFile() override { }
    void insertImageFromCamera() override { }
    void undo() override { }
    void redo() override { }

    FakeMain main;
    Presentation presentation{{}, start(), main};
    FakeWorkspace workspace{context().documents()};
    const std::shared_ptr<MainMenuVM> menu = makeShared<MainMenuVM>(presentation, workspace);
    const std::shared_ptr<FavouriteToolsViewModel> strip = makeShared<FavouriteToolsViewModel>(presentation, *this);
};

} // namespace

TEST_F(MenusTest, sidebarTogglesPanelsAndTabsSelectDocuments)
{
    resize(400, 700);
    for (const char* title : {"Garden plan", "Lease agreement, second draft"})
        createDocument(title);
    show(*menu);
    const auto press = [this](const char* name, MainMenuVisibility expected) {
        ViewTest::press(name);
        EXPECT_TRUE(waitUntil([&] { return menu->visibilityState.value() == expected; }));
    };
    press("tabs", MainMenuVisibility::Full);
    EXPECT_TRUE(item("tabs").property("checked").toBool());
    press("tabs", MainMenuVisibility::Minimized);
    press("tabs", MainMenuVisibility::Full);
    const auto& pin = item("pin");
    QTest::mouseMove(view().window(), pin.mapToScene(pin.boundingRect().center()).toPoint());
    // Waits for the animation of the panel, and until the tooltip of the previous button has disappeared.
    QTest::qWait(400);
    ViewTest::press("pin");
    EXPECT_TRUE(context().settings().isSubMenuPinned.value());
    takePictures();

    const auto& panel = *item("panel").property("content").value<QQuickItem*>();
    auto& documents = *panel.findChild<QQuickItem*>("documents");
    EXPECT_EQ(documents.property("count"), 2);
    takePictures(panel);
    QQuickItem* tab = nullptr;
    QMetaObject::invokeMethod(&documents, "itemAt", Q_RETURN_ARG(QQuickItem*, tab), Q_ARG(int, 0));
    ASSERT_TRUE(tab);
    EXPECT_EQ(tab->property("text"), "Garden plan");
    ViewTest::press(*tab);
    EXPECT_TRUE(waitUntil([&] {
        return context().documents().selectedContextDoc().value() == context().documents().tabbedDocs().at(0);
    }));
    menu->removeDocs({context().documents().tabbedDocs().at(1)->docId}); // the row must not access the removed document
    layOut();
    EXPECT_EQ(documents.property("count"), 1);
}

TEST_F(MenusTest, sidebarButtonsFitIntoLowWindows)
{
    system->isTouchThere = true; // adds a button that is only shown for touch screens
    show(*menu);
    menu->setIsDocumentActive(true);
    const auto place = [this](const char* name) { return item(name).mapRectToScene(item(name).boundingRect()); };
    ASSERT_TRUE(item("touch").isVisible());
    // The minimum height of the window, and the height above an on-screen keyboard.
    for (const int height : {400, 250}) {
        resize(400, height);
        layOut();
        EXPECT_LE(place("save").bottom(), place("touch").top()) << height;
        EXPECT_LE(place("fullscreen").bottom(), height);
    }
}

TEST_F(MenusTest, favouriteToolsCanBeSelectedAndRemoved)
{
    resize(56, 500);
    show(*strip);
    auto& tool = row("tools", 1);
    const QPoint centre = tool.mapToScene({24, 24}).toPoint();
    tool.setProperty("hoverEnabled", true);
    QTest::mouseMove(view().window(), centre);
    ASSERT_TRUE(waitUntil([&] { return tool.property("hovered").toBool(); }));
    desk().mouseDown(centre);
    QTest::qWait(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 200); // a slow click
    desk().mouseUp(centre);
    EXPECT_EQ(strip->selectedTool(), strip->tools.at(1));
    takePictures();
    ViewTest::press("delete");
    EXPECT_TRUE(waitUntil([&] { return strip->tools.count() == 2; }));
}

TEST_F(MenusTest, draggedToolMovesToTheDropPosition)
{
    await(strip->activate());
    FavouriteToolsCode code;
    code.viewModel = strip.get();
    struct Case {
        int index;
        int place;
        double distance;
        int result;
    };
    for (const auto& [index, place, distance, result] :
        {Case{0, 1, 50, 1}, Case{1, -1, -900, 0}, Case{0, -1, 900, 2}, Case{2, 2, 4, 2}}) {
        const auto dragged = strip->tools.at(index);
        code.drop(index, place, distance, false);
        EXPECT_EQ(strip->tools.indexOf(dragged), result) << index << " to " << place;
        EXPECT_TRUE(waitUntil([&] { return context().tools().getFavourites().at(result) == dragged; }));
    }
    code.drop(0, -1, 200, true);
    EXPECT_TRUE(waitUntil([&] { return strip->tools.count() == 2; }));
}
