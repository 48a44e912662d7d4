#pragma once

#include <reporting/ReportQueue.h>
#include <services/ISystemService.h>

#include <QJsonObject>

class AnalyticsService;
class CampaignService;
class LogReportingService;

// The services that whoever ships the program may have set up, to learn of crashes and of how it is used. For those
// that have no address there is no client, no connection and no file.
//
//     const Reporting reporting(deployment);          // first of all: from here on the log is listened to
//     services.analyticsService = …reporting.analytics()…
//     reporting.begin(folder, installation);          // as soon as the data folder is this process's own
class Reporting {
public:
    // Addresses are `https`, or of this machine; others count as none.
    //     "Analytics": {"Address": …, "TrackingId": …}, "Log": {"Address": …, "AppSecret": …},
    //     "Campaign": {"Address": …, "WriteKey": …}
    explicit Reporting(const QJsonObject& deployment);
    ~Reporting();
    Reporting(const Reporting&) = delete;
    Reporting& operator=(const Reporting&) = delete;

    std::shared_ptr<AnalyticsService> analytics() const { return _analytics; } // null: nobody counts
    std::shared_ptr<CampaignService> campaign() const { return _campaign; }

    // What waits in the folder is sent from then on, and so is the crash of an earlier run.
    void begin(const QString& folder, const QUuid& installation) const;
    // Before the program ends: sends what it can until then. The rest waits for the next start.
    Task<> flush(QDeadlineTimer end = ReportQueue::longestFlush) const;

private:
    std::shared_ptr<AnalyticsService> _analytics;
    std::shared_ptr<LogReportingService> _log;
    std::shared_ptr<CampaignService> _campaign;
};
