#include <presentation/pages/PaperNames.h>

#include <framework/KnownValue.h>

#include <QLocale>

namespace {

QString iconOf(PageOverlayMode pattern)
{
    switch (pattern) {
    case PageOverlayMode::Notebook:
        return QStringLiteral("PatternNotebookLarge");
    case PageOverlayMode::GreggRuled:
        return QStringLiteral("PatternNotebookGregg");
    case PageOverlayMode::PitmanRuled:
        return QStringLiteral("PatternNotebookPitman");
    case PageOverlayMode::GridLightBlueOneEighthInch:
        return QStringLiteral("PatternGridSmall");
    case PageOverlayMode::GridLightBlueOneQuarterInch:
        return QStringLiteral("PatternGridLarge");
    case PageOverlayMode::GridLightBlueOneHalfCentimeter:
        return QStringLiteral("PatternGridMedium");
    case PageOverlayMode::GridLightBlueOneCentimeter:
        return QStringLiteral("PatternGridExtraLarge");
    case PageOverlayMode::GridEngineering:
        return QStringLiteral("PatternEngineer");
    case PageOverlayMode::IsometricLightBlueOneHalfInch:
        return QStringLiteral("PatternIsometricLarge");
    case PageOverlayMode::IsometricLightBlueOneCentimeter:
        return QStringLiteral("PatternIsometricMedium");
    case PageOverlayMode::None:
        break;
    }
    return {};
}

} // namespace

QString nameOf(PageType type)
{
    if (type == PageType::USLegal)
        return QStringLiteral("US Legal");
    if (type == PageType::USLetter)
        return QStringLiteral("US Letter");
    return enumeratorName(type);
}

QString nameOf(const PaperSize& size, bool isMetric)
{
    const Dimensions sides = size.as(isMetric ? LengthUnit::Millimeters : LengthUnit::Inches);
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    const auto length = [&locale](double side) { return locale.toString(std::round(side * 10) / 10, 'g', 6); };
    return QStringLiteral("%1 - %2 x %3 %4")
        .arg(nameOf(size.type()), length(sides.width()), length(sides.height()),
            isMetric ? QStringLiteral("mm") : QStringLiteral("in"));
}

Selection<PageOverlayMode> createPatternSelection(
    std::vector<PageOverlayMode> patterns, const ITranslation& translation)
{
    return {std::move(patterns), [&translation](auto pattern) { return translation.get(pattern); }, iconOf};
}
