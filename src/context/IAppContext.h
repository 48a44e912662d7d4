#pragma once

#include <framework/Event.h>
#include <framework/Task.h>
#include <services/IUserActivity.h>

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

// Application state, for controllers and view models. Lives on the UI thread until the process ends.
class IAppContext {
public:
    virtual ~IAppContext() = default;

    virtual bool isInitialized() const = 0; // already true while the controllers load their data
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
    virtual const IUserActivity& userActivity() const = 0;

    virtual bool isSideLoaded() const = 0;
    virtual bool isPreInstalled() const = 0;
    virtual bool isBeta() const = 0;

    Event<> resetRequested; // called before anything is reset

    using Initializer = std::function<Task<>()>;
    // Add a task that runs during startup: before (`Pre`) or after (`Post`) the controllers load their data.
    virtual void attachPreInitializer(Initializer initializer) = 0;
    virtual void attachPostInitializer(Initializer initializer) = 0;

    virtual Task<> suspend() = 0; // finishes when all data is stored, so that the process can end
    virtual Task<> reset() = 0;
};
