#pragma once

#include <context/ControllerBase.h>
#include <context/DataCollection.h>
#include <context/tools/ITools.h>

// Stores the tools, favorites and signatures in files, and restores the current tool after a restart.
class ToolsController : public ControllerBase, public ITools {
    Observable<ITools, ToolPtr> _currentTool{this};
    const ObservableReadOnly<ITools, ToolPtr> _readOnlyCurrentTool{_currentTool};

public:
    using ControllerBase::ControllerBase;

    const ObservableReadOnly<ITools, ToolPtr>& currentTool() const override { return _readOnlyCurrentTool; }
    void selectTool(ToolPtr tool) override;
    ToolPtr selectTool(ToolType type) override;
    const std::vector<ToolPtr>& getTools() const override;
    void onPenUsed() override;

    const List<Tool>& getFavourites() const override;
    Task<ToolResponse> addFavourite(ToolPtr tool) override;
    Task<ToolResponse> addFavourite(ToolType type) override;
    Task<ToolResponse> addFavourite(
        ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color) override;
    Task<ContextResponse> moveFavourite(ToolPtr tool, int newIndex) override;
    Task<> removeFavourite(ToolPtr tool) override;

    const List<Signature>& signatures() const override;
    Task<ContextResponse> addSignature(std::shared_ptr<Signature> signature) override;
    Task<ContextResponse> removeSignature(std::shared_ptr<Signature> signature) override;

private:
    Task<> onInitialize() override;
    Task<> onSuspend() override;
    Task<> initializeTools();
    Task<> initializeFavourites();
    Task<> addFirstFavourites();
    void initializeCurrentTool();

    void setCurrentTool(ToolPtr tool);
    bool isPenAvailable() const;
    void enableTouchWithoutPen(const Tool& tool);

    // Created in `onInitialize`.
    std::optional<DataCollection<Tool>> _availableTools;
    std::optional<DataCollection<Tool>> _favouriteTools;
    std::optional<DataCollection<Signature>> _signatures;
    std::vector<Subscription> _toolChanges;
    Subscription _touchSettingChanged;
    bool _isPenDetected = false;
};
