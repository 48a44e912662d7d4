#pragma once

#include <presentation/settings/SettingsPage.h>

// Settings for logging, for the location of the settings and for organizations, and a command that resets settings.
class MiscViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Miscellaneous, SettingsMisc)
    SETTING(isFileLogEnabled)
    SETTING(useRoamingSettings)
    SETTING(isForceSaveAs)
    SETTING(isRecentFilesDisabled)
    Q_PROPERTY(bool isEnterprise READ isEnterprise CONSTANT)
    COMMAND(commandReset, [this] { reset().forget(); })

public:
    explicit MiscViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Other"), QStringLiteral("More"))
    {
    }

    bool isEnterprise() const { return _context.isSideLoaded(); } // not installed from a store

private:
    Task<> reset();
};
