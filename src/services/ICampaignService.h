#pragma once

#include <framework/Task.h>

#include <QString>

// Details that the user enters to receive news by e-mail.
struct CampaignUserInfo {
    QString email;
    QString firstName;
    QString lastName;
    QString industry;
    QString company;
    bool isActivePen = false;
    bool hasCompletedWalkthrough = false;
};

// Manages subscriptions to the mailing list. The tasks finish when the request is queued; it is sent later.
class ICampaignService {
public:
    virtual ~ICampaignService() = default;

    virtual Task<> identifyUser(QString userId, CampaignUserInfo info, bool doAddTags) = 0;
    virtual Task<> aliasUser(QString newUserId, QString oldUserId) = 0;
    virtual Task<> subscribeUser(QString userId) = 0;
    virtual Task<> unsubscribeUser(QString userId) = 0;
};
