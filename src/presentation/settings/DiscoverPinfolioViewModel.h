#pragma once

#include <context/INavigation.h>
#include <presentation/settings/SettingsPage.h>

// A page about another product of the same vendor.
class DiscoverPinfolioViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(DiscoverPinfolio, SettingsDiscoverPinfolio)
    COMMAND(commandOpen, [this] { _context.navigation().navigate(_link).forget(); }, false) // enabled if a link exists

public:
    explicit DiscoverPinfolioViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Discover Pinfolio"), QStringLiteral("PinfolioLogo")),
          _link(presentation.deployment.otherProduct)
    {
        commandOpen.setIsEnabled(!_link.isEmpty());
    }

private:
    const QUrl _link;
};
