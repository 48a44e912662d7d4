#pragma once

#include <presentation/settings/SettingsPage.h>

// Another product of the same makers.
class DiscoverPinfolioViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(DiscoverPinfolio, SettingsDiscoverPinfolio)

public:
    explicit DiscoverPinfolioViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Discover Pinfolio"), QStringLiteral("PinfolioLogo"))
    {
    }
};
