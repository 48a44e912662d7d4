#include <presentation/settings/MiscViewModel.h>

#include <context/INotification.h>

Task<> MiscViewModel::reset()
{
    const auto self = sharedFrom(this);
    const auto title = QStringLiteral("Reset settings To default");
    INotification& notifications = _context.notifications();
    const bool isSure = co_await notifications.confirm(title,
        QStringLiteral("This will reset your application settings, your name and your favorite tools, are you sure you "
                       "wish to proceed?"));
    if (!isSure)
        co_return;
    co_await _context.settings().reset();
    co_await notifications.alert(
        title, QStringLiteral("Your settings have been reset, please restart the app"), SeverityLevel::Information);
}
