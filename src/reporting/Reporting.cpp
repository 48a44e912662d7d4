#include <reporting/Reporting.h>

#include <QCoreApplication>
#include <QDir>
#include <QHostAddress>
#include <reporting/AnalyticsService.h>
#include <reporting/CampaignService.h>
#include <reporting/CrashHandler.h>
#include <reporting/LogReportingService.h>

namespace {

// Whether the address uses https or is on this computer, so that reports cannot be intercepted.
bool isSecure(const QUrl& address)
{
    if (address.scheme() == u"https")
        return !address.host().isEmpty();
    return address.scheme() == u"http" && (address.host() == u"localhost" || QHostAddress(address.host()).isLoopback());
}

// Returns the client of a service, or null if the address is not secure or the key is missing.
template <class T, class... A>
std::shared_ptr<T> create(const QJsonObject& service, QStringView keyName, A&&... arguments)
{
    const QUrl address(service[u"Address"].toString(), QUrl::StrictMode);
    const QString key = service[keyName].toString();
    if (!isSecure(address) || key.isEmpty())
        return nullptr;
    return std::make_shared<T>(address, key, std::forward<A>(arguments)...);
}

} // namespace

Reporting::Reporting(const QJsonObject& deployment)
{
    const QString name = QCoreApplication::applicationName();
    const QString version = QCoreApplication::applicationVersion();
    campaign::Context context;
    context.app = {name, version, version};
    _log = create<LogReportingService>(deployment[u"Log"].toObject(), u"AppSecret");
    _analytics = create<AnalyticsService>(
        deployment[u"Analytics"].toObject(), u"TrackingId", AnalyticsService::Program{name, version});
    _campaign = create<CampaignService>(deployment[u"Campaign"].toObject(), u"WriteKey", context);
    if (_log)
        Logger::attach(_log);
    if (_analytics)
        Logger::attach(_analytics);
}

Reporting::~Reporting()
{
    Logger::detach(_log);
    Logger::detach(_analytics);
}

void Reporting::begin(const QString& folder, const QUuid& installation) const
{
    if (!_analytics && !_log && !_campaign)
        return;
    const QDir reports(folder + QStringLiteral("/Reports"));
    reports.mkpath(QStringLiteral("."));
    if (_log) {
        _log->open(reports.filePath(QStringLiteral("Log")), installation);
        if (const QString crash = handleCrashes(reports.filePath(QStringLiteral("Crash"))); !crash.isEmpty())
            _log->reportCrash(crash);
    }
    if (_analytics)
        _analytics->open(reports.filePath(QStringLiteral("Usage")), installation);
    if (_campaign)
        _campaign->open(reports.filePath(QStringLiteral("Campaign")), installation);
}

Task<> Reporting::flush(QDeadlineTimer end) const
{
    std::vector<Task<>> flushes;
    if (_log)
        flushes.push_back(_log->flush(end));
    if (_analytics)
        flushes.push_back(_analytics->flush(end));
    if (_campaign)
        flushes.push_back(_campaign->flush(end));
    return all(std::move(flushes));
}
