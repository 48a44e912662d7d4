#pragma once

#include <context/analytics/ICampaign.h>
#include <context/ControllerBase.h>
#include <framework/AsyncCapacitor.h>

// Sends the user's details to the campaign service. The user ID is a hash of the email address.
class CampaignController : public ControllerBase, public ICampaign {
public:
    using ControllerBase::ControllerBase;

    bool isSetUp() const override { return serviceFactory().createCampaignService() != nullptr; }
    void triggerUpdateCampaign() override;

    QString fromEmailToUserId(const QString& userEmail, int maxLength);

private:
    Task<> onSuspend() override;
    Task<> updateCampaign();

    AsyncCapacitor _throttler{true, std::chrono::seconds(15)};
    Task<> _lastUpdate = completedTask(); // latest update that may still be waiting; see `triggerUpdateCampaign`
};
