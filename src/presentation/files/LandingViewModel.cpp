#include <presentation/files/LandingViewModel.h>

Task<> LandingViewModel::onInitialize()
{
    const auto show = [this](const auto& file) { return makeShared<FileViewModel>(_presentation, file, true); };
    _binding.emplace(_presentation.context.files().recentFiles(), *recentItems, show);
    return _binding->initialize();
}

Task<> LandingViewModel::onDispose()
{
    _binding.reset();
    return recentItems->clearAndDisposeAll();
}

Task<> LandingViewModel::open(File item)
{
    if (item)
        co_await _presentation.main.openFile(item->file());
}
