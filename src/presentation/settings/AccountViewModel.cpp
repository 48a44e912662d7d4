#include <presentation/settings/AccountViewModel.h>

#include <context/analytics/ICampaign.h>

bool AccountViewModel::isSentToCampaign() const
{
    return _context.campaign().isSetUp();
}

QStringList AccountViewModel::industries()
{
    return {QStringLiteral("Education"), QStringLiteral("Information Technology"), QStringLiteral("Architecture"),
        QStringLiteral("Engineering"), QStringLiteral("Construction"), QStringLiteral("Utilities"),
        QStringLiteral("Finance"), QStringLiteral("Legal"), QStringLiteral("Other")};
}

Task<> AccountViewModel::onActivate()
{
    load();
    return completedTask();
}

void AccountViewModel::load()
{
    const ISettings& settings = _context.settings();
    setIsAuthorFormEditable(false);
    setFirstName(settings.userFirstName());
    setLastName(settings.userLastName());
    setEmail(settings.userEmail.value());
    setCompany(settings.userCompany.value());
    setIndustry(settings.userIndustry.value());
    setRequestUpdates(settings.userIsSubscribed.value());
}

void AccountViewModel::submit()
{
    ISettings& settings = _context.settings();
    setIsAuthorFormEditable(false);
    settings.setUserFirstName(firstName());
    settings.setUserLastName(lastName());
    settings.userEmail.set(email());
    settings.userCompany.set(company());
    settings.userIndustry.set(industry());
    settings.userIsSubscribed.set(requestUpdates());
    settings.userIsSubscribedChanged.set(true);
    _context.campaign().triggerUpdateCampaign();
}
