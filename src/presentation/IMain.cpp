#include <presentation/IMain.h>

void IMain::toggleFavourites()
{
    toggleFavourites(!areFavouritesVisible());
}

bool IMain::areFavouritesVisible() const
{
    using enum FavouriteToolsVisibility;
    const auto visibility = favouritesVisibility.value();
    return visibility == LeftVisible || visibility == RightVisible;
}

const std::vector<PaperSize>& IMain::pageSizes()
{
    using enum PageType;
    static const std::vector<PaperSize> sizes{PaperSize(A0), PaperSize(A1), PaperSize(A2), PaperSize(A3), PaperSize(A4),
        PaperSize(A5), PaperSize(B0), PaperSize(B1), PaperSize(B2), PaperSize(B3), PaperSize(B4), PaperSize(B5),
        PaperSize(USLegal), PaperSize(USLetter)};
    return sizes;
}

const std::vector<ColorOption>& IMain::colorOptions()
{
    using enum ColorOption::Type;
    static const std::vector<ColorOption> options{
        {"White", 0xFFFFFFFF, Color},
        {"Grid Paper", 0xFFADD8E6, Pattern},
        {"Light Gray", 0xFFE0E0E0, Color},
        {"Dark Gray", 0xFFAAAAAA, Color},
        {"Charcoal", 0xFF363636, Color},
        {"Black", 0xFF000000, Color},
        {"Beige", 0xFFF5F5DC, Color},
        {"Vintage Paper", 0xFFEAE2CF, Color},
        {"Butter Paper", 0xFFF5EBC4, Color},
        {"Brown Bag", 0xFFB29772, Color},
        {"Custom Color", 0x00000000, CustomColor},
    };
    return options;
}

const std::vector<PageOverlayMode>& IMain::pageGridModes()
{
    using enum PageOverlayMode;
    static const std::vector modes{None, Notebook, GreggRuled, PitmanRuled, GridLightBlueOneEighthInch,
        GridLightBlueOneQuarterInch, GridLightBlueOneHalfCentimeter, GridLightBlueOneCentimeter, GridEngineering,
        IsometricLightBlueOneHalfInch, IsometricLightBlueOneCentimeter};
    return modes;
}
