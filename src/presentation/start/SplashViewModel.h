#pragma once

#include <presentation/settings/AccountViewModel.h>
#include <presentation/start/WalkthroughViewModel.h>
#include <presentation/start/WhatsNewViewModel.h>

// What fills the window before there is a workspace.
namespace SplashScreens {
Q_NAMESPACE
QML_NAMED_ELEMENT(SplashScreen)
enum class SplashScreen { Loading = 1, Welcome = 2, PlayWalkthrough = 3, Walkthrough = 4 };
Q_ENUM_NS(SplashScreen)
} // namespace SplashScreens
using SplashScreens::SplashScreen;

// The window's first minutes: the news of an updated program, and on the very first start who the user is and the tour.
class SplashViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, Splash)
    Q_PROPERTY(SplashScreens::SplashScreen screen READ screen NOTIFY screenChanged)
    OBJECT_PROPERTY(WhatsNewViewModel, whatsNewVM, setWhatsNewVM) // while the news are shown
    OBJECT_PROPERTY(AccountViewModel, accountVM, setAccountVM)
    OBJECT_PROPERTY(WalkthroughViewModel, walkthroughVM, setWalkthroughVM)
    COMMAND(commandNext, [this] { gotoScreen(SplashScreen(int(screen()) + 1)); })
    COMMAND(commandExit, [this] { _intro.complete(); })

public:
    SplashScreen screen() const { return _screen; }

    // Each ends when the user has seen it, or with a `CanceledError` when the window is closed instead.
    Task<> playWhatsNew(Presentation& presentation, bool isFirstStart);
    Task<> playIntro(Presentation& presentation); // once
    void cancel();

    Q_SIGNAL void screenChanged();

private:
    void gotoScreen(SplashScreen screen);

    SplashScreen _screen = SplashScreen::Loading;
    Presentation* _presentation = nullptr; // there once the intro plays
    const TaskSource<> _intro;
    Subscription _tour;
};
