#include <framework/Delay.h>
#include <presentation/menus/MainMenuVM.h>
#include <support/FakeWorkspace.h>
#include <support/PresentationFixture.h>

namespace {

using enum MainMenuVisibility;

class MainMenuTest : public PresentationTest {
protected:
    ~MainMenuTest() override { await(menu->disposeAsync()); }

    void activate() { await(menu->activate()); }
    std::shared_ptr<TabsViewModel> tabs() const
    {
        return std::dynamic_pointer_cast<TabsViewModel>(menu->subMenu.value());
    }
    ViewType panel() const
    {
        return menu->subMenu.value() ? static_cast<ViewType>(menu->subMenu.value()->id()) : ViewType::Unknown;
    }
    static std::shared_ptr<DocNavigationVM> createNavigation()
    {
        return makeShared<DocNavigationVM>(makeShared<FakePart>(), makeShared<FakePart>(), makeShared<FakePart>());
    }
    // Waits until the panel is closed, and everything that is delayed until then has happened.
    static void waitForClosing() { await(delay(std::chrono::milliseconds(350))); }

    ISettings& settings() { return context().settings(); }

    FakeWorkspace workspace{context().documents()};
    const std::shared_ptr<MainMenuVM> menu = makeShared<MainMenuVM>(presentation, workspace);
};

} // namespace

TEST_F(MainMenuTest, tabListFollowsTheOpenDocuments)
{
    const auto first = createDocument(1);
    const auto second = createDocument(1);
    activate();
    menu->commandShow.execute();
    ASSERT_TRUE(tabs());
    const auto& listed = tabs()->tabbedDocs;
    ASSERT_EQ(listed.count(), 2);
    EXPECT_EQ(tabs()->selectedDoc(), listed.at(1));
    EXPECT_TRUE(listed.at(1)->isSelected());

    tabs()->commandSelect.execute(listed.at(0));
    ASSERT_TRUE(waitUntil([&] { return context().documents().selectedContextDoc().value() == first; }));
    menu->refreshSelectedDoc();
    EXPECT_TRUE(listed.at(0)->isSelected());
    EXPECT_FALSE(listed.at(1)->isSelected());

    menu->setDocHasUnsavedChanges(second->docId, false);
    EXPECT_TRUE(listed.at(0)->hasUnsavedChanges()); // a new document was not saved yet
    EXPECT_FALSE(listed.at(1)->hasUnsavedChanges());

    const auto closed = tabs()->selectedDoc();
    menu->removeDocs({first->docId, QUuid::createUuid()});
    EXPECT_EQ(listed.count(), 1);
    EXPECT_EQ(tabs()->selectedDoc(), closed); // stays selected until the user selects another document
    menu->clearDocs();
    EXPECT_EQ(tabs()->selectedDoc(), nullptr);

    // Changes while the menu is inactive appear when it is activated again.
    await(menu->deactivate());
    const auto third = createDocument(1);
    menu->addDocs({third->docId});
    EXPECT_EQ(listed.count(), 0);
    await(menu->activate());
    EXPECT_EQ(listed.count(), 3);
}

TEST_F(MainMenuTest, tabClosesItsDocumentOnceAndRequestsThumbnailsInWholePixels)
{
    createDocument(1);
    activate();
    menu->commandShow.execute();
    const auto tab = tabs()->tabbedDocs.at(0);
    EXPECT_EQ(await(tab->createThumbnailHandler()({120.9, 80.2}, {})), "picture");
    EXPECT_EQ(workspace.requestedThumbnails, (std::vector<std::pair<quint32, quint32>>{{120, 80}}));

    tab->commandClose.execute();
    EXPECT_FALSE(tab->commandClose.isEnabled());
    workspace.closing.complete();
    EXPECT_TRUE(waitUntil([&] { return tab->commandClose.isEnabled(); }));
    EXPECT_TRUE(context().documents().tabbedDocs().isEmpty());
}

TEST_F(MainMenuTest, closingReturnsToThePinnedState)
{
    activate();
    EXPECT_EQ(menu->visibilityState.value(), Minimized);
    menu->commandToggle.execute();
    EXPECT_EQ(menu->visibilityState.value(), Full);
    menu->commandToggle.execute();
    EXPECT_EQ(menu->visibilityState.value(), Minimized);
    waitForClosing();
    EXPECT_EQ(panel(), ViewType::Tabs); // the panel is still selected when the menu is opened again

    settings().isMainMenuPinned.set(true);
    EXPECT_EQ(menu->pinningState.value(), Normal);
    EXPECT_EQ(panel(), ViewType::Unknown);
    menu->commandShowDocumentOptions.execute();
    EXPECT_EQ(panel(), ViewType::DocumentOptions);
    menu->commandHide.execute();
    EXPECT_EQ(menu->visibilityState.value(), Normal);
    EXPECT_EQ(panel(), ViewType::DocumentOptions); // the closing animation is still running
    waitForClosing();
    EXPECT_EQ(panel(), ViewType::Unknown);
}

TEST_F(MainMenuTest, panelOpenedDuringAClosingAnimationStays)
{
    settings().isMainMenuPinned.set(true);
    activate();
    menu->commandShow.execute();
    menu->commandHide.execute();
    await(delay(std::chrono::milliseconds(100)));
    menu->commandShowDocumentOptions.execute();
    waitForClosing();
    EXPECT_EQ(panel(), ViewType::DocumentOptions);
    EXPECT_EQ(menu->visibilityState.value(), Full);
    EXPECT_TRUE(menu->commandHide.isEnabled());
}

TEST_F(MainMenuTest, aPinnedPanelStaysUntilItIsUnpinned)
{
    settings().isSubMenuPinned.set(true);
    activate();
    EXPECT_EQ(menu->visibilityState.value(), Full);
    EXPECT_EQ(panel(), ViewType::Tabs);
    menu->commandHide.execute();
    settings().isMainMenuPinned.set(true);
    EXPECT_EQ(menu->visibilityState.value(), Full);
    EXPECT_EQ(menu->pinningState.value(), Full);

    settings().isSubMenuPinned.set(false);
    EXPECT_FALSE(menu->canTogglePinMenu.value());
    EXPECT_TRUE(waitUntil([&] { return menu->canTogglePinMenu.value(); }));
    EXPECT_EQ(menu->visibilityState.value(), Normal);
}

TEST_F(MainMenuTest, selectingAnotherDocumentReplacesItsPanelsWithoutOpeningThem)
{
    workspace.navigation = createNavigation();
    activate();
    menu->commandShowBookmarks.execute();
    menu->commandHide.execute();
    const auto next = workspace.navigation = createNavigation();
    menu->refreshSelectedDoc();
    EXPECT_EQ(menu->subMenu.value(), next);
    await(next->activate());
    EXPECT_EQ(next->parts->selectedIndex.value(), DocNavigationVM::Bookmarks);
    EXPECT_EQ(menu->visibilityState.value(), Minimized);

    menu->commandShowPages.execute();
    const auto pages = workspace.pageManager = makeShared<FakePageManager>();
    menu->refreshSelectedDoc();
    EXPECT_EQ(menu->subMenu.value(), pages);
    workspace.pageManager = nullptr; // the last document was closed
    menu->refreshSelectedDoc();
    EXPECT_EQ(panel(), ViewType::Tabs);
}

TEST_F(MainMenuTest, delayedPanelBelongsToTheCurrentDocument)
{
    settings().isMainMenuPinned.set(true);
    workspace.navigation = createNavigation();
    activate();
    menu->commandShow.execute();
    menu->commandHide.execute(); // the next panel waits until this one is closed
    menu->commandShowBookmarks.execute();
    const auto next = workspace.navigation = createNavigation();
    menu->refreshSelectedDoc();
    ASSERT_TRUE(waitUntil([&] { return menu->visibilityState.value() == Full; }));
    EXPECT_EQ(menu->subMenu.value(), next);
}

TEST_F(MainMenuTest, showsTheRequestedPartOfTheNavigation)
{
    activate();
    menu->commandShowBookmarks.execute();
    EXPECT_EQ(panel(), ViewType::Unknown); // there is no document

    workspace.navigation = createNavigation();
    auto& selected = workspace.navigation->parts->selectedIndex;
    menu->commandShowNavigation.execute();
    EXPECT_EQ(selected.value(), DocNavigationVM::Search);
    menu->commandShowBookmarks.execute();
    EXPECT_EQ(selected.value(), DocNavigationVM::Bookmarks);
    menu->commandShowNavigation.execute();
    EXPECT_EQ(selected.value(), DocNavigationVM::Bookmarks);
    await(workspace.navigation->disposeAsync());
}

TEST_F(MainMenuTest, openingTheFirstAndClosingTheLastDocumentClosesTheMenu)
{
    activate();
    menu->commandShow.execute();
    const auto document = createDocument(1);
    EXPECT_EQ(menu->visibilityState.value(), Minimized);
    EXPECT_FALSE(menu->isDocumentActive()); // no view shows the document yet
    document->setLoadingState(DocLoadingState::Opened);
    EXPECT_TRUE(menu->isDocumentActive());

    menu->commandShow.execute();
    createDocument(1);
    EXPECT_EQ(menu->visibilityState.value(), Full);
    dialogs->answers = {false}; // the documents are closed without saving
    await(context().documents().removeAllContextDocs());
    EXPECT_EQ(menu->visibilityState.value(), Minimized);
    EXPECT_FALSE(menu->isDocumentActive());
}

TEST_F(MainMenuTest, switchesFollowAndChangeTheSettings)
{
    activate();
    std::vector<QString> announced;
    const auto listening = menu->propertyChanged.subscribe([&](const QString& name) { announced.push_back(name); });
    menu->setIsAnnotatingWithTouch(true);
    menu->setIsFavouritesVisible(true);
    EXPECT_TRUE(settings().useTouchToAnnotate.value());
    EXPECT_EQ(main.favouritesVisibility.value(), FavouriteToolsVisibility::RightVisible);
    main.favouritesVisibility.set(FavouriteToolsVisibility::LeftHidden);
    EXPECT_FALSE(menu->isFavouritesVisible());
    EXPECT_EQ(announced, (std::vector<QString>{"isAnnotatingWithTouch", "isFavouritesVisible", "isFavouritesVisible"}));
}

TEST_F(MainMenuTest, callsFromOtherThreadsRunOnTheUiThread)
{
    activate();
    runOnPool([this] { menu->commandShow.execute(); });
    EXPECT_TRUE(waitUntil([&] { return menu->visibilityState.value() == Full; }));
}
