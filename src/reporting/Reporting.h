#pragma once

#include <reporting/ReportQueue.h>
#include <services/ISystemService.h>

#include <QJsonObject>

class AnalyticsService;
class CampaignService;
class LogReportingService;

// Optional services that report crashes and usage to whoever packages the program. Without the address of a service,
// there is no client, no connection and no file.
//
//     const Reporting reporting(deployment);          // first of all, to receive the whole log
//     services.analyticsService = …reporting.analytics()…
//     reporting.begin(folder, installation);          // as soon as this process owns the data folder
class Reporting {
public:
    // `deployment` contains the objects below. Services whose address neither uses https nor is on this computer are
    // ignored.
    //     "Analytics": {"Address": …, "TrackingId": …}, "Log": {"Address": …, "AppSecret": …},
    //     "Campaign": {"Address": …, "WriteKey": …}
    explicit Reporting(const QJsonObject& deployment);
    ~Reporting();
    Reporting(const Reporting&) = delete;
    Reporting& operator=(const Reporting&) = delete;

    std::shared_ptr<AnalyticsService> analytics() const { return _analytics; } // null if disabled
    std::shared_ptr<CampaignService> campaign() const { return _campaign; }

    // Starts to send reports, including those that are still in the folder, and the crash of an earlier run.
    void begin(const QString& folder, const QUuid& installation) const;
    // Sends as many reports as possible in the given time. The rest is sent after the next start. Call it before the
    // program ends.
    Task<> flush(QDeadlineTimer end = ReportQueue::flushTimeout) const;

private:
    std::shared_ptr<AnalyticsService> _analytics;
    std::shared_ptr<LogReportingService> _log;
    std::shared_ptr<CampaignService> _campaign;
};
