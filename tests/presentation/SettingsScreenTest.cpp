#include <presentation/settings/AccountViewModel.h>
#include <presentation/settings/MiscViewModel.h>
#include <presentation/settings/SettingsLayoutViewModel.h>
#include <presentation/settings/SettingsViewModel.h>
#include <presentation/settings/TouchVM.h>
#include <support/PresentationFixture.h>

namespace {

class SettingsScreenTest : public PresentationTest {
protected:
    ISettings& settings() { return context().settings(); }
};

TEST_F(SettingsScreenTest, showsOnePageAtATimeAndKeepsTheirOrder)
{
    const auto screen = makeShared<SettingsViewModel>(presentation);
    await(screen->activate());
    QStringList names;
    for (const auto& page : screen->parts->items())
        names << page->name;
    names.removeOne("Touch"); // only shown if there is a touch screen
    EXPECT_EQ(
        names, QStringList({"View & Layout", "Account", "Annotation", "Other", "Help", "About", "Discover Pinfolio"}));
    EXPECT_EQ(screen->parts->selectedItem.value()->name, "View & Layout");
    screen->activatePart(ViewType::About);
    EXPECT_EQ(screen->parts->selectedItem.value()->name, "About");
    screen->activatePart(ViewType::Search);
    EXPECT_EQ(screen->parts->selectedItem.value()->name, "About");
    await(screen->disposeAsync());
}

TEST_F(SettingsScreenTest, optionsAreStoredImmediatelyAndFollowTheSetting)
{
    TouchVM touch(presentation);
    SettingOptions& doubleTap = *touch.doubleTapActions();
    EXPECT_EQ(doubleTap.texts(),
        QStringList({"Do nothing", "Open menu where I tap", "Zoom on tapped object", "Create new bookmark"}));
    EXPECT_EQ(doubleTap.text(), "Zoom on tapped object");
    doubleTap.setText("Create new bookmark");
    EXPECT_EQ(settings().doubleTapAction.value(), DoubleTapAction::Bookmark);
    doubleTap.setText("Sing");
    EXPECT_EQ(settings().doubleTapAction.value(), DoubleTapAction::Bookmark);
    settings().doubleTapAction.set(DoubleTapAction::None);
    EXPECT_EQ(doubleTap.text(), "Do nothing");

    SettingsLayoutViewModel layout(presentation);
    layout.measurementSystems()->setText("Metric");
    EXPECT_TRUE(settings().isMetric.value());
    layout.toolboxSides()->setText("Left");
    EXPECT_EQ(settings().favouritesToolboxSide.value(), FavouritesToolBoxSide::Left);
}

TEST_F(SettingsScreenTest, accountDataIsStoredOnlyWhenSubmitted)
{
    const auto page = makeShared<AccountViewModel>(presentation);
    await(page->activate());
    page->commandEditAuthorDetails.execute();
    page->setFirstName(" Ann ");
    page->setLastName("Lee ");
    page->commandCancelAuthorUpdate.execute();
    EXPECT_EQ(page->firstName(), "");
    EXPECT_EQ(settings().currentAuthor(), "");

    settings().userIsSubscribedChanged.set(false);
    page->commandEditAuthorDetails.execute();
    EXPECT_TRUE(page->isAuthorFormEditable());
    page->setFirstName(" Ann ");
    page->setLastName("Lee ");
    page->setEmail("ann@example.org");
    page->commandSubmitAuthorUpdate.execute();
    EXPECT_FALSE(page->isAuthorFormEditable());
    EXPECT_EQ(settings().currentAuthor(), "Ann Lee");
    EXPECT_EQ(settings().userEmail.value(), "ann@example.org");
    EXPECT_TRUE(settings().userIsSubscribedChanged.value());
    await(page->disposeAsync());
}

TEST_F(SettingsScreenTest, resetRequiresConfirmation)
{
    const auto page = makeShared<MiscViewModel>(presentation);
    settings().setUserFirstName("Ann");
    dialogs->answers = {false, true};
    page->commandReset.execute();
    EXPECT_EQ(settings().currentAuthor(), "Ann");
    page->commandReset.execute();
    EXPECT_TRUE(waitUntil([&] { return dialogs->shown.size() == 3; }));
    EXPECT_EQ(settings().currentAuthor(), "");
    EXPECT_EQ(
        dialogs->shown.back(), "Reset settings To default|Your settings have been reset, please restart the app|OK");
}

} // namespace
