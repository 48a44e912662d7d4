#include <geometry/Polygon2D.h>
#include <gtest/gtest.h>
#include <support/Printing.h>

using Points = std::vector<Point2D>;

TEST(Polygon, convexHullIsClockwiseWithoutPointsOnItsEdges)
{
    struct {
        Points points, hull;
    } const cases[] = {
        {{{0, 0}, {2, 0}, {2, 2}, {0, 2}, {1, 1}, {1, 0}}, {{0, 0}, {0, 2}, {2, 2}, {2, 0}}},
        {{{1, 0}, {0, 0}, {2, 0}}, {{0, 0}, {2, 0}}},
        {{{0, 0}, {0, 0}, {1, 1}}, {{0, 0}, {1, 1}}},
        {{{3, 4}}, {{3, 4}}},
        {{}, {}},
    };
    for (const auto& [points, hull] : cases)
        EXPECT_EQ(Polygon2D::createConvexHull(points).points(), hull);
}

TEST(Polygon, calculatesPerimeterAndArea)
{
    const Polygon2D triangle(Points{{0, 0}, {3, 0}, {0, 4}});
    EXPECT_EQ(triangle.perimeter(), 12);
    EXPECT_EQ(triangle.computeSimpleArea(), 6);
    EXPECT_EQ(Polygon2D(Points{{0, 4}, {3, 0}, {0, 0}}).computeSimpleArea(), 6);
    EXPECT_EQ(Polygon2D(Points{{0, 0}, {3, 4}}).perimeter(), 10);
    EXPECT_EQ(Polygon2D(Points{{1, 2}, {3, 4}}).computeSimpleArea(), 0);
}

TEST(Polygon, hitTestsWorkForConcavePolygons)
{
    const Polygon2D notched(Points{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}});
    EXPECT_TRUE(notched.contains({1, 1}));
    EXPECT_TRUE(notched.contains({2, 0.5}));
    EXPECT_FALSE(notched.contains({2, 3}));
    EXPECT_FALSE(notched.contains({5, 1}));
    EXPECT_FALSE(Polygon2D().contains({}));
}

TEST(Polygon, outlineOfALineExcludesTheCaps)
{
    EXPECT_EQ(
        Polygon2D::createFromLineStroke({0, 0}, {10, 0}, 2).points(), Rectangle2D(0, -1, 10, 1).toPolygon().points());
    EXPECT_TRUE(Polygon2D::createFromLineStroke({0, 0}, {10, 10}, 2).contains({5.5, 4.5}));
    EXPECT_FALSE(Polygon2D::createFromLineStroke({0, 0}, {10, 10}, 2).contains({6, 4}));
}
