#pragma once

#include <framework/Event.h>
#include <framework/Task.h>
#include <services/IHands.h>

#include <functional>

class IAnalytics;
class ICampaign;
class IDocuments;
class IFiles;
class INavigation;
class INotification;
class ISettings;
class ISystemInfo;
class ITools;
class ITranslation;

// The state of the whole program, as its controllers and view models see it. Lives as long as the process, on the UI
// thread.
class IAppContext {
public:
    virtual ~IAppContext() = default;

    virtual bool isInitialized() const = 0; // true as soon as the initialisation has begun
    virtual bool isTouchEnabled() const = 0;

    virtual IFiles& files() = 0;
    virtual IAnalytics& analytics() = 0;
    virtual ISettings& settings() = 0;
    virtual ITranslation& translation() = 0;
    virtual INotification& notifications() = 0;
    virtual INavigation& navigation() = 0;
    virtual ITools& tools() = 0;
    virtual IDocuments& documents() = 0;
    virtual ICampaign& campaign() = 0;
    virtual ISystemInfo& systemInfo() = 0;
    virtual const IHands& hands() const = 0;

    // How the program came to this device.
    virtual bool isSideLoaded() const = 0;
    virtual bool isPreInstalled() const = 0;
    virtual bool isBeta() const = 0;

    Event<> resetRequested; // before anything is reset

    // Work for the start, right before the controllers load their data, or after the last of them has.
    using Initializer = std::function<Task<>()>;
    virtual void attachPreInitializer(Initializer initializer) = 0;
    virtual void attachPostInitializer(Initializer initializer) = 0;

    virtual Task<> suspend() = 0; // done once nothing would be lost if the process ended
    virtual Task<> reset() = 0;
};
