#pragma once

#include <context/ControllerBase.h>
#include <context/settings/ISettings.h>

// Adds the initialization and the reset to `ISettings`.
class SettingsController : public ControllerBase, public ISettings {
public:
    SettingsController(IAppContext& context, IServiceFactory& serviceFactory, std::shared_ptr<SettingsStore> local,
        std::shared_ptr<SettingsStore> roaming);

    Task<> reset() override { return ControllerBase::reset(); }

private:
    Task<> onInitialize() override;
    Task<> onReset() override;

    void splitAuthor();
};
