#include <document/PageCalibration.h>

#include <document/DocumentExtensions.h>
#include <geometry/LocalNumbers.h>

#include <QLocale>

#include <cmath>

PageCalibration::PageCalibration(LengthUnit unit, double resolution)
    : _unit(unit), _resolution(resolution),
      _postScriptPointsPerUnit(Length::from(1, unit).asPostScriptPoints() / resolution)
{
}

PageCalibration::PageCalibration(std::shared_ptr<const IPdfMeasure> measurement)
{
    const NumberFormats scale = measurement->scaleX();
    const double perPoint = scale.empty() ? 0 : scale.front()->multiplier();
    if (!std::isfinite(perPoint) || perPoint <= 0)
        return;
    _measurement = std::move(measurement);
    _postScriptPointsPerUnit = 1 / perPoint;
}

QString PageCalibration::getString(Length length) const
{
    if (_measurement)
        return convert(*_measurement, length, MeasureType::Distance);
    const double value = length.as(_unit) * _resolution;
    const double steps = value < 10 ? 100 : 10;
    return localNumber(std::round(value * steps) / steps, QLocale::FloatingPointShortest) + toAbbreviation(_unit);
}
