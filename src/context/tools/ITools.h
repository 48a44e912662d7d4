#pragma once

#include <context/ContextResponse.h>
#include <context/tools/Signature.h>
#include <context/tools/Tool.h>
#include <framework/ObservableCollection.h>
#include <framework/Task.h>

// Manages the available tools (one of each type), the favorite tools with their own properties, the signatures, and the
// current tool. Call it on the UI thread. All functions except `currentTool` and `onPenUsed` throw if the tools are not
// loaded yet.
class ITools {
public:
    using ToolPtr = std::shared_ptr<Tool>;
    using ToolResponse = ContextResponseWith<ToolPtr>;
    template <class T> using List = ReadOnlyObservableCollection<std::shared_ptr<T>>;

    virtual ~ITools() = default;

    // Null until the tools are loaded.
    virtual const ObservableReadOnly<ITools, ToolPtr>& currentTool() const = 0;
    // Selects one of the available tools or of the favorites.
    virtual void selectTool(ToolPtr tool) = 0;
    virtual ToolPtr selectTool(ToolType type) = 0;
    virtual const std::vector<ToolPtr>& getTools() const = 0;
    // Call it when a stylus is used. The first call selects the pen tool, unless the user has ever selected a tool.
    virtual void onPenUsed() = 0;

    virtual const List<Tool>& getFavourites() const = 0;
    // If the type has the trait `ToolKind::Unique` and is already among the favorites, returns `AlreadyExists` and the
    // existing tool. The last overload always adds a tool.
    virtual Task<ToolResponse> addFavourite(ToolPtr tool) = 0;
    virtual Task<ToolResponse> addFavourite(ToolType type) = 0;
    virtual Task<ToolResponse> addFavourite(
        ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color) = 0;
    virtual Task<ContextResponse> moveFavourite(ToolPtr tool, int newIndex) = 0;
    virtual Task<> removeFavourite(ToolPtr tool) = 0;

    virtual const List<Signature>& signatures() const = 0;
    virtual Task<ContextResponse> addSignature(std::shared_ptr<Signature> signature) = 0;
    virtual Task<ContextResponse> removeSignature(std::shared_ptr<Signature> signature) = 0;
};
