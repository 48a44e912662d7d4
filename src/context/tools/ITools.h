#pragma once

#include <context/ContextResponse.h>
#include <context/tools/Signature.h>
#include <context/tools/Tool.h>
#include <framework/ObservableCollectionX.h>
#include <framework/Task.h>

// The user's tools: one of each type, favourites with properties of their own, signatures, and the tool in hand. Called
// on the UI thread. What concerns tools waits until the program has started.
class ITools {
public:
    using ToolPtr = std::shared_ptr<Tool>;
    using ToolResponse = ContextResponseWith<ToolPtr>;
    template <class T> using List = ReadOnlyObservableCollection<std::shared_ptr<T>>;

    virtual ~ITools() = default;

    // Null until the program has started.
    virtual const ObservableReadOnly<ITools, ToolPtr>& currentTool() const = 0;
    // One of the available tools or of the favourites.
    virtual void selectTool(ToolPtr tool) = 0;
    virtual ToolPtr selectTool(ToolType type) = 0;
    virtual const std::vector<ToolPtr>& getTools() const = 0;
    // A pen is at work, maybe for the first time: then it writes at once, unless another tool was chosen.
    virtual void noticePen() = 0;

    virtual const List<Tool>& getFavourites() const = 0;
    // Of some types one is enough: then the answer is `AlreadyExists`, with that one. The last form always adds.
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
