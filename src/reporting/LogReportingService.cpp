#include <reporting/LogReportingService.h>

#include <QCoreApplication>
#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
#include <QNetworkRequest>
#include <QRegularExpression>
#include <QSysInfo>
#include <reporting/PrivateTexts.h>

using namespace std::chrono_literals;

namespace {

constexpr ReportQueue::Limits limits{.batchCount = 50, .batchSize = 500'000, .entrySize = 30'000, .capacity = 500};
constexpr int maxNameLength = 256; // characters of an event's name
constexpr int maxValueLength = 125; // characters of a property

QJsonObject device()
{
    const QString version = QCoreApplication::applicationVersion();
    return {{"sdkName", "quillmark.reporting"}, {"sdkVersion", version}, {"osName", QSysInfo::productType()},
        {"osVersion", QSysInfo::productVersion()}, {"locale", QLocale().name()},
        {"timeZoneOffset", QDateTime::currentDateTime().offsetFromUtc() / 60}, {"appVersion", version},
        {"appBuild", version}};
}

ReportQueue::MakePost makePost(const QUrl& address, const QByteArray& appSecret)
{
    return [address, appSecret](const QByteArrayList& batch, const QByteArray& installation) {
        QNetworkRequest request(address.resolved(QUrl(QStringLiteral("/logs?Api-Version=1.0.0"))));
        request.setHeader(QNetworkRequest::ContentTypeHeader, QStringLiteral("application/json"));
        request.setRawHeader("App-Secret", appSecret);
        request.setRawHeader("Install-ID", installation);
        return ReportQueue::Post{request, R"({"logs":[)" + batch.join(',') + "]}"};
    };
}

} // namespace

LogReportingService::LogReportingService(const QUrl& address, const QString& appSecret)
    : _queue(ReportQueue::create(limits, 10s, makePost(address, appSecret.toLatin1())))
{
}

void LogReportingService::write(SeverityLevel level, const QString& message,
    const std::optional<LogProperties>& properties, const std::source_location& caller)
{
    if (level >= minimumLevel())
        send(Logger::createMessage(level, message, {}, caller), Logger::levelName(level), properties);
}

void LogReportingService::write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>& properties, const std::source_location& caller)
{
    const auto severity = Logger::levelName(isHandled ? SeverityLevel::Error : SeverityLevel::Critical);
    send(Logger::createMessage(failure, isHandled, otherInfo, {}, caller), severity, properties);
}

void LogReportingService::send(
    const QString& line, const QString& severity, const std::optional<LogProperties>& properties)
{
    QJsonObject eventProperties;
    for (const auto& [key, value] : properties.value_or(LogProperties()))
        eventProperties[key] = withoutPrivateTexts(value).left(maxValueLength);
    eventProperties[u"SeverityLevel"] = severity;
    send({{"type", "event"}, {"name", withoutPrivateTexts(line).left(maxNameLength)}, {"properties", eventProperties}});
}

void LogReportingService::reportCrash(QString callStack)
{
    // Removes the folder at the start of each line, because the program or library may be in the user's home folder.
    static const QRegularExpression folder(QStringLiteral("^.*/"), QRegularExpression::MultilineOption);
    callStack.remove(folder);
    const QJsonObject exception{
        {"type", "Crash"}, {"message", callStack.section(u'\n', 0, 0)}, {"stackTrace", callStack}};
    send({{"type", "managedError"}, {"processId", 0}, {"processName", QCoreApplication::applicationName()},
        {"fatal", true}, {"exception", exception}});
}

void LogReportingService::send(QJsonObject log)
{
    log[u"id"] = QUuid::createUuid().toString(QUuid::WithoutBraces);
    log[u"timestamp"] = QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs);
    log[u"device"] = device();
    _queue->add(QJsonDocument(log).toJson(QJsonDocument::Compact)).forget();
}
