#include "ViewFixture.h"

#include <presentation/settings/SettingsViewModel.h>
#include <support/PresentationFixture.h>

namespace {

class SettingsViewTest : public ViewTest {
protected:
    FakeMain main;
    Presentation presentation{{nullptr, nullptr, nullptr, nullptr}, start(), main};
};

TEST_F(SettingsViewTest, everyPageIsShownAndWritesItsSettings)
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
    screen->activatePart(ViewType::Account);
    press("edit");
    press("save");
    hide();
    await(screen->disposeAsync());
}

} // namespace
