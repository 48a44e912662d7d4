#include <document/DataMeasure.h>
#include <document/DocumentExtensions.h>
#include <document/PageCalibration.h>
#include <gtest/gtest.h>
#include <QLocale>
#include <support/Printing.h>

namespace {

std::shared_ptr<DataNumberFormat> format(double multiplier, const QString& units, int precision,
    NumberFormatType type = NumberFormatType::Decimal, bool isPrefix = false)
{
    auto result = std::make_shared<DataNumberFormat>(multiplier, units, precision);
    result->setFormat(type);
    result->setIsPrefix(isPrefix);
    return result;
}

} // namespace

TEST(Measure, formatsLengthsAndAreasInRealWorldUnits)
{
    const auto measure = DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2);
    EXPECT_EQ(measure->ratioLabel(), u"1in = 2ft");
    EXPECT_EQ(convert(*measure, Length::fromPostScriptPoints(72), MeasureType::Distance), u"2.00ft");
    EXPECT_EQ(convert(*measure, Length::fromPostScriptPoints(72 * 36), MeasureType::Area), u"2.00sq ft");
    EXPECT_NEAR(postScriptPointsPerUnit(*measure), 36, 1e-3);
}

// With a /UserUnit of 3, a line of 24 units is one inch long.
TEST(Measure, takesTheUserUnitIntoAccount)
{
    const auto measure = DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2, 3);
    EXPECT_EQ(convert(*measure, Length::fromPostScriptPoints(24), MeasureType::Distance), u"2.00ft");
    EXPECT_EQ(convert(*measure, Length::fromPostScriptPoints(24 * 12), MeasureType::Area), u"2.00sq ft");
}

TEST(Measure, supportsAllNumberFormats)
{
    struct Case {
        NumberFormats distance;
        double value;
        QString label;
    };
    const Case cases[] = {
        {{format(1, "ft", 1)}, 2.5, "2ft"}, // halves are rounded to the even number
        {{format(1, "ft", 0)}, 3.4, "3ft"}, // invalid precision
        {{format(1, "m", 1000)}, 1234.5, "1,234.500m"},
        {{format(1, "$", 100, NumberFormatType::Decimal, true)}, 5, "$5.00"},
        {{format(1, "m", 1, NumberFormatType::Round)}, 1999.6, "2,000m"},
        {{format(1, "m", 1, NumberFormatType::Truncate)}, 1999.6, "1,999m"},
        {{format(1, "in", 1, NumberFormatType::Fraction)}, 0.5, "0 1/2in"},
        {{format(1, "ft", 1), format(12, "in", 1, NumberFormatType::Fraction)}, 5.75, "5ft9 0/1in"},
        {{}, 5, ""},
    };
    QLocale::setDefault(QLocale(QLocale::English));
    for (const Case& c : cases) {
        DataMeasure measure;
        measure.setScaleX({format(1, "", 1)});
        measure.setDistance(c.distance);
        EXPECT_EQ(convert(measure, Length::fromPostScriptPoints(c.value), MeasureType::Distance), c.label);
    }
}

TEST(Measure, withoutAScaleHasNoLabel)
{
    DataMeasure measure;
    measure.setArea({format(1, "sq ft", 1)});
    EXPECT_EQ(convert(measure, Length(1), MeasureType::Area), QString());
}

TEST(PageCalibration, dividesAndLabelsARuler)
{
    const auto drawn = DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2);
    const auto broken = std::make_shared<DataMeasure>();
    broken->setScaleX({format(0, "m", 1)});
    struct Case {
        PageCalibration calibration;
        double pointsPerUnit;
        Length length;
        QString label;
    };
    const Case cases[] = {
        {PageCalibration(LengthUnit::Millimeters), 2.8346, Length(0.003456), "3.46mm"},
        {PageCalibration(LengthUnit::Millimeters), 2.8346, Length(0.01234), "12.3mm"},
        {PageCalibration(LengthUnit::Millimeters), 2.8346, Length(2000), "2000000mm"},
        {PageCalibration(LengthUnit::Inches), 72, Length(0.0254), "1in"},
        {PageCalibration(LengthUnit::Inches, 2), 36, Length(0.0254), "2in"},
        {PageCalibration(drawn), 36, Length(0.0254), "2.00ft"},
        {PageCalibration(broken), 1, Length::fromPostScriptPoints(7), "7pt"},
    };
    for (const Case& c : cases) {
        EXPECT_NEAR(c.calibration.postScriptPointsPerUnit(), c.pointsPerUnit, 1e-3) << c.label.toStdString();
        EXPECT_EQ(c.calibration.getString(c.length), c.label);
    }
    EXPECT_EQ(PageCalibration(LengthUnit::Inches).getString(36.0), u"0.5in");
}
