#include <presentation/settings/AboutViewModel.h>

QString AboutViewModel::versionInfo() const
{
    ISettings& settings = _context.settings();
    return settings.versionLastUsed().toString() + (_context.isBeta() ? QStringLiteral(" (Insider)") : QString())
        + QStringLiteral("\nQuillmark PDF\n") + settings.applicationId().toString(QUuid::WithoutBraces);
}
