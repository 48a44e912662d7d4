#pragma once

#include <framework/Task.h>

#include <chrono>

class IAnalyticsService {
public:
    virtual ~IAnalyticsService() = default;

    virtual void startSession(const QString& id) = 0;
    virtual void endSession() = 0;
    virtual void setDimension(int index, const QString& value) = 0;
    virtual void setMetric(int index, qint64 value) = 0;
    virtual void trackScreen(const QString& name) = 0;
    virtual void trackEvent(const QString& category, const QString& action, const QString& label = {}) = 0;
    virtual void trackTiming(const QString& category, const QString& variable, std::chrono::milliseconds time,
        const QString& label = {}) = 0;
    virtual Task<> flush() = 0; // finishes when all pending data is sent, or after a failure
};
