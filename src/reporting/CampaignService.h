#pragma once

#include <reporting/CampaignMessages.h>
#include <reporting/ReportQueue.h>
#include <services/ICampaignService.h>

#include <QUrl>

// Sends the user's identity and subscription to the mailing service.
class CampaignService : public ICampaignService {
public:
    // Throws if the key is empty. The context is part of all messages except those of `aliasUser`.
    CampaignService(const QUrl& address, const QString& writeKey, campaign::Context context);

    void open(const QString& path, const QUuid& installation) { _queue->open(path, installation); }
    Task<> flush(QDeadlineTimer end) { return _queue->flush(end); }

    Task<> identifyUser(QString userId, CampaignUserInfo info, bool doAddTags) override;
    Task<> aliasUser(QString newUserId, QString oldUserId) override;
    Task<> subscribeUser(QString userId) override
    {
        return track(std::move(userId), QStringLiteral("Resubscribe"), {});
    }
    Task<> unsubscribeUser(QString userId) override
    {
        return track(std::move(userId), QStringLiteral("Unsubscribe"), {});
    }

private:
    Task<> track(QString userId, QString eventName, campaign::TrackActionData data);
    Task<> send(QJsonObject message);

    const std::shared_ptr<ReportQueue> _queue;
    const campaign::Context _context;
};
