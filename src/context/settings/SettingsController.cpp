#include <context/settings/SettingsController.h>

SettingsController::SettingsController(IAppContext& context, IServiceFactory& serviceFactory,
    std::shared_ptr<SettingsStore> local, std::shared_ptr<SettingsStore> roaming)
    : ControllerBase(context, serviceFactory), ISettings(local, std::move(roaming))
{
    if (local->isIncomplete())
        timesLaunched.set(1); // 0 would mean a first start, which replaces the user's favorite tools
}

Task<> SettingsController::onInitialize()
{
    context().attachPostInitializer([this] {
        splitAuthor();
        return completedTask();
    });
    checkStores();
    return completedTask();
}

// Splits the author's name, which earlier versions kept in one setting, into first and last name.
void SettingsController::splitAuthor()
{
    constexpr auto key = "Author";
    const bool isLocal = hasValue(key, true);
    if (!isLocal && !hasValue(key, false))
        return;
    const QString author = getValue(key, QString(), isLocal).trimmed();
    if (author.isEmpty())
        return;
    clearValue(key, false);
    clearValue(key, true);
    setUserFirstName(author.section(' ', 0, 0));
    if (author.contains(' '))
        setUserLastName(author.section(' ', 1));
}

Task<> SettingsController::onReset()
{
    useRoamingSettings.set(false);
    std::ranges::for_each(resettable(), [this](const char* key) { forget(key); });
    // These are no longer used, but may contain the user's email address.
    for (const char* key : {"SubscribedToMailChimp", "SubscribedToUpdates", "SubscribedToUpdatesChanged",
             "UserEmailAddress", "UserEmailAddressChanged"})
        forget(key);
    return completedTask();
}
