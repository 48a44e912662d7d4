#include <framework/Errors.h>
#include <framework/Failures.h>
#include <framework/Logger.h>

#include <cxxabi.h>
#include <mutex>
#include <QRegularExpression>
#include <typeinfo>

namespace {

using Services = std::vector<std::shared_ptr<ILoggingService>>;

// Copy-on-write list, so that a logging thread can iterate over its snapshot without holding the mutex.
std::mutex servicesMutex;
std::shared_ptr<const Services> services = std::make_shared<Services>();

std::shared_ptr<const Services> currentServices()
{
    const std::lock_guard guard(servicesMutex);
    return services;
}

template <class F> void changeServices(F edit)
{
    const std::lock_guard guard(servicesMutex);
    auto copy = std::make_shared<Services>(*services);
    edit(*copy);
    services = std::move(copy);
}

template <class F> void forEachService(F write) noexcept
{
    const auto snapshot = currentServices();
    for (const auto& service : *snapshot) {
        try {
            write(*service);
        } catch (...) {
            // Ignored, because reporting the failure would use the log again.
        }
    }
}

// Extracts the function name from a full signature, as compilers provide it:
// returns "open" for "Task<bool> Files::open(QString)::(lambda)…".
QString memberName(const char* function)
{
    auto name = QString::fromUtf8(function);
    name.remove(QStringLiteral("(anonymous namespace)::")).remove(QStringLiteral("{anonymous}::"));
    int depth = 0;
    qsizetype end = name.size();
    qsizetype start = 0;
    for (qsizetype i = 0; i < name.size(); ++i) {
        const auto c = name[i];
        if (depth == 0 && c == u'(') {
            end = i;
            break;
        }
        if (depth == 0 && (c == u' ' || c == u':' || c == u'*' || c == u'&'))
            start = i + 1;
        depth += (c == u'<') - (c == u'>');
    }
    return name.sliced(start, end - start);
}

QString fileName(const char* path)
{
    return QString::fromUtf8(path).section(u'/', -1);
}

QString propertyText(const LogProperties& properties)
{
    QStringList pairs;
    for (const auto& [key, value] : properties)
        pairs << key + u':' + value;
    return pairs.join(QStringLiteral(", "));
}

QString typeName(const std::exception& error)
{
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(typeid(error).name(), nullptr, nullptr, &status), &std::free);
    return QString::fromUtf8(name ? name.get() : typeid(error).name());
}

// Returns the type and the message of the failure, and of its nested exceptions.
QString fullText(const std::exception_ptr& failure)
{
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        auto text = typeName(error) + QStringLiteral(": ") + failureText(failure);
        if (const auto* argument = dynamic_cast<const ArgumentError*>(&error); argument && !argument->name().isEmpty())
            text += QStringLiteral(" (%1)").arg(argument->name());
        if (const auto* nested = dynamic_cast<const std::nested_exception*>(&error); nested && nested->nested_ptr())
            text += QStringLiteral(" ---> ") + fullText(nested->nested_ptr());
        return text;
    } catch (...) {
        return failureText(failure);
    }
}

} // namespace

void Logger::attach(std::shared_ptr<ILoggingService> service)
{
    changeServices([&](Services& list) { list.push_back(std::move(service)); });
}

void Logger::detach(const std::shared_ptr<ILoggingService>& service)
{
    changeServices([&](Services& list) {
        if (const auto found = std::find(list.begin(), list.end(), service); found != list.end())
            list.erase(found);
    });
}

bool Logger::hasServices()
{
    return !currentServices()->empty();
}

void Logger::write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
    std::source_location caller) noexcept
{
    forEachService([&](ILoggingService& service) { service.write(level, message, properties, caller); });
}

void Logger::write(SeverityLevel level, const std::function<QString()>& message,
    const std::optional<LogProperties>& properties, std::source_location caller) noexcept
{
    std::optional<QString> text;
    forEachService([&](ILoggingService& service) {
        if (service.minimumLevel() > level)
            return;
        if (!text)
            text = message();
        service.write(level, *text, properties, caller);
    });
}

void Logger::write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>& properties, std::source_location caller) noexcept
{
    forEachService([&](ILoggingService& service) { service.write(failure, isHandled, otherInfo, properties, caller); });
}

QString Logger::levelName(SeverityLevel level)
{
    constexpr const char* names[] = {"Verbose", "Information", "Warning", "Error", "Critical"};
    return QString::fromLatin1(names[int(level)]);
}

QString Logger::createMessage(SeverityLevel level, const QString& message,
    const std::optional<LogProperties>& properties, const std::source_location& caller)
{
    // Joined instead of formatted with arg(), because a message may contain "%1".
    QStringList parts{levelName(level), fileName(caller.file_name()), memberName(caller.function_name()),
        QStringLiteral("Line:%1").arg(caller.line()), message};
    if (properties)
        parts << propertyText(*properties);
    return parts.join(QStringLiteral(" - "));
}

QString Logger::createMessage(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>& properties, const std::source_location& caller)
{
    auto text = cleanExceptionMessage(fullText(failure));
    if (!otherInfo.isNull())
        text.prepend(otherInfo + QStringLiteral(" - "));
    return createMessage(isHandled ? SeverityLevel::Error : SeverityLevel::Critical, text, properties, caller);
}

QString Logger::cleanExceptionMessage(QString message)
{
    static const QRegularExpression noise[] = {
        QRegularExpression(QStringLiteral(R"(\s*at [a-zA-Z0-9\.]+!<\s*BaseAddress\s*>\+0x[0-9a-fA-F]+)")),
        QRegularExpression(
            QStringLiteral(R"(\s*at System.Runtime\.ExceptionServices\.ExceptionDispatchInfo\.Throw\(\))")),
        QRegularExpression(
            QStringLiteral(R"(\s*---\s*End of stack trace from previous location where exception was thrown\s*---)")),
        QRegularExpression(QStringLiteral(R"(\s*Exception_EndOfInnerExceptionStack)")),
    };
    for (const auto& pattern : noise)
        message.remove(pattern);
    return message.trimmed();
}
