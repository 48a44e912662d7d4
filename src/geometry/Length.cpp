#include <geometry/Length.h>

#include <framework/Errors.h>

#include <array>

namespace {

struct UnitInfo {
    double meters;
    QStringView abbreviation;
};

// In the order of LengthUnit.
constexpr std::array<UnitInfo, 13> units = {{
    {1, u"m"},
    {1000.0, u"Km"},
    {0.1, u"dm"},
    {0.01, u"cm"},
    {0.001, u"mm"},
    {1e-06, u"µm"},
    {1e-09, u"nm"},
    {1609.34, u"mi"},
    {0.9144, u"yd"},
    {0.3048, u"ft"},
    {0.0254, u"in"},
    {0.000264583, u"px"},
    {0.0003527777777778, u"pt"},
}};

const UnitInfo& infoOf(LengthUnit unit)
{
    const auto index = static_cast<size_t>(unit);
    if (index >= units.size())
        throw ArgumentOutOfRangeError(
            QStringLiteral("unit"), QStringLiteral("Unknown unit of length."), QString::number(static_cast<int>(unit)));
    return units[index];
}

} // namespace

double Length::metersPer(LengthUnit unit)
{
    return infoOf(unit).meters;
}

QString toAbbreviation(LengthUnit unit)
{
    return infoOf(unit).abbreviation.toString();
}
