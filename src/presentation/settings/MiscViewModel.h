#pragma once

#include <presentation/settings/SettingsPage.h>

// Where settings live, what whoever administers the device decides, and the way back to the beginning.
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

    bool isEnterprise() const { return _context.isSideLoaded(); } // the program came by another way than the store

private:
    Task<> reset();
};
