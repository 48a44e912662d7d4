#pragma once

#include <framework/Task.h>

#include <QString>

// What the user tells about themselves to those who write to them.
struct CampaignUserInfo {
    QString email;
    QString firstName;
    QString lastName;
    QString industry;
    QString company;
    bool isActivePen = false;
    bool hasCompletedWalkthrough = false;
};

// The service that keeps the mailing list. Messages are sent later; the tasks are done when they are safe on the disk.
class ICampaignService {
public:
    virtual ~ICampaignService() = default;

    virtual Task<> identifyUser(QString userId, CampaignUserInfo info, bool doAddTags) = 0;
    virtual Task<> aliasUser(QString newUserId, QString oldUserId) = 0;
    virtual Task<> subscribeUser(QString userId) = 0;
    virtual Task<> unsubscribeUser(QString userId) = 0;
};
