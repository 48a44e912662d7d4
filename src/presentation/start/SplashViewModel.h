#pragma once

#include <presentation/settings/AccountViewModel.h>
#include <presentation/start/WalkthroughViewModel.h>
#include <presentation/start/WhatsNewViewModel.h>

// Screens that are shown before the workspace.
namespace SplashScreens {
Q_NAMESPACE
QML_NAMED_ELEMENT(SplashScreen)
enum class SplashScreen { Loading = 1, Welcome = 2, PlayWalkthrough = 3, Walkthrough = 4 };
Q_ENUM_NS(SplashScreen)
} // namespace SplashScreens
using SplashScreens::SplashScreen;

// Content of the window before the workspace is shown: the news of a new version, and on the very first start a form
// for the user's name and the tour.
class SplashViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, Splash)
    Q_PROPERTY(SplashScreens::SplashScreen screen READ screen NOTIFY screenChanged)
    OBJECT_PROPERTY(WhatsNewViewModel, whatsNewVM, setWhatsNewVM) // null unless the news are shown
    OBJECT_PROPERTY(AccountViewModel, accountVM, setAccountVM)
    OBJECT_PROPERTY(WalkthroughViewModel, walkthroughVM, setWalkthroughVM)
    COMMAND(commandNext, [this] { gotoScreen(SplashScreen(int(screen()) + 1)); })
    COMMAND(commandExit, [this] { _intro.complete(); })

public:
    SplashScreen screen() const { return _screen; }

    // These two finish when the user has closed the news or the tour. They throw a `CanceledError` if the window is
    // closed before that.
    Task<> playWhatsNew(Presentation& presentation, bool isFirstStart);
    Task<> playIntro(Presentation& presentation); // can be called only once
    void cancel();

    Q_SIGNAL void screenChanged();

private:
    void gotoScreen(SplashScreen screen);

    SplashScreen _screen = SplashScreen::Loading;
    Presentation* _presentation = nullptr; // null before playIntro()
    const TaskSource<> _intro;
    Subscription _tour;
};
