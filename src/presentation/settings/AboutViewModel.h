#pragma once

#include <presentation/settings/SettingsPage.h>

class AboutViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(About, SettingsAbout)
    Q_PROPERTY(QString versionInfo READ versionInfo CONSTANT)

public:
    explicit AboutViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("About"), QStringLiteral("Info"))
    {
    }

    QString versionInfo() const; // for support requests: version, program name and installation id
};
