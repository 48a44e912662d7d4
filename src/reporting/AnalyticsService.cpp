#include <reporting/AnalyticsService.h>

#include <QDateTime>
#include <QNetworkRequest>
#include <reporting/PrivateTexts.h>

using namespace std::chrono_literals;

namespace {

constexpr auto dispatchPeriod = 5s;
constexpr auto sessionTimeout = 5min;
constexpr ReportQueue::Limits limits{.batchCount = 20, .batchSize = 16'000, .entrySize = 8'000, .capacity = 2'000};
constexpr int maxDescriptionLength = 150; // the service cuts off the rest

// Completes a queued hit, which has the form "TIME fields". Replaces the time with the age of the hit, because the
// service expects that.
QByteArray completeHit(const QByteArray& entry, const QByteArray& installation)
{
    const qsizetype space = entry.indexOf(' ');
    const qint64 age = QDateTime::currentMSecsSinceEpoch() - entry.left(space).toLongLong();
    return entry.mid(space + 1) + "&cid=" + installation + "&qt=" + QByteArray::number(std::max<qint64>(0, age));
}

ReportQueue::MakePost makePost(const QUrl& address)
{
    return [address](const QByteArrayList& batch, const QByteArray& installation) {
        QByteArrayList hits;
        for (const QByteArray& entry : batch)
            hits << completeHit(entry, installation);
        QNetworkRequest request(address.resolved(QUrl(QStringLiteral("/batch"))));
        request.setHeader(QNetworkRequest::ContentTypeHeader, QStringLiteral("text/plain"));
        return ReportQueue::Post{request, hits.join('\n')};
    };
}

QByteArray field(const QByteArray& name, const QString& value)
{
    return value.isEmpty() ? QByteArray() : '&' + name + '=' + QUrl::toPercentEncoding(value);
}

} // namespace

AnalyticsService::AnalyticsService(const QUrl& address, const QString& trackingId, const Program& program)
    : _queue(ReportQueue::create(limits, dispatchPeriod, makePost(address))),
      _commonFields("v=1" + field("tid", trackingId) + field("an", program.name) + field("av", program.version))
{
}

void AnalyticsService::startSession(const QString& id)
{
    const std::lock_guard guard(_lock);
    _userId = id;
    _session = QStringLiteral("start");
}

void AnalyticsService::endSession()
{
    const std::lock_guard guard(_lock);
    _session = QStringLiteral("end");
}

void AnalyticsService::setDimension(int index, const QString& value)
{
    const std::lock_guard guard(_lock);
    _customFields["cd" + QByteArray::number(index)] = value;
}

void AnalyticsService::setMetric(int index, qint64 value)
{
    const std::lock_guard guard(_lock);
    _customFields["cm" + QByteArray::number(index)] = QString::number(value);
}

void AnalyticsService::trackScreen(const QString& name)
{
    send(QStringLiteral("screenview"), {{"cd", name}});
}

void AnalyticsService::trackEvent(const QString& category, const QString& action, const QString& label)
{
    send(QStringLiteral("event"), {{"ec", category}, {"ea", action}, {"el", label}, {"ev", QStringLiteral("0")}});
}

void AnalyticsService::trackTiming(
    const QString& category, const QString& variable, std::chrono::milliseconds time, const QString& label)
{
    send(QStringLiteral("timing"),
        {{"utc", category}, {"utv", variable}, {"utt", QString::number(time.count())}, {"utl", label}});
}

void AnalyticsService::write(SeverityLevel level, const QString& message, const std::optional<LogProperties>&,
    const std::source_location& caller)
{
    if (level >= minimumLevel())
        sendFailure(Logger::createMessage(level, message, {}, caller), level == SeverityLevel::Critical);
}

void AnalyticsService::write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>&, const std::source_location& caller)
{
    sendFailure(Logger::createMessage(failure, isHandled, otherInfo, {}, caller), !isHandled);
}

void AnalyticsService::sendFailure(const QString& line, bool isFatal)
{
    const QString description = withoutPrivateTexts(line).left(maxDescriptionLength);
    send(QStringLiteral("exception"), {{"exd", description}, {"exf", isFatal ? "1" : "0"}});
}

void AnalyticsService::send(const QString& type, const Fields& fields)
{
    QByteArray hit = QByteArray::number(QDateTime::currentMSecsSinceEpoch()) + ' ' + _commonFields + field("t", type);
    for (const auto& [name, value] : fields)
        hit += field(name, value);
    const std::lock_guard guard(_lock);
    const auto now = std::chrono::steady_clock::now();
    if (_session.isEmpty() && !_userId.isEmpty() && now - _lastHit > sessionTimeout)
        _session = QStringLiteral("start");
    _lastHit = now;
    hit += field("uid", _userId) + field("sc", std::exchange(_session, QString()));
    for (const auto& [name, value] : _customFields)
        hit += field(name, value);
    _queue->add(hit).forget();
}
