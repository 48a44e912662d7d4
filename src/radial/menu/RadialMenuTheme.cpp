#include <radial/menu/RadialMenuTheme.h>

#include <context/IAppContext.h>

const RadialMenuTheme& ThemeController::original()
{
    static const RadialMenuTheme theme{.outerBackground = "#383739",
        .outerForeground = Qt::white,
        .outerHover = "#466666",
        .outerDivider = "#69676b",
        .outerBorder = Qt::black,
        .innerBackground = Qt::white,
        .innerLogo = Qt::black,
        .iconForeground = Qt::black,
        .collapsedBackground = "#608b8b",
        .collapsedForeground = Qt::white,
        .collapsedBorder = Qt::black};
    return theme;
}

const RadialMenuTheme& ThemeController::beta()
{
    static const RadialMenuTheme theme{.outerBackground = "#f2f2f2",
        .outerForeground = "#c2c2c2",
        .outerHover = "#466666",
        .outerDivider = "#c2c2c2",
        .outerBorder = Qt::transparent,
        .innerBackground = Qt::white,
        .innerLogo = "#505a6b",
        .iconForeground = Qt::black,
        .collapsedBackground = "#505a6b",
        .collapsedForeground = Qt::white,
        .collapsedBorder = Qt::white};
    return theme;
}

const RadialMenuTheme& ThemeController::current(const IAppContext& context)
{
    return context.isBeta() ? beta() : original();
}
