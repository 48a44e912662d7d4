#pragma once

#include <framework/IAnalyticsService.h>
#include <framework/Logger.h>
#include <reporting/ReportQueue.h>

#include <map>
#include <mutex>
#include <QUrl>

// Reports how the program is used, and where it fails. Each hit is a line of the Measurement Protocol, version 1.
// Thread-safe.
class AnalyticsService : public IAnalyticsService, public ILoggingService {
public:
    struct Program {
        QString name;
        QString version;
    };

    // Hits are sent to `address`, and counted there under `trackingId`.
    AnalyticsService(const QUrl& address, const QString& trackingId, const Program& program);

    void open(const QString& path, const QUuid& installation) { _queue->open(path, installation); }

    void startSession(const QString& id) override;
    void endSession() override;
    void setDimension(int index, const QString& value) override;
    void setMetric(int index, qint64 value) override;
    void trackScreen(const QString& name) override;
    void trackEvent(const QString& category, const QString& action, const QString& label) override;
    void trackTiming(const QString& category, const QString& variable, std::chrono::milliseconds time,
        const QString& label) override;
    Task<> flush() override { return _queue->flush(); }
    Task<> flush(QDeadlineTimer end) { return _queue->flush(end); }

    SeverityLevel minimumLevel() const override { return SeverityLevel::Warning; }
    void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) override;
    void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) override;

private:
    using Fields = std::vector<std::pair<const char*, QString>>;

    void send(const QString& type, const Fields& fields);
    void sendFailure(const QString& line, bool isFatal);

    const std::shared_ptr<ReportQueue> _queue;
    const QByteArray _commonFields;

    std::mutex _lock;
    QString _userId;
    QString _session; // "start" or "end", if the next hit starts or ends a session
    std::map<QByteArray, QString> _customFields; // dimensions and metrics
    std::chrono::steady_clock::time_point _lastHit;
};
