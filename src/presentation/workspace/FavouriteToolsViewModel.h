#pragma once

#include <context/tools/ITools.h>
#include <framework/CollectionBindingTwoWayAsync.h>
#include <presentation/Presentation.h>
#include <presentation/workspace/IFavouriteToolsVMDelegate.h>

// The strip of favorite tools. The tools controller owns their list and the current tool. This view model shows both,
// and forwards the user's changes.
class FavouriteToolsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(FavouriteTools)
    LIST(std::shared_ptr<Tool>, tools) // the view can move tools; the new order is then saved
    OBJECT_PROPERTY(Tool, selectedTool, setSelectedTool) // null if the current tool is not a favorite
    Q_PROPERTY(bool isPadded READ isPadded NOTIFY isPaddedChanged) // leaves room for the buttons of the main menu
    COMMAND_WITH(std::shared_ptr<Tool>, commandSelect, [this](const auto& tool) { select(tool); })
    COMMAND_WITH(std::shared_ptr<Tool>, commandRemove, [this](const auto& tool) { remove(tool).forget(); })
    COMMAND(commandAdd, [this] { add().forget(); }) // adds the current tool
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
