#pragma once

#include <context/tools/Tool.h>
#include <framework/Task.h>

#include <chrono>

enum class AnalyticsCategory { App = 0, Navigation = 1, Workspace = 2, Document = 3 };

// The way by which the user came to a document.
enum class FileOpenMethod { Unknown = 0, Pinned = 1, Desktop = 2, ShareTarget = 3, PinnedFolder = 4, RecentFile = 5 };

// Counts how the program is used. Called on the UI thread; nobody waits for it, and it fails nobody.
class IAnalytics {
public:
    virtual ~IAnalytics() = default;

    virtual void trackScreen(const QString& name) = 0;
    virtual void trackEvent(AnalyticsCategory category, const QString& action, const QString& label = {}) = 0;
    virtual void trackTiming(AnalyticsCategory category, const QString& variable, std::chrono::milliseconds time) = 0;
    virtual void trackDocumentOpen(FileOpenMethod method) = 0;
    virtual void trackToolSelection(const std::shared_ptr<Tool>& tool) = 0;

    virtual Task<> flush() = 0; // done once everything pending is sent
};
