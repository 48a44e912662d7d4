#include "ViewFixture.h"

#include <presentation/start/SplashViewModel.h>
#include <support/PresentationFixture.h>
#include <views/start/WhatsNewCode.h>

namespace {

class StartTest : public ViewTest {
protected:
    StartTest() { presentation.deployment.releaseNotes = QUrl("https://example.org/news"); }

    FakeMain main;
    Presentation presentation{{}, start(), main};
};

} // namespace

TEST_F(StartTest, firstStartShowsNewsNameFormAndTour)
{
    const auto splash = makeShared<SplashViewModel>();
    resize(1200, 900);
    show(*splash);
    const auto news = splash->playWhatsNew(presentation, true);
    for (int slide = 0; slide < 3; ++slide) {
        EXPECT_FALSE(context().settings().hasSeenWhatsNew.value());
        takePictures(*item("news").property("content").value<QQuickItem*>());
        press("nextSlide");
    }
    await(news);
    EXPECT_TRUE(context().settings().hasSeenWhatsNew.value());

    const auto intro = splash->playIntro(presentation);
    ASSERT_TRUE(waitUntil([&] { return splash->screen() == SplashScreen::Welcome; }));
    splash->accountVM()->setFirstName(" Ann ");
    takePictures();
    press("next");
    EXPECT_EQ(context().settings().currentAuthor(), "Ann");
    press("tour");
    for (int screen = 0; screen < WalkthroughViewModel::screenCount - 1; ++screen) {
        if (screen == 5) { // waits until the animated hand has reached a button of the menu
            EXPECT_TRUE(waitUntil([&] { return item("hand").isEnabled(); }));
            takePictures(*item("walkthrough").property("content").value<QQuickItem*>());
        }
        press("nextStep");
    }
    EXPECT_TRUE(context().settings().userSeenWalkthrough.value());
    EXPECT_FALSE(splash->walkthroughVM()->commandNext.isEnabled());
    EXPECT_FALSE(splash->walkthroughVM()->commandPrevious.isEnabled());
    EXPECT_FALSE(intro.isDone());
    press("begin");
    await(intro);
    hide();
}

TEST_F(StartTest, newsButtonsFitIntoTheSmallestWindow)
{
    const auto splash = makeShared<SplashViewModel>();
    resize(400, 400);
    show(*splash);
    const auto news = splash->playWhatsNew(presentation, true);
    layOut();
    const auto& button = item("nextSlide");
    EXPECT_LE(button.mapRectToScene(button.boundingRect()).bottom(), 400);
    for (int slide = 0; slide < 3; ++slide)
        press("nextSlide");
    await(news);
}

TEST_F(StartTest, slidesAreSortedByTheirNumbers)
{
    for (const char* name : {"News10.qml", "News9.qml", "News11.QML", "News1.png"})
        write(QStringLiteral("cache/") + name, {});
    QStringList names;
    for (const QUrl& slide : WhatsNewCode::slidesIn(path("cache")))
        names << slide.fileName();
    EXPECT_EQ(names, QStringList({"News9.qml", "News10.qml"}));
}
