#include <presentation/dialogs/ViewportFormViewModel.h>

#include <framework/Numbers.h>

#include <QLocale>

namespace {

struct Unit {
    const char* abbreviation;
    LengthUnit unit;
};

constexpr Unit pageUnits[] = {
    {"in", LengthUnit::Inches},
    {"cm", LengthUnit::Centimeters},
    {"mm", LengthUnit::Millimeters},
};
constexpr Unit worldUnits[] = {
    {"in", LengthUnit::Inches},
    {"ft", LengthUnit::Feet},
    {"yd", LengthUnit::Yards},
    {"mi", LengthUnit::Miles},
    {"mm", LengthUnit::Millimeters},
    {"cm", LengthUnit::Centimeters},
    {"m", LengthUnit::Meters},
    {"km", LengthUnit::Kilometers},
};

QStringList abbreviations(std::span<const Unit> units)
{
    QStringList texts;
    for (const Unit& unit : units)
        texts << QString::fromLatin1(unit.abbreviation);
    return texts;
}

bool isLength(double value)
{
    return std::isfinite(value) && value > 0;
}

} // namespace

ViewportFormViewModel::ViewportFormViewModel(bool isMetricDefault)
{
    setSelectedFromUnit(static_cast<int>(fromUnits().indexOf(isMetricDefault ? u"mm" : u"in")));
    setSelectedToUnit(static_cast<int>(toUnits().indexOf(isMetricDefault ? u"m" : u"ft")));
    _changed = propertyChanged.subscribe([this](const QString& name) {
        if (name == u"selectedFromUnit" && _measured && fromValue() == _shownMeasure)
            showMeasured();
        commandSubmit.setIsEnabled(!hasEnded() && isValid());
    });
}

void ViewportFormViewModel::setMeasured(Length length)
{
    _measured = length;
    showMeasured();
}

void ViewportFormViewModel::showMeasured()
{
    constexpr double digits = 1e4;
    if (selectedFromUnit() < 0)
        return;
    _shownMeasure = std::round(_measured->as(fromUnit()) * digits) / digits;
    setFromValue(_shownMeasure);
}

void ViewportFormViewModel::setUnitOf(const IPdfMeasure& scale, double resolution)
{
    const auto formats = scale.scaleX();
    const QString name = formats.empty() ? QString() : formats.front()->units().toLower(); // some files have "Km"
    const auto unit = static_cast<int>(toUnits().indexOf(name));
    if (unit < 0)
        return;
    const double paper = Length::fromPostScriptPoints(resolution).as(worldUnits[unit].unit);
    if (!equalTo(formats.front()->multiplier() / paper, 1, 1e-3))
        setSelectedToUnit(unit);
}

QStringList ViewportFormViewModel::fromUnits()
{
    return abbreviations(pageUnits);
}

QStringList ViewportFormViewModel::toUnits()
{
    return abbreviations(worldUnits);
}

QStringList ViewportFormViewModel::precisionNames()
{
    QStringList names;
    for (const double precision : precisions())
        names << QLocale().toString(precision);
    return names;
}

LengthUnit ViewportFormViewModel::fromUnit() const
{
    Guard::isBetween(selectedFromUnit(), 0, static_cast<int>(std::size(pageUnits)) - 1, "selectedFromUnit");
    return pageUnits[selectedFromUnit()].unit;
}

LengthUnit ViewportFormViewModel::toUnit() const
{
    Guard::isBetween(selectedToUnit(), 0, static_cast<int>(std::size(worldUnits)) - 1, "selectedToUnit");
    return worldUnits[selectedToUnit()].unit;
}

// Whether the entered values define a valid scale. The index of a list is -1 if nothing is selected in it.
bool ViewportFormViewModel::isValid() const
{
    return isLength(fromValue()) && isLength(toValue()) && selectedFromUnit() >= 0 && selectedToUnit() >= 0
        && selectedPrecision() >= 0;
}

std::shared_ptr<DataMeasure> ViewportFormViewModel::createMeasure(double resolution) const
{
    return DataMeasure::createNew(
        fromValue(), fromUnit(), toValue(), toUnit(), static_cast<quint32>(selectedPrecision()), resolution);
}
