#pragma once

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

// The service that keeps the mailing list. Messages are queued and sent later.
class ICampaignService {
public:
    virtual ~ICampaignService() = default;

    virtual void identifyUser(const QString& userId, const CampaignUserInfo& info, bool doAddTags) = 0;
    virtual void aliasUser(const QString& newUserId, const QString& oldUserId) = 0;
    virtual void subscribeUser(const QString& userId) = 0;
    virtual void unsubscribeUser(const QString& userId) = 0;
};

// For a program that takes part in no campaign.
class SilentCampaignService : public ICampaignService {
public:
    void identifyUser(const QString&, const CampaignUserInfo&, bool) override { }
    void aliasUser(const QString&, const QString&) override { }
    void subscribeUser(const QString&) override { }
    void unsubscribeUser(const QString&) override { }
};
