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

// Further facts of a log entry, in their order.
using LogProperties = std::vector<std::pair<QString, QString>>;

// Somebody who records what the program logs. Called on the thread that logs, which may be any.
class ILoggingService {
public:
    virtual ~ILoggingService() = default;

    // The lowest level it wants; asked only for messages that take work to build.
    virtual SeverityLevel minimumLevel() const = 0;

    virtual void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) = 0;
    // `isHandled` is false for a failure that nobody was left to handle.
    virtual void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) = 0;
};

// The program's log: every entry goes to every service attached. Logging never throws; a service that fails loses its
// entry, the others get theirs. May be called from any thread. No secrets: what is logged may leave the device.
namespace Logger {

void attach(std::shared_ptr<ILoggingService> service);
void detach(const std::shared_ptr<ILoggingService>& service);
bool hasServices();

void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;
// The message is built once, and only if a service wants its level.
void write(SeverityLevel level, const std::function<QString()>& message,
    const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;
void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo = {},
    const std::optional<LogProperties>& properties = {},
    std::source_location caller = std::source_location::current()) noexcept;

// The line of an entry, for services that write text: "Warning - File.cpp - open - Line:12 - text".
QString createMessage(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
    const std::source_location& caller);
QString createMessage(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>& properties, const std::source_location& caller);

// A failure's text without the frames that say nothing: bare addresses, and the marks of a failure thrown on.
QString cleanExceptionMessage(QString message);

} // namespace Logger
