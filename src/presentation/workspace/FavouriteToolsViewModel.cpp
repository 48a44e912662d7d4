#include <presentation/workspace/FavouriteToolsViewModel.h>

#include <context/INotification.h>
#include <context/ITranslation.h>
#include <context/tools/ToolKind.h>

Task<> FavouriteToolsViewModel::onInitialize()
{
    const auto sameTool = [](const ToolPtr& tool) { return tool; };
    const auto moveFavourite = [this](int index, ToolPtr tool) -> Task<> {
        co_await _context.tools().moveFavourite(std::move(tool), index);
    };
    _binding.emplace(_context.tools().getFavourites(), tools, sameTool, moveFavourite, nullptr);
    _subscriptions.push_back(
        _context.tools().currentTool().changed.subscribe([this](auto&&...) { showCurrentTool(); }));
    showCurrentTool();

    auto& settings = _context.settings();
    const auto pad = [this](auto&&...) { notify({"isPadded"}); };
    _subscriptions.push_back(settings.favouritesToolboxSide.changed.subscribe(pad));
    _subscriptions.push_back(settings.isMainMenuPinned.changed.subscribe(pad));
    _subscriptions.push_back(settings.isSubMenuPinned.changed.subscribe(pad));
    return completedTask();
}

Task<> FavouriteToolsViewModel::onDispose()
{
    _subscriptions.clear();
    _binding.reset();
    return completedTask();
}

bool FavouriteToolsViewModel::isPadded() const
{
    const auto& settings = _context.settings();
    return settings.favouritesToolboxSide.value() == FavouritesToolBoxSide::Left && !settings.isMainMenuPinned.value()
        && !settings.isSubMenuPinned.value();
}

bool FavouriteToolsViewModel::hasThickness(const Tool* tool)
{
    return tool && ToolKind::has(tool->type, ToolKind::Sized);
}

bool FavouriteToolsViewModel::hasColor(const Tool* tool)
{
    return tool && ToolKind::has(tool->type, ToolKind::Coloured);
}

void FavouriteToolsViewModel::showCurrentTool()
{
    const ToolPtr tool = _context.tools().currentTool().value();
    setSelectedTool(tools.contains(tool) ? tool : nullptr);
}

// Executes a favorite that is an action, such as undo, and keeps the current tool. Selects any other favorite.
void FavouriteToolsViewModel::select(const ToolPtr& tool)
{
    if (!tool)
        return;
    switch (tool->type) {
    case ToolType::Undo:
        return _delegate.undo();
    case ToolType::Redo:
        return _delegate.redo();
    case ToolType::ImageInsertFromCamera:
        return _delegate.insertImageFromCamera();
    case ToolType::ImageInsertFromFile:
        return _delegate.insertImageFromFile();
    default:
        break;
    }
    try {
        _context.tools().selectTool(tool);
    } catch (...) {
        Logger::write(std::current_exception(), true,
            QStringLiteral("Unable to select this tool from favourites: %1")
                .arg(_context.translation().get(tool->type)));
    }
}

Task<> FavouriteToolsViewModel::remove(ToolPtr tool)
{
    const auto self = sharedFrom(this);
    if (tool)
        co_await _context.tools().removeFavourite(std::move(tool));
    showCurrentTool();
}

Task<> FavouriteToolsViewModel::add()
{
    const auto self = sharedFrom(this);
    const auto response = co_await _context.tools().addFavourite(_context.tools().currentTool().value());
    if (response.status == ContextResponseType::AlreadyExists)
        _context.notifications().notify(
            QStringLiteral("Favorite Tools"), QStringLiteral("This tool is already in your favorites."), {}, true);
    if (response.result)
        _context.tools().selectTool(response.result);
    showCurrentTool();
}

void FavouriteToolsViewModel::swapSides()
{
    using enum FavouritesToolBoxSide;
    auto& side = _context.settings().favouritesToolboxSide;
    side.set(side.value() == Left ? Right : Left);
}
