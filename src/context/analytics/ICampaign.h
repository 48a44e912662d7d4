#pragma once

// Keeps the mailing list in step with what the user told about themselves.
class ICampaign {
public:
    virtual ~ICampaign() = default;

    virtual bool isSetUp() const = 0; // without a mailing list, nobody is told anything
    // After a change, or when there may have been one. Returns at once.
    virtual void triggerUpdateCampaign() = 0;
};
