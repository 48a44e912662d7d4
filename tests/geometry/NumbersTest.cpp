#include <framework/Errors.h>
#include <geometry/PaperSize.h>
#include <gtest/gtest.h>

constexpr double nan_ = std::numeric_limits<double>::quiet_NaN();

TEST(ClampedNumbers, rejectValuesOutOfRange)
{
    for (const double value : {-0.001, nan_})
        EXPECT_THROW(UDouble{value}, ArgumentOutOfRangeError);
    EXPECT_EQ(UDouble(-0.0), 0.0);
    for (const float value : {-0.001F, 1.001F, float(nan_)})
        EXPECT_THROW(ProportionF{value}, ArgumentOutOfRangeError);
}

TEST(ClampedNumbers, clampToTheNearestAllowedValue)
{
    EXPECT_EQ(UDouble::clamp(-5), 0);
    EXPECT_EQ(UDouble::clamp(nan_), 0);
    EXPECT_EQ(UDouble::clamp(INFINITY), std::numeric_limits<double>::max());
    EXPECT_EQ(Proportion::clamp(1.5), 1);
    EXPECT_EQ(Proportion::clamp(nan_), 0);
}

TEST(ClampedNumbers, convertStoredPercentagesToFractions)
{
    struct {
        double stored, proportion;
    } const cases[] = {{1, 1}, {50, 0.5}, {250, 1}, {-3, 0}, {100, 1}, {1.0001, 0.010001}};
    for (const auto& [stored, proportion] : cases)
        EXPECT_DOUBLE_EQ(Proportion::fromUnreliableValue(stored), proportion);
}

TEST(ClampedNumbers, byteValuesSurviveARoundTrip)
{
    for (int byte = 0; byte < 256; ++byte)
        EXPECT_EQ(ProportionF::fromByteValue(byte).byteValue(), byte);
    EXPECT_EQ(ProportionF(0.5F).byteValue(), 128);
}

TEST(Length, convertsWithTheFactorsOfExistingFiles)
{
    EXPECT_DOUBLE_EQ(Length::convert(1, LengthUnit::Inches, LengthUnit::PostScriptPoints), 71.99999999999547);
    EXPECT_DOUBLE_EQ(Length::convert(25.4, LengthUnit::Millimeters, LengthUnit::Inches), 1);
    EXPECT_DOUBLE_EQ(Length::fromMillimeters(7.1).asMeters(), 0.0070999999999999995);
    EXPECT_THROW(Length::from(1, LengthUnit(13)), ArgumentOutOfRangeError);
    EXPECT_EQ(toAbbreviation(LengthUnit::Micrometers), u"\u00B5m");
}

TEST(Dimensions, scaleToCoverOrToFit)
{
    EXPECT_EQ(Dimensions::calculateOptimalScale(100, 50, 200, 200), 4);
    EXPECT_EQ(Dimensions::calculateOptimalScale(100, 50, 200, 200, false), 2);
    EXPECT_EQ(Dimensions::calculateOptimalScale(50, 100, 200, 200), 4);
    EXPECT_EQ(Dimensions::calculateOptimalScale(50, 100, 200, 200, false), 2);
    // Uses the scale of the width, although 49 * (1 / 49.0) is slightly less than 1 because of a rounding error.
    EXPECT_EQ(Dimensions::calculateOptimalScale(49, 100, 1, 1), 1 / 49.0);
    EXPECT_EQ(Dimensions::getOptimalPixelSize(1000, 250.2), 251U);
    EXPECT_EQ(Dimensions::getOptimalPixelSize(1000, 5000), 1000U);
}

TEST(Dimensions, adoptTheAspectRatioOfTheSource)
{
    struct {
        double width, height;
        bool shrink, isChanged;
        double newWidth, newHeight;
    } const cases[] = {
        {100, 100, true, true, 100, 50},
        {100, 100, false, true, 200, 100},
        {400, 100, true, true, 200, 100},
        {400, 100, false, true, 400, 200},
        {200, 100, true, false, 200, 100},
    };
    for (auto [width, height, shrink, isChanged, newWidth, newHeight] : cases) {
        EXPECT_EQ(Dimensions::adjustForOrientation(100, 50, width, height, shrink), isChanged);
        EXPECT_EQ(width, newWidth);
        EXPECT_EQ(height, newHeight);
    }
    quint32 width = 5;
    quint32 height = 5;
    EXPECT_TRUE(Dimensions::adjustForOrientation(100, 50, width, height, true));
    EXPECT_EQ(height, 2U); // rounded from 2.5
    EXPECT_THROW(Dimensions::adjustForOrientation(0, 50, width, height, true), ArgumentOutOfRangeError);
}

TEST(PaperSize, recognizesStandardSizesInBothOrientations)
{
    const PaperSize a4(PageType::A4);
    EXPECT_EQ(a4.dimensions(), Dimensions(595, 842));
    EXPECT_EQ(a4.rotated().type(), PageType::A4);
    EXPECT_TRUE(a4.rotated().isLandscape());
    EXPECT_EQ(PaperSize(612, 792.5).type(), PageType::Custom);
    EXPECT_GT(PaperSize(PageType::A3), a4);
    EXPECT_NEAR(a4.as(LengthUnit::Millimeters).width(), 209.9, 0.01);
    EXPECT_THROW(PaperSize(-1, 5), ArgumentOutOfRangeError);
}

// Paper sizes with different dimensions must not be equal. Otherwise, a change of the size would be ignored.
TEST(PaperSize, differentDimensionsAreNotEqual)
{
    EXPECT_NE(PaperSize(612, 792.5), PaperSize(100, 100));
    EXPECT_NE(PaperSize(PageType::A4), PaperSize(PageType::A4).rotated());
    EXPECT_TRUE(PaperSize(100, 200).dimensions().isEquivalent({200, 100}));
}
