#pragma once

#include <framework/Logger.h>
#include <reporting/ReportQueue.h>

#include <QUrl>

// Sends what the log says from warnings on, and the crashes of earlier runs. Called from any thread. It may be there
// before anything else is: entries wait in memory then.
class LogReportingService : public ILoggingService {
public:
    // The secret tells the service which program this is.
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
