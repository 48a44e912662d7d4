#include <framework/Errors.h>
#include <gtest/gtest.h>
#include <numbers>
#include <QLocale>
#include <support/Printing.h>

using std::numbers::pi;

TEST(Angle, snapsToTheNearestStepAndRoundsHalvesAwayFromZero)
{
    struct {
        double degrees, interval, snapped;
    } const cases[] = {{22.5, 45, 45}, {22.4, 45, 0}, {-22.5, 45, -45}, {-100, 45, -90}, {400, 90, 360}};
    for (const auto& [degrees, interval, snapped] : cases)
        EXPECT_NEAR(Angle::fromDegrees(degrees).snapTo(Angle::fromDegrees(interval)).degrees(), snapped, 1e-9)
            << degrees;
    EXPECT_TRUE(std::isnan(Angle(1).snapTo(0).radians));
}

TEST(Angle, shortestRotationMayCrossZero)
{
    EXPECT_NEAR(Angle::fromShortest(0.05, 6.2).radians, 0.1332, 1e-4);
    EXPECT_NEAR(Angle::fromShortest(6.2, 0.05).radians, -0.1332, 1e-4);
    EXPECT_NEAR(Angle::fromShortest(-3, 3).radians, 2 * pi - 6, 1e-12);
}

TEST(Angle, pageRotationsAreClockwise)
{
    const Angle angle(PageRotation::Clockwise270);
    EXPECT_DOUBLE_EQ(angle.degrees(), -270);
    EXPECT_DOUBLE_EQ(angle.actual().radians, pi / 2);
    EXPECT_DOUBLE_EQ(angle.clamped().radians, -3 * pi / 2);
    EXPECT_EQ(angle.direction(), RotationDirection::Clockwise);
    EXPECT_EQ(Angle(0).direction(), RotationDirection::CounterClockwise);
}

TEST(Angle, multipliesByNumbersInRadiansAndByAnglesInDegrees)
{
    EXPECT_NEAR((Angle::fromDegrees(10) * 3).degrees(), 30, 1e-12);
    EXPECT_NEAR((3 * Angle::fromDegrees(10)).degrees(), 30, 1e-12);
    EXPECT_NEAR((Angle::fromDegrees(10) * Angle::fromDegrees(3)).degrees(), 30, 1e-12);
    EXPECT_NEAR((Angle::fromDegrees(90) / Angle::fromDegrees(2)).degrees(), 45, 1e-12);
}

TEST(Point, textFormatDoesNotDependOnTheLocale)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    EXPECT_EQ(Point2D(1234.5, -2).abbreviation(), "1234.50,-2.00");
    EXPECT_EQ(Point2D::parse(u" 1.5 , -2e1"), Point2D(1.5, -20));
    EXPECT_EQ(Point2D(1234.5, -2).toString(), "Point2D (1234,5, -2)");
    QLocale::setDefault(before);
}

TEST(Point, invalidTextIsRejected)
{
    for (const QStringView text : {u"", u"1,2,3", u"1", u",1", u"1;2", u"a,1", u"1, ", u"nan,1", u"1e999,1"})
        EXPECT_FALSE(Point2D::tryParse(text)) << text.toUtf8().constData();
    EXPECT_THROW(Point2D::parse(u"1"), FormatError);
    EXPECT_THROW(Point2D::parse({}), MissingArgumentError);
}

TEST(Point, zeroCountsAsPositiveInQuadrants)
{
    EXPECT_EQ(Point2D(-0.0, 5).quadrant(), Quadrant::Quadrant1);
    EXPECT_EQ(Point2D(-1, 0).quadrant(), Quadrant::Quadrant2);
    EXPECT_EQ(Point2D(-1, -1).quadrant(), Quadrant::Quadrant3);
    EXPECT_EQ(Point2D(0, -1).quadrant(), Quadrant::Quadrant4);
}

TEST(Point, rotatesReflectsAndProjects)
{
    EXPECT_TRUE(Point2D(3, 1).rotate(pi / 2, {1, 1}).equalTo({1, 3}, 1e-12));
    EXPECT_EQ(Point2D(1, -1).reflect({0, 1}), Point2D(1, 1));
    double ratio = 0;
    EXPECT_EQ(Point2D(3, 4).project({2, 0}, &ratio), Point2D(3, 0));
    EXPECT_EQ(ratio, 1.5);
    EXPECT_TRUE(Point2D(2, 0).project(pi / 4, {0, 0}).equalTo({1, 1}, 1e-12));
    EXPECT_TRUE(Point2D(5, 7).project(0, {0, 1}).equalTo({5, 1}, 1e-12));
}

TEST(Point, reductionKeepsTheEndOfThePath)
{
    using Points = std::vector<Point2D>;
    EXPECT_EQ(Point2D::reduce(Points{{0, 0}, {1, 0}, {3, 0}, {3.5, 0}}, 2.5), (Points{{0, 0}, {3, 0}, {3.5, 0}}));
    EXPECT_EQ(Point2D::reduce(Points{{1, 2}}, 2.5), (Points{{1, 2}}));
    EXPECT_TRUE(Point2D::reduce({}, 2.5).empty());
}

TEST(Point, nanEqualsItselfButHasNoDistance)
{
    const Point2D nowhere(std::nan(""), 0);
    EXPECT_EQ(nowhere, nowhere);
    EXPECT_NE(nowhere, Point2D());
    EXPECT_THROW(nowhere.distanceTo(Point2D()), ArgumentOutOfRangeError);
}

TEST(Orientation, addsPageRotations)
{
    using enum PageRotation;
    EXPECT_EQ(rotate(Clockwise270, Clockwise180, RotationDirection::Clockwise), Clockwise90);
    EXPECT_EQ(rotate(None, Clockwise90, RotationDirection::CounterClockwise), Clockwise270);
    EXPECT_EQ(rotate(Clockwise90, Clockwise90, RotationDirection::CounterClockwise), None);
}

TEST(Orientation, cornersHaveCorrectOppositesAndOffsets)
{
    struct {
        Corner corner, opposite, flipped;
        Point2D place, outward;
    } const cases[] = {
        {Corner::TopRight, Corner::BottomLeft, Corner::BottomRight, {1, 1}, {2, 3}},
        {Corner::TopLeft, Corner::BottomRight, Corner::BottomLeft, {0, 1}, {-2, 3}},
        {Corner::BottomLeft, Corner::TopRight, Corner::TopLeft, {0, 0}, {-2, -3}},
        {Corner::BottomRight, Corner::TopLeft, Corner::TopRight, {1, 0}, {2, -3}},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(opposite(row.corner), row.opposite);
        EXPECT_EQ(flipY(row.corner), row.flipped);
        EXPECT_EQ(toPoint(row.corner), row.place);
        EXPECT_EQ(createOutwardOffset(row.corner, {2, 3}), row.outward);
        EXPECT_EQ(createInwardOffset(row.corner, {2, 3}), -row.outward);
    }
    EXPECT_THROW(opposite(Corner(0)), ArgumentOutOfRangeError);
    EXPECT_THROW(toPoint(Corner(5)), ArgumentOutOfRangeError);
}
