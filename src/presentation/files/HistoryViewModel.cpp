#include <presentation/files/HistoryViewModel.h>

#include <context/INotification.h>
#include <presentation/RunCommand.h>

HistoryViewModel::HistoryViewModel(Presentation& presentation) : _presentation(presentation)
{
    _option->setLabel(QStringLiteral("Clear All"));
    _option->setType(CommandType::Clear);
    _option->setCommand(&commandClear);
}

Task<> HistoryViewModel::onInitialize()
{
    _partsChanged =
        parts->items().changed.subscribe([this](const auto&) { commandClear.setIsEnabled(!parts->items().isEmpty()); });
    const auto show = [this](const auto& file) { return makeShared<FileViewModel>(_presentation, file, true); };
    _binding.emplace(_presentation.context.files().recentFiles(), *parts, show);
    return _binding->initialize();
}

Task<> HistoryViewModel::onDispose()
{
    _partsChanged.reset();
    _binding.reset();
    return parts->clearAndDisposeAll();
}

Task<> HistoryViewModel::clear()
{
    const auto self = sharedFrom(this);
    const bool isSure = co_await _presentation.context.notifications().confirm(QStringLiteral("Are you sure?"),
        QStringLiteral("You're about to clear all recent files. The files themselves will not be deleted."));
    if (!isSure)
        co_return;
    const std::function<Task<>()> work = [this]() -> Task<> { co_await _presentation.context.files().clearRecent(); };
    co_await runCommand(
        _presentation.context, *this, commandClear, QStringLiteral("Unable to clear the recent files"), work);
    commandClear.setIsEnabled(!parts->items().isEmpty());
}
