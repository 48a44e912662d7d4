#pragma once

// Updates the mailing list with the details that the user has entered.
class ICampaign {
public:
    virtual ~ICampaign() = default;

    virtual bool isSetUp() const = 0; // false if there is no mailing list
    // Call it when the user's details may have changed. Returns immediately.
    virtual void triggerUpdateCampaign() = 0;
};
