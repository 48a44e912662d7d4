#pragma once

#include <context/analytics/IAnalytics.h>
#include <context/ControllerBase.h>

class IAnalyticsService;

// Converts usage events to the strings that the analytics service expects.
class AnalyticsController : public ControllerBase, public IAnalytics {
public:
    using ControllerBase::ControllerBase;

    void trackScreen(const QString& name) override;
    void trackEvent(AnalyticsCategory category, const QString& action, const QString& label) override;
    void trackTiming(AnalyticsCategory category, const QString& variable, std::chrono::milliseconds time) override;
    void trackDocumentOpen(FileOpenMethod method) override;
    void trackToolSelection(const std::shared_ptr<Tool>& tool) override;
    Task<> flush() override;

private:
    Task<> onSuspend() override;

    // Returns the analytics service. The first call starts the session.
    IAnalyticsService& session();
    void describeDevice(IAnalyticsService& service);
    void describeVersion(IAnalyticsService& service);

    std::shared_ptr<IAnalyticsService> _session;
};
