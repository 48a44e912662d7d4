#include <geometry/Arc2D.h>
#include <geometry/Circle2D.h>
#include <gtest/gtest.h>
#include <support/Near.h>

#include <numbers>

using std::numbers::pi;
using enum RotationDirection;

namespace {

// Calculates the bounds from many points of the outline.
template <class F> Rectangle2D sampledBounds(F pointAt)
{
    std::vector<Point2D> points;
    for (int i = 0; i <= 2000; ++i)
        points.push_back(pointAt(i / 2000.0));
    return Rectangle2D::from(points);
}

} // namespace

TEST(Circle, findsIntersectionsOfCircles)
{
    const auto points = Circle2D(0, 0, 5).findIntersections({8, 0, 5});
    ASSERT_TRUE(points);
    EXPECT_THAT(points->front(), isNear(Point2D(4, -3)));
    EXPECT_THAT(points->back(), isNear(Point2D(4, 3)));

    const auto touching = Circle2D(0, 0, 0.1).findIntersections({0.3, 0, 0.2});
    ASSERT_TRUE(touching);
    EXPECT_THAT(touching->front(), isNear(Point2D(0.1, 0), 1e-4));

    EXPECT_FALSE(Circle2D(0, 0, 1).findIntersections({10, 0, 2}));
    EXPECT_FALSE(Circle2D(0, 0, 5).findIntersections({1, 0, 2}));
    EXPECT_FALSE(Circle2D(0, 0, 5).findIntersections({0, 0, 5}));
}

TEST(Circle, tangentsTouchTheCircle)
{
    const auto tangents = Circle2D(0, 0, 1).findTangents({10, 0});
    ASSERT_TRUE(tangents);
    for (const Line2D& tangent : *tangents) {
        EXPECT_EQ(tangent.point1, Point2D(10, 0));
        EXPECT_NEAR(tangent.point2.x, 0.1, 1e-6);
        EXPECT_NEAR(tangent.point2.length(), 1, 1e-6);
    }
    EXPECT_FALSE(Circle2D(0, 0, 1).findTangents({0.5, 0}));
}

TEST(Circle, outerTangentsRunFromTheSmallerCircleToTheLarger)
{
    const auto parallel = Circle2D(0, 0, 1).findOuterTangents({10, 0, 1});
    ASSERT_TRUE(parallel);
    EXPECT_THAT(parallel->front().point1, isNear(Point2D(0, 1)));
    EXPECT_THAT(parallel->front().point2, isNear(Point2D(10, 1)));
    EXPECT_THAT(parallel->back().point1, isNear(Point2D(0, -1)));
    EXPECT_THAT(parallel->back().point2, isNear(Point2D(10, -1)));

    const auto slanted = Circle2D(2, 3, 5).findOuterTangents({12, 7, 2});
    ASSERT_TRUE(slanted);
    for (const Line2D& tangent : *slanted) {
        EXPECT_NEAR(tangent.point1.distanceTo({12, 7}), 2, 1e-5);
        EXPECT_NEAR(tangent.project({12, 7}).distanceTo({12, 7}), 2, 1e-5);
        EXPECT_NEAR(tangent.project({2, 3}).distanceTo({2, 3}), 5, 1e-5);
    }
    EXPECT_FALSE(Circle2D(0, 0, 1).findOuterTangents({0, 0, 3}));
}

TEST(Ellipse, outlinePassesThroughTheEndOfTheDrag)
{
    const Ellipse2D ellipse = Ellipse2D::fromLineDrag({100, 60, 0, 0}, 4);
    EXPECT_EQ(ellipse.center, Point2D(50, 30));
    EXPECT_NEAR(ellipse.radius.width(), (98 * std::numbers::sqrt2 + 2) / 2, 1e-9);
    EXPECT_NEAR(ellipse.radius.height(), (58 * std::numbers::sqrt2 + 2) / 2, 1e-9);

    // At the start of a drag, the line is shorter than the stroke is thick. The radii have a minimum then.
    EXPECT_EQ(Ellipse2D::fromLineDrag({5, 5, 6, 5}, 8).radius, Dimensions(2, 2));
}

TEST(Ellipse, rotatedBoundsTouchTheExtremePoints)
{
    const Ellipse2D ellipse({3, 4}, 2, 1);
    for (const double rotation : {0.0, 0.5, -0.5, pi / 2, 2.0, 4.0}) {
        const Rectangle2D bounds = ellipse.computeRotatedBounds(rotation);
        const Rectangle2D sampled = sampledBounds(
            [&](double t) { return ellipse.interpolate(t * Angle::tao).rotate(rotation, ellipse.center); });
        EXPECT_THAT(bounds, isNear(sampled, 1e-4)) << rotation;

        const auto [right, left, top, bottom] = ellipse.findExtrema(rotation);
        EXPECT_THAT(Rectangle2D({left.x, bottom.y}, {right.x, top.y}), isNear(bounds)) << rotation;
        for (const Point2D& point : {right, left, top, bottom}) {
            const Point2D unit = (point - ellipse.center).rotate(-rotation) / ellipse.radius.asVector();
            EXPECT_NEAR(unit.length(), 1, 1e-9) << rotation;
        }
    }
}

TEST(Ellipse, canBeScaledButNotRotated)
{
    const Ellipse2D scaled = Ellipse2D({1, 1}, 3, 2).transform(Matrix2D::createScale(2));
    EXPECT_EQ(scaled, Ellipse2D({2, 2}, 6, 4));
    EXPECT_THROW(scaled.transform(Matrix2D::createRotation(0.1)), ArgumentError);
}

TEST(Arc, calculatesEllipseAndSweepAngle)
{
    struct {
        Point2D start, end;
        Dimensions radius;
        Angle rotation;
        bool isLarge;
        RotationDirection direction;
        Ellipse2D ellipse;
        double sweep;
    } const cases[] = {
        {{1, 0}, {0, 1}, {1, 1}, 0, false, CounterClockwise, {{1, 1}, 1, 1}, -pi / 2},
        {{1, 0}, {0, 1}, {1, 1}, 0, false, Clockwise, {{0, 0}, 1, 1}, pi / 2},
        {{1, 0}, {0, 1}, {1, 1}, 0, true, Clockwise, {{1, 1}, 1, 1}, 3 * pi / 2},
        {{1, 0}, {0, 1}, {1, 1}, 0, true, CounterClockwise, {{0, 0}, 1, 1}, -3 * pi / 2},
        // The radii are too small to reach the end point, and are scaled up.
        {{0, 0}, {10, 0}, {2, 1}, 0, false, Clockwise, {{5, 0}, 5, 2.5}, pi},
        {{0, 0}, {10, 0}, {2, 1}, pi / 2, true, CounterClockwise, {{5, 0}, 10, 5}, -pi},
    };
    for (const auto& expected : cases) {
        const Arc2D arc(
            expected.start, expected.end, expected.radius, expected.rotation, expected.isLarge, expected.direction);
        EXPECT_THAT(arc.ellipse().center, isNear(expected.ellipse.center));
        EXPECT_THAT(arc.ellipse().radius.asVector(), isNear(expected.ellipse.radius.asVector()));
        EXPECT_NEAR(arc.sweepAngle().radians, expected.sweep, 1e-9);
    }
}

TEST(Arc, boundsAndBezierCurvesMatchTheArc)
{
    const Point2D start(1, 2);
    const Point2D end(8, 5);
    for (const double rotation : {0.0, 0.5, 2.0, -1.0})
        for (const bool isLarge : {false, true})
            for (const RotationDirection direction : {Clockwise, CounterClockwise}) {
                const Arc2D arc(start, end, {10, 6}, rotation, isLarge, direction);
                EXPECT_THAT(arc.interpolate(0), isNear(start));
                EXPECT_THAT(arc.interpolate(1), isNear(end));
                EXPECT_THAT(
                    arc.computeBounds(), isNear(sampledBounds([&](double t) { return arc.interpolate(t); }), 1e-3));

                const std::vector<Curve2D> curves = arc.toCurves();
                EXPECT_EQ(curves.front().start, start);
                EXPECT_EQ(curves.back().end, end);
                for (std::size_t i = 0; i < curves.size(); ++i) {
                    EXPECT_THAT(curves[i].interpolate(0.5), isNear(arc.interpolate((i + 0.5) / curves.size())));
                    const Point2D offset = curves[i].interpolate(0.2) - arc.ellipse().center;
                    EXPECT_NEAR((offset.rotate(-rotation) / arc.ellipse().radius.asVector()).length(), 1, 3e-4);
                }
            }
}

TEST(Arc, equalEndsGiveAPointAndNoRadiusGivesALine)
{
    const Arc2D point({5, 7}, {5, 7}, {10, 10}, 0, false, Clockwise);
    EXPECT_EQ(point.computeBounds(), Rectangle2D(5, 7, 5, 7));
    EXPECT_TRUE(point.toCurves().empty());
    EXPECT_EQ(point.computeLength(), 0);

    const Arc2D line({0, 0}, {6, 8}, {10, 0}, 0, false, Clockwise);
    EXPECT_THAT(line.computeBounds(), isNear(Rectangle2D(0, 0, 6, 8)));
    EXPECT_THAT(line.interpolate(0.5), isNear(Point2D(3, 4)));
}

TEST(Arc, calculatesLength)
{
    const Arc2D half({1, 0}, {-1, 0}, {1, 1}, 0, false, Clockwise);
    EXPECT_NEAR(half.computeLength(), pi, 0.01);
    EXPECT_NEAR(half.computeLength(1), 2, 1e-6);
    EXPECT_THROW(half.computeLength(0), ArgumentOutOfRangeError);
}
