#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <QString>
#include <source_location>
#include <utility>
#include <vector>

enum class SeverityLevel { Verbose = 0, Information = 1, Warning = 2, Error = 3, Critical = 4 };

// Additional key-value pairs of a log entry, in order.
using LogProperties = std::vector<std::pair<QString, QString>>;

// Service that records log entries. Called on the thread that logs, which may be any thread.
class ILoggingService {
public:
    virtual ~ILoggingService() = default;

    // Returns the lowest severity that the service records. The logger uses it only to avoid building an expensive
    // message, so `write` must also check the severity.
    virtual SeverityLevel minimumLevel() const = 0;

    virtual void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) = 0;
    // `isHandled` is false if no caller was able to handle the failure.
    virtual void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) = 0;
};

// Writes log entries to all attached services. Never throws: if a service fails, the others still get the entry. Can be
// called from any thread. Do not log secrets, because log entries may leave the device.
namespace Logger {

void attach(std::shared_ptr<ILoggingService> service);
void detach(const std::shared_ptr<ILoggingService>& service);
bool hasServices();

void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;
// Calls `message` only if a service records this severity, and only once.
void write(SeverityLevel level, const std::function<QString()>& message,
    const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;
void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo = {},
    const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;

QString levelName(SeverityLevel level); // as in the source code: "Warning"

// Formats an entry as one line, for services that write text: "Warning - File.cpp - open - Line:12 - text".
QString createMessage(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
    const std::source_location& caller);
QString createMessage(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>& properties, const std::source_location& caller);

// Removes stack trace lines without information from the text of an exception: bare addresses, and markers of rethrown
// exceptions.
QString cleanExceptionMessage(QString message);

} // namespace Logger
