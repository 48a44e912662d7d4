#include "ViewFixture.h"

#include <presentation/settings/SettingsViewModel.h>
#include <presentation/settings/TouchVM.h>
#include <support/PresentationFixture.h>
#include <toolkit/FocusKeeper.h>

namespace {

class SettingsViewTest : public ViewTest {
protected:
    FakeMain main;
    Presentation presentation{{nullptr, nullptr, nullptr, nullptr}, start(), main};
};

TEST_F(SettingsViewTest, everyPageCanBeOpened)
{
    resize(1200, 800);
    const auto screen = makeShared<SettingsViewModel>(presentation);
    show(*screen);
    const auto& pages = screen->parts->items();
    for (int i = 0; i < pages.count(); ++i) {
        press(row("pages", i));
        EXPECT_TRUE(pages.at(i)->isSelected());
        auto* const page = item("column").property("content").value<QQuickItem*>();
        ASSERT_TRUE(page);
        takePictures(*page);
    }
    press(row("pages", 0));
    takePictures();
    for (const auto key : {Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Down}) // the first Tab goes to the back button
        QTest::keyClick(&desk().window, key);
    EXPECT_TRUE(pages.at(1)->isSelected());
    screen->activatePart(ViewType::Account);
    press("edit");
    press("save");
    hide();
    await(screen->disposeAsync());

    const auto touch = makeShared<TouchVM>(presentation); // only shown if there is a touch screen
    show(*touch);
    takePictures();
    hide();
    await(touch->disposeAsync());
}

TEST_F(SettingsViewTest, focusedControlIsScrolledIntoView)
{
    resize(1200, 500);
    const auto screen = makeShared<SettingsViewModel>(presentation);
    show(*screen);
    const FocusKeeper keeper(desk().window);
    QTest::keyClick(&desk().window, Qt::Key_Backtab); // moves to the last control
    const auto& scroller = item("scroller");
    EXPECT_TRUE(waitUntil([&] {
        const auto* const reached = desk().window.activeFocusItem();
        const auto place = reached->mapRectToItem(&scroller, reached->boundingRect());
        return scroller.property("contentY").toDouble() > 0 && place.top() >= 0 && place.bottom() <= scroller.height();
    }));
    hide();
    await(screen->disposeAsync());
}

TEST_F(SettingsViewTest, undoLimitIsAppliedOnlyWhenTheEntryIsComplete)
{
    resize(1200, 800);
    const auto screen = makeShared<SettingsViewModel>(presentation);
    show(*screen);
    screen->activatePart(ViewType::Annotation);
    const auto& depth = context().settings().maxHistoryStates;
    item("steps").forceActiveFocus();
    item("steps").findChild<QQuickItem*>("input")->setProperty("text", "");
    for (const char key : {'1', '0', '0'}) {
        QTest::keyClick(&desk().window, key);
        EXPECT_EQ(depth.value(), 50);
    }
    QTest::keyClick(&desk().window, Qt::Key_Return);
    EXPECT_EQ(depth.value(), 100);
    hide();
    await(screen->disposeAsync());
}

} // namespace
