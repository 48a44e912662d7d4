#include <document/DataMeasure.h>

#include <QLocale>

#include <cmath>

namespace {

NumberFormats createCopies(const NumberFormats& formats)
{
    NumberFormats copies;
    for (const auto& format : formats)
        copies.push_back(DataNumberFormat::createCopy(*format));
    return copies;
}

QString toText(double value)
{
    return QString::number(value, 'f', QLocale::FloatingPointShortest);
}

} // namespace

std::shared_ptr<DataNumberFormat> DataNumberFormat::createCopy(const IPdfNumberFormat& format)
{
    auto copy = std::make_shared<DataNumberFormat>(format.multiplier(), format.units(), format.precision());
    copy->_prefix = format.prefix();
    copy->_suffix = format.suffix();
    copy->_isPrefix = format.isPrefix();
    copy->_format = format.format();
    return copy;
}

std::shared_ptr<DataMeasure> DataMeasure::createNew(
    double fromValue, LengthUnit fromUnit, double toValue, LengthUnit toUnit, quint32 precision, double resolution)
{
    const QString unit = toAbbreviation(toUnit);
    const int decimals = static_cast<int>(std::pow(10, std::min(precision, 9U)));
    const double perPoint = Length::fromPostScriptPoints(resolution).as(fromUnit) / fromValue * toValue;
    const auto list = [decimals](double multiplier, const QString& units) {
        return NumberFormats{std::make_shared<DataNumberFormat>(multiplier, units, decimals)};
    };

    auto measure = std::make_shared<DataMeasure>();
    measure->_ratioLabel =
        toText(fromValue) + toAbbreviation(fromUnit) + QStringLiteral(" = ") + toText(toValue) + unit;
    measure->_scaleX = list(perPoint, unit);
    measure->_distance = list(1, unit);
    measure->_area = list(1, QStringLiteral("sq ") + unit);
    measure->_volume = list(1, QStringLiteral("cu ") + unit);
    return measure;
}

std::shared_ptr<DataMeasure> DataMeasure::createCopy(const IPdfMeasure& measure)
{
    auto copy = std::make_shared<DataMeasure>();
    copy->_scaleX = createCopies(measure.scaleX());
    copy->_scaleY = createCopies(measure.scaleY());
    copy->_distance = createCopies(measure.distance());
    copy->_area = createCopies(measure.area());
    copy->_volume = createCopies(measure.volume());
    copy->_ratioLabel = measure.ratioLabel();
    return copy;
}

bool DataMeasure::isDefaultInOtherUnits(const IPdfMeasure& measure, bool isMetric)
{
    return measure.ratioLabel() == (isMetric ? u"1in = 1in" : u"1mm = 1mm");
}
