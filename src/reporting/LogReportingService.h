#pragma once

#include <framework/Logger.h>
#include <reporting/ReportQueue.h>

#include <QUrl>

// Reports warnings and errors from the log, and crashes of earlier runs. Thread-safe. Entries stay in memory until
// `open` is called.
class LogReportingService : public ILoggingService {
public:
    // `appSecret` identifies this program to the service.
    LogReportingService(const QUrl& address, const QString& appSecret);

    void open(const QString& path, const QUuid& installation) { _queue->open(path, installation); }
    Task<> flush(QDeadlineTimer end) { return _queue->flush(end); }

    void reportCrash(QString callStack);

    SeverityLevel minimumLevel() const override { return SeverityLevel::Warning; }
    void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) override;
    void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) override;

private:
    void send(const QString& line, const QString& severity, const std::optional<LogProperties>& properties);
    void send(QJsonObject log);

    const std::shared_ptr<ReportQueue> _queue;
};
