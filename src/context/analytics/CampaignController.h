#pragma once

#include <context/analytics/ICampaign.h>
#include <context/ControllerBase.h>
#include <framework/AsyncCapacitor.h>

// Tells the campaign service who the user is, under an id that is made from the mail address but does not show it.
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
    Task<> _lastUpdate = completedTask(); // the one that waits for its turn, if there is one
};
