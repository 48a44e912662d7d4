#include <presentation/settings/SettingsViewModel.h>

#include <framework/Logger.h>
#include <framework/Memory.h>
#include <presentation/settings/AboutViewModel.h>
#include <presentation/settings/AccountViewModel.h>
#include <presentation/settings/AnnotationViewModel.h>
#include <presentation/settings/DiscoverPinfolioViewModel.h>
#include <presentation/settings/HelpViewModel.h>
#include <presentation/settings/MiscViewModel.h>
#include <presentation/settings/SettingsLayoutViewModel.h>
#include <presentation/settings/TouchVM.h>

Task<> SettingsViewModel::onInitialize()
{
    std::vector<std::shared_ptr<SettingsPage>> pages{makeShared<SettingsLayoutViewModel>(_presentation),
        makeShared<AccountViewModel>(_presentation), makeShared<AnnotationViewModel>(_presentation)};
    if (_presentation.context.isTouchEnabled())
        pages.push_back(makeShared<TouchVM>(_presentation));
    pages.push_back(makeShared<MiscViewModel>(_presentation));
    pages.push_back(makeShared<HelpViewModel>(_presentation));
    pages.push_back(makeShared<AboutViewModel>(_presentation));
    pages.push_back(makeShared<DiscoverPinfolioViewModel>(_presentation));
    co_await parts->add(std::move(pages));
    parts->selectedIndex.set(0);
}

void SettingsViewModel::activatePart(ViewType type)
{
    const auto& pages = parts->items();
    const auto found = std::ranges::find(pages, int(type), [](const auto& page) { return page->id(); });
    if (found != pages.end())
        parts->selectedItem.set(*found);
}

// Returns unused memory to the system, for examining the memory usage. Works only if the author name is
// `Deployment::debugAuthorName`.
void SettingsViewModel::collectGarbage() const
{
    if (_presentation.context.settings().currentAuthor() != _presentation.deployment.debugAuthorName)
        return;
    Logger::write(SeverityLevel::Information, QStringLiteral("OnDebugGarbageCollect"));
    returnFreeMemory();
}
