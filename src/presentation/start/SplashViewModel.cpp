#include <presentation/start/SplashViewModel.h>

#include <context/analytics/ICampaign.h>

Task<> SplashViewModel::playWhatsNew(Presentation& presentation, bool isFirstStart)
{
    const auto self = sharedFrom(this);
    if (_intro.task().isDone())
        throw CanceledError(); // the window was closed while it was loading
    const auto news = makeShared<WhatsNewViewModel>(presentation, isFirstStart);
    setWhatsNewVM(news);
    const ScopedRelease ending([this] { setWhatsNewVM(nullptr); });
    co_await news->task();
}

Task<> SplashViewModel::playIntro(Presentation& presentation)
{
    const auto self = sharedFrom(this);
    Guard::isValid(!_presentation, QStringLiteral("Intro is already played."));
    _presentation = &presentation;
    const auto account = makeShared<AccountViewModel>(presentation);
    const auto tour = makeShared<WalkthroughViewModel>(presentation);
    co_await tour->activate();
    co_await account->activate();
    account->commandEditAuthorDetails.execute(); // so that the user can type immediately
    _tour = tour->closed.subscribe([this] { commandNext.execute(); });
    setAccountVM(account);
    setWalkthroughVM(tour);
    gotoScreen(SplashScreen::Welcome);
    co_await _intro.task();
}

void SplashViewModel::cancel()
{
    if (whatsNewVM())
        whatsNewVM()->commandCancel.execute();
    _intro.cancel();
}

void SplashViewModel::gotoScreen(SplashScreen screen)
{
    if (_intro.task().isDone())
        return;
    auto& campaign = _presentation->context.campaign();
    if (_screen == SplashScreen::Welcome)
        accountVM()->commandSubmitAuthorUpdate.execute(); // also updates the mailing list
    if (screen > SplashScreen::Walkthrough) {
        campaign.triggerUpdateCampaign();
        _intro.complete();
        return;
    }
    setProperty(_screen, screen, {"screen"});
}
