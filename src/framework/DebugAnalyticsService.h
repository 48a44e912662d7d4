#pragma once

#include <framework/IAnalyticsService.h>
#include <framework/Logger.h>

// Prints usage statistics and log entries for developers. Release builds print nothing.
class DebugAnalyticsService : public IAnalyticsService, public ILoggingService {
public:
    explicit DebugAnalyticsService(bool enabled = true, SeverityLevel minimum = SeverityLevel::Verbose)
        : isEnabled(enabled), _minimum(minimum)
    {
    }

    std::atomic<bool> isEnabled;

    void startSession(const QString& id) override;
    void endSession() override;
    void setDimension(int index, const QString& value) override;
    void setMetric(int index, qint64 value) override;
    void trackScreen(const QString& name) override;
    void trackEvent(const QString& category, const QString& action, const QString& label) override;
    void trackTiming(const QString& category, const QString& variable, std::chrono::milliseconds time,
        const QString& label) override;
    Task<> flush() override;

    SeverityLevel minimumLevel() const override { return _minimum; }
    void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) override;
    void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) override;

private:
    void print(const QString& line) const;

    const SeverityLevel _minimum;
};
