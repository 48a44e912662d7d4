#include <presentation/start/WalkthroughViewModel.h>

#include <context/analytics/ICampaign.h>

void WalkthroughViewModel::updateIndex(int index)
{
    constexpr int last = screenCount - 1;
    setScreenIndex(std::clamp(index, 0, last));
    commandPrevious.setIsEnabled(screenIndex() > 0 && screenIndex() < last);
    commandNext.setIsEnabled(screenIndex() < last);
    if (screenIndex() == last && _context.settings().userSeenWalkthrough.set(true))
        _context.campaign().triggerUpdateCampaign();
}

void WalkthroughViewModel::exit()
{
    const auto self = sharedFrom(this);
    closed();
    _main.commandShowWorkspace.execute();
}
