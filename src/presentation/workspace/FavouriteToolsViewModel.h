#pragma once

#include <context/tools/ITools.h>
#include <framework/CollectionBindingTwoWayAsync.h>
#include <presentation/Presentation.h>
#include <presentation/workspace/IFavouriteToolsVMDelegate.h>

// The strip of the user's favourite tools. The tools controller owns the list and knows the tool in hand: this shows
// both, and passes on what the user does to them.
class FavouriteToolsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(FavouriteTools)
    LIST(std::shared_ptr<Tool>, tools) // the user moves them here
    OBJECT_PROPERTY(Tool, selectedTool, setSelectedTool) // null while the tool in hand is no favourite
    Q_PROPERTY(bool isPadded READ isPadded NOTIFY isPaddedChanged) // the menu's strip lies where this one would
    COMMAND_WITH(std::shared_ptr<Tool>, commandSelect, [this](const auto& tool) { select(tool); })
    COMMAND_WITH(std::shared_ptr<Tool>, commandRemove, [this](const auto& tool) { remove(tool).forget(); })
    COMMAND(commandAdd, [this] { add().forget(); }) // the tool in hand
    COMMAND(commandSwapSides, [this] { swapSides(); })

public:
    FavouriteToolsViewModel(Presentation& presentation, IFavouriteToolsVMDelegate& delegate)
        : _context(presentation.context), _delegate(delegate)
    {
    }

    bool isPadded() const;
    Q_INVOKABLE static bool hasThickness(const Tool* tool);
    Q_INVOKABLE static bool hasColor(const Tool* tool);

    Q_SIGNAL void isPaddedChanged();

private:
    using ToolPtr = std::shared_ptr<Tool>;

    Task<> onInitialize() override;
    Task<> onDispose() override;

    void showCurrentTool();
    void select(const ToolPtr& tool);
    Task<> remove(ToolPtr tool);
    Task<> add();
    void swapSides();

    IAppContext& _context;
    IFavouriteToolsVMDelegate& _delegate;
    std::optional<CollectionBindingTwoWayAsync<ToolPtr, ToolPtr>> _binding;
    std::vector<Subscription> _subscriptions;
};
