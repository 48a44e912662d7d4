#include <geometry/BezierSpline.h>
#include <geometry/CatmullRomSpline.h>
#include <geometry/Curve2D.h>
#include <geometry/PathReduction.h>
#include <gtest/gtest.h>
#include <support/Near.h>

#include <random>

using Points = std::vector<Point2D>;
using testing::ElementsAre;

namespace {

double heightAt(const std::array<double, 4>& y, double t)
{
    return Curve2D{{0, y[0]}, {0, y[1]}, {0, y[2]}, {0, y[3]}}.interpolate(t).y;
}

} // namespace

TEST(Curve, boundsIncludeExtremePoints)
{
    EXPECT_THAT((Curve2D{{0, 0}, {0, 10}, {10, 10}, {10, 0}}.computeBounds()), isNear(Rectangle2D(0, 0, 10, 7.5)));
    EXPECT_EQ((Curve2D{{0, 0}, {1, 2}, {9, 3}, {10, 5}}.computeBounds()), Rectangle2D(0, 0, 10, 5));

    // A closed curve has no chord, but still has a size.
    const double bulge = 30 * std::sqrt(3) / 18;
    EXPECT_THAT(
        (Curve2D{{0, 0}, {10, 10}, {-10, 10}, {0, 0}}.computeBounds()), isNear(Rectangle2D(-bulge, 0, bulge, 7.5)));
}

TEST(Curve, findsAllRootsOfCubicPolynomials)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> anyHeight(-10, 10);
    for (int i = 0; i < 2000; ++i) {
        std::array<double, 4> y{anyHeight(random), anyHeight(random), anyHeight(random), anyHeight(random)};
        if (i % 4 == 1) // a parabola, except for rounding errors
            y[3] = y[0] - 3 * y[1] + 3 * y[2];
        if (i % 4 == 2) // a straight line
            y = {y[0], y[0] + (y[3] - y[0]) / 3, y[0] + (y[3] - y[0]) * 2 / 3, y[3]};

        const auto roots = Curve2D::findCubicPolynomialRoots(y[0], y[1], y[2], y[3]);
        for (const double root : roots)
            EXPECT_NEAR(heightAt(y, root), 0, 1e-9);
        for (double t = 0; t < 0.9995; t += 0.001)
            if (heightAt(y, t) * heightAt(y, std::min(t + 0.001, 1.0)) < 0)
                EXPECT_TRUE(
                    std::ranges::any_of(roots, [&](double root) { return root > t - 1e-9 && root < t + 0.001 + 1e-9; }))
                    << testing::PrintToString(y) << " at " << t;
    }
}

TEST(Curve, intersectsInfiniteLinesAndSegments)
{
    const Curve2D curve{{0, -1}, {3, -1}, {6, 1}, {9, 1}};
    EXPECT_THAT(curve.intersect({0, 0}, {1, 0}), ElementsAre(testing::DoubleNear(0.5, 1e-9)));
    EXPECT_THAT(curve.intersect({1, 0}, {0, 0}), ElementsAre(testing::DoubleNear(0.5, 1e-9)));
    EXPECT_THAT(curve.intersect({5, 0}, {9, 0}, false), ElementsAre());
    EXPECT_THAT(curve.intersect({4, 0}, {5, 0}, false), ElementsAre(testing::DoubleNear(0.5, 1e-9)));
}

TEST(Curve, splittingKeepsTheShape)
{
    const Curve2D curve{{0, 0}, {0, 10}, {10, 10}, {10, 0}};
    const auto pieces = curve.split({0.5, 0.25, 0.000001});
    ASSERT_EQ(pieces.size(), 3);
    EXPECT_EQ(pieces[0].start, curve.start);
    EXPECT_THAT(pieces[0].end, isNear(curve.interpolate(0.25)));
    EXPECT_THAT(pieces[1].interpolate(0.5), isNear(curve.interpolate(0.375)));
    EXPECT_THAT(pieces[2].interpolate(0.5), isNear(curve.interpolate(0.75)));
    EXPECT_EQ(pieces[2].end, curve.end);

    EXPECT_FALSE(Curve2D::split(curve, 0.999999));
    EXPECT_THROW(Curve2D::split(curve, 1.5), ArgumentOutOfRangeError);
}

TEST(Curve, directionDependsOnTheShapeOnly)
{
    const Curve2D curve{{0, 0}, {0, 10}, {10, 10}, {10, 0}};
    EXPECT_EQ(curve.direction(), RotationDirection::CounterClockwise);
    EXPECT_EQ(curve.transform(Matrix2D::createFlipX()).direction(), RotationDirection::Clockwise);
    EXPECT_EQ(curve.transform(Matrix2D::createTranslation({0, -90})).direction(), RotationDirection::CounterClockwise);
}

TEST(Spline, controlPointsGiveASmoothCurve)
{
    const auto controlPoints = BezierSpline::getCurveControlPoints(Points{{0, 0}, {1, 1}, {2, 0}});
    ASSERT_EQ(controlPoints.size(), 2);
    EXPECT_THAT(controlPoints[0], ElementsAre(isNear(Point2D(1 / 3.0, 0.5)), isNear(Point2D(2 / 3.0, 1))));
    EXPECT_THAT(controlPoints[1], ElementsAre(isNear(Point2D(4 / 3.0, 1)), isNear(Point2D(5 / 3.0, 0.5))));

    const auto straight = BezierSpline::getCurveControlPoints(Points{{0, 0}, {3, 6}});
    EXPECT_THAT(straight, ElementsAre(ElementsAre(isNear(Point2D(1, 2)), isNear(Point2D(2, 4)))));
    EXPECT_THROW(BezierSpline::getCurveControlPoints(Points{{0, 0}}), ArgumentError);
}

TEST(Spline, subdivisionKeepsThePoints)
{
    const Points points{{0, 0}, {10, 5}, {20, 0}};
    const Points subdivided = CatmullRomSplineUtils::subdividePoints(points, 10);
    ASSERT_EQ(subdivided.size(), 21);
    EXPECT_EQ(subdivided[0], points[0]);
    EXPECT_EQ(subdivided[10], points[1]);
    EXPECT_EQ(subdivided[20], points[2]);
    EXPECT_THAT(subdivided[5], isNear(Point2D(4.375, 2.8125)));

    // A single point stays unchanged.
    EXPECT_EQ(CatmullRomSplineUtils::subdividePoints(Points{{7, 8}}, 10), Points({{7, 8}}));
    EXPECT_TRUE(CatmullRomSplineUtils::subdividePoints({}, 10).empty());
}

TEST(PathReduction, omitsOnlyPointsWithinTheTolerance)
{
    const Points bump{{0, 0}, {1, 0.1}, {2, 0}};
    const Points loop{{0, 0}, {5, 0.1}, {10, 0}, {5, 9}, {0, 0}};
    const Points corner{{9, 9}, {9, 9}, {0, 0}, {1, 0}, {2, 0}, {2, 2}, {9, 9}};
    struct {
        const Points& points;
        std::size_t startIndex, lastIndex;
        float epsilon;
        std::vector<bool> isKept;
    } const cases[] = {
        {bump, 0, 2, 0.5f, {true, false, true}},
        {bump, 0, 2, 0.05f, {true, true, true}},
        {bump, 0, 1, 5, {true, true}},
        {loop, 0, 4, 1, {true, false, true, true, true}},
        {corner, 2, 5, 0.5f, {true, false, true, true}},
    };
    for (const auto& [points, startIndex, lastIndex, epsilon, isKept] : cases)
        EXPECT_EQ(PathReduction::douglasPeucker(points, startIndex, lastIndex, epsilon), isKept);
    EXPECT_THROW(PathReduction::douglasPeucker(bump, 0, 3, 1), ArgumentOutOfRangeError);
}
