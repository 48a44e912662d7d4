#include <framework/DebugAnalyticsService.h>
#include <framework/Debugging.h>

namespace {

QString labelPart(const QString& label)
{
    return label.isEmpty() ? QString() : QStringLiteral(" / ") + label;
}

} // namespace

void DebugAnalyticsService::startSession(const QString& id)
{
    print(QStringLiteral("StartSession: ") + id);
}

void DebugAnalyticsService::endSession()
{
    print(QStringLiteral("EndSession"));
}

void DebugAnalyticsService::setDimension(int index, const QString& value)
{
    print(QStringLiteral("SetDimension [%1] = \"%2\"").arg(QString::number(index), value));
}

void DebugAnalyticsService::setMetric(int index, qint64 value)
{
    print(QStringLiteral("SetMetric [%1] = %2").arg(index).arg(value));
}

void DebugAnalyticsService::trackScreen(const QString& name)
{
    print(QStringLiteral("TrackScreen: ") + name);
}

void DebugAnalyticsService::trackEvent(const QString& category, const QString& action, const QString& label)
{
    print(QStringLiteral("TrackEvent: %1 / %2%3").arg(category, action, labelPart(label)));
}

void DebugAnalyticsService::trackTiming(
    const QString& category, const QString& variable, std::chrono::milliseconds time, const QString& label)
{
    print(QStringLiteral("TrackTiming: %1 / %2 / %3ms%4")
            .arg(category, variable, QString::number(time.count()), labelPart(label)));
}

Task<> DebugAnalyticsService::flush()
{
    print(QStringLiteral("Flush"));
    return completedTask();
}

void DebugAnalyticsService::write(SeverityLevel level, const QString& message, const std::optional<LogProperties>&,
    const std::source_location& caller)
{
    if (level >= _minimum)
        print(Logger::createMessage(level, message, {}, caller));
}

void DebugAnalyticsService::write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>&, const std::source_location& caller)
{
    print(Logger::createMessage(failure, isHandled, otherInfo, {}, caller));
}

void DebugAnalyticsService::print(const QString& line) const
{
    if (isEnabled)
        Debugging::write(line);
}
