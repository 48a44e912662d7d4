#pragma once

#include <context/ControllerBase.h>
#include <context/settings/ISettings.h>

// The settings as one area of the program's state.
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
