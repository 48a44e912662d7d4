#pragma once

#include <context/tools/Tool.h>
#include <framework/Task.h>

#include <chrono>

enum class AnalyticsCategory { App = 0, Navigation = 1, Workspace = 2, Document = 3 };

enum class FileOpenMethod { Unknown = 0, Pinned = 1, Desktop = 2, ShareTarget = 3, PinnedFolder = 4, RecentFile = 5 };

// Records usage statistics. Call it on the UI thread. The `track` functions do not wait for the service and do not
// throw.
class IAnalytics {
public:
    virtual ~IAnalytics() = default;

    virtual void trackScreen(const QString& name) = 0;
    virtual void trackEvent(AnalyticsCategory category, const QString& action, const QString& label = {}) = 0;
    virtual void trackTiming(AnalyticsCategory category, const QString& variable, std::chrono::milliseconds time) = 0;
    virtual void trackDocumentOpen(FileOpenMethod method) = 0;
    virtual void trackToolSelection(const std::shared_ptr<Tool>& tool) = 0;

    virtual Task<> flush() = 0; // finishes when all pending events are sent
};
