#include <framework/Errors.h>
#include <gtest/gtest.h>
#include <numbers>
#include <support/Printing.h>

TEST(Rectangle, edgesAreSorted)
{
    EXPECT_EQ(Rectangle2D(10, 20, 0, 5), Rectangle2D(0, 5, 10, 20));
    EXPECT_EQ(Rectangle2D(0, 0, 10, 10).withMinX(15), Rectangle2D(10, 0, 15, 10));
    EXPECT_EQ(Rectangle2D(1, 0, 3, 2).scale(-1, 1), Rectangle2D(-3, 0, -1, 2));
    EXPECT_TRUE(std::isnan(Rectangle2D(5, 0, std::nan(""), 1).minX()));
}

TEST(Rectangle, uniteIgnoresEmptyRectanglesButNotPoints)
{
    const Rectangle2D page(10, 10, 20, 20);
    EXPECT_EQ(Rectangle2D().unite(page), page);
    EXPECT_EQ(page.unite(Rectangle2D()), page);
    EXPECT_EQ(page.unite(Rectangle2D(5, 5, 5, 5)), Rectangle2D(5, 5, 20, 20));
    EXPECT_EQ(Rectangle2D().unite(Point2D(3, 4)), Rectangle2D(3, 4, 3, 4));
    EXPECT_EQ(
        Rectangle2D::fromUnion(std::array{Rectangle2D(), page, Rectangle2D(0, 15, 1, 30)}), Rectangle2D(0, 10, 20, 30));
    EXPECT_TRUE(Rectangle2D::fromUnion({}).isEmpty());
}

TEST(Rectangle, touchingRectanglesHaveAnEmptyIntersection)
{
    const Rectangle2D left(0, 0, 10, 10);
    EXPECT_TRUE(left.intersectsWith(Rectangle2D(10, 0, 20, 10)));
    EXPECT_TRUE(left.intersect({10, 0, 20, 10}).isEmpty());
    EXPECT_TRUE(left.intersect({12, 12, 20, 20}).isEmpty());
    EXPECT_EQ(left.intersect({5, -5, 20, 5}), Rectangle2D(5, 0, 10, 5));
}

TEST(Rectangle, containsIncludesEdgesAndTolerance)
{
    const Rectangle2D box(0, 0, 10, 10);
    EXPECT_TRUE(box.contains(Point2D(10, 5)));
    EXPECT_FALSE(box.contains(Point2D(10.001, 5)));
    EXPECT_TRUE(box.contains(Point2D(10.001, 5), 0.01));
    EXPECT_FALSE(box.contains(Rectangle2D(5, 5, 10.1, 6)));
    EXPECT_TRUE(box.wrapsHorizontally({2, 5, 8, 15}));
    EXPECT_FALSE(box.wrapsHorizontally({2, 11, 8, 15}));
    EXPECT_FALSE(box.wrapsVertically({2, 5, 8, 15}));
}

TEST(Rectangle, intersectsLinesThatEndOutside)
{
    const Rectangle2D box(0, 0, 10, 10);
    EXPECT_TRUE(box.intersectsWith(Line2D(-5, 5, 15, 6)));
    EXPECT_TRUE(box.intersectsWith(Line2D(2, 2, 3, 3)));
    EXPECT_FALSE(box.intersectsWith(Line2D(-5, 8, 5, 18)));
}

TEST(Rectangle, relativePointsRespectTheDirectionOfTheYAxis)
{
    const Rectangle2D box(1, 2, 11, 22);
    struct {
        RelativePoint name;
        Point2D page, screen;
    } const cases[] = {
        {RelativePoint::TopLeft, {1, 22}, {1, 2}},
        {RelativePoint::TopCenter, {6, 22}, {6, 2}},
        {RelativePoint::TopRight, {11, 22}, {11, 2}},
        {RelativePoint::CenterLeft, {1, 12}, {1, 12}},
        {RelativePoint::Center, {6, 12}, {6, 12}},
        {RelativePoint::CenterRight, {11, 12}, {11, 12}},
        {RelativePoint::BottomLeft, {1, 2}, {1, 22}},
        {RelativePoint::BottomCenter, {6, 2}, {6, 22}},
        {RelativePoint::BottomRight, {11, 2}, {11, 22}},
    };
    for (const auto& [name, page, screen] : cases) {
        EXPECT_EQ(box.getPoint(name), page);
        EXPECT_EQ(box.getScreenPoint(name), screen);
        EXPECT_EQ(box.getRelativePoint(name), page - Point2D(1, 2));
        EXPECT_EQ(Rectangle2D(0, 0, 4, 4).alignWith(box, name).getPoint(name), page);
    }
    EXPECT_THROW(box.getPoint(RelativePoint(9)), ArgumentOutOfRangeError);
    EXPECT_EQ(box.topSide(), Line2D(11, 22, 1, 22));
    EXPECT_EQ(Rectangle2D::fromCorner(Corner::TopLeft, {0, 0}, 3, 4), Rectangle2D(0, -4, 3, 0));
}

TEST(Rectangle, padMovesEachEdgeAndInflateChangesTheTotalSize)
{
    const Rectangle2D box(0, 0, 10, 10);
    EXPECT_EQ(box.pad(1, 2, 3, 4), Rectangle2D(-1, -4, 13, 12));
    EXPECT_EQ(box.inflate(2), Rectangle2D(-1, -1, 11, 11));
}

TEST(Rectangle, fitInsideCentersOrScalesAboutTheOrigin)
{
    EXPECT_EQ(Rectangle2D(0, 0, 100, 50).fitInside({0, 0, 10, 10}), Rectangle2D(0, 2.5, 10, 7.5));
    double scale = 0;
    EXPECT_EQ(Rectangle2D(20, 20, 120, 70).fitInside(10, 10, &scale), Rectangle2D(2, 2, 12, 7));
    EXPECT_EQ(scale, 0.1);
    EXPECT_EQ(Rectangle2D(0, 0, 10, 20).fitToHeight(10, &scale), Rectangle2D(0, 0, 5, 10));
}

TEST(Rectangle, fitsBetweenObstacles)
{
    const Rectangle2D bounds(0, 0, 100, 100);
    struct {
        std::vector<Rectangle2D> obstacles;
        Rectangle2D remaining;
    } const cases[] = {
        {{{50, 0, 60, 100}}, {0, 0, 50, 100}},
        {{{0, 50, 100, 60}}, {0, 0, 100, 50}},
        {{{50, 50, 60, 60}}, {0, 0, 50, 50}},
        {{{2, 2, 5, 5}, {0, 50, 100, 60}}, {5, 5, 100, 50}},
        {{{5, 5, 20, 20}, {0, 50, 100, 60}}, {}},
        {{{200, 0, 300, 100}}, bounds},
    };
    for (const auto& [obstacles, remaining] : cases)
        EXPECT_EQ(Rectangle2D::fitBetween(bounds, obstacles, {10, 10}), remaining);
    EXPECT_THROW(Rectangle2D::fitBetween(bounds, cases[0].obstacles, {-1, 0}), ArgumentError);
}

TEST(Rectangle, resizingStopsAtTheOppositeCornerOrFlips)
{
    struct {
        Rectangle2D before;
        Point2D offset;
        Corner corner;
        bool preserveRatio, allowInversion;
        Rectangle2D after;
    } const cases[] = {
        {{0, 0, 10, 10}, {-15, 0}, Corner::TopRight, false, true, {-5, 0, 0, 10}},
        {{0, 0, 10, 10}, {-15, 0}, Corner::TopRight, false, false, {0, 0, 0, 10}},
        {{0, 0, 10, 10}, {15, 15}, Corner::BottomLeft, false, false, {10, 10, 10, 10}},
        {{0, 0, 10, 20}, {10, 10}, Corner::TopRight, true, false, {0, 0, 15, 30}},
        {{0, 0, 10, 20}, {-10, 0}, Corner::BottomLeft, true, false, {0, 0, 10, 20}},
        {{0, 0, 0, 20}, {5, 5}, Corner::TopRight, true, false, {0, 0, 5, 25}},
    };
    for (const auto& row : cases)
        EXPECT_EQ(row.before.resize(row.offset, row.corner, row.preserveRatio, row.allowInversion), row.after);
}

TEST(Rectangle, dividesFromTheBottomRowUp)
{
    const Rectangle2D box(0, 0, 30, 20);
    const auto cells = box.divide(2, 3);
    ASSERT_EQ(cells.size(), 6U);
    EXPECT_EQ(cells[2], Rectangle2D(20, 0, 30, 10));
    EXPECT_EQ(cells[3], Rectangle2D(0, 10, 10, 20));
    EXPECT_EQ(box.divideGrid(2, 3)[1][0], cells[3]);
    EXPECT_EQ(box.divideVertically(2)[1], Rectangle2D(0, 10, 30, 20));
    EXPECT_TRUE(box.divideHorizontally(0).empty());
}

TEST(Rectangle, transformationMapsToTheDestination)
{
    const Rectangle2D destination(100, 100, 120, 140);
    const Matrix2D matrix = Rectangle2D(0, 0, 10, 10).computeTransformation(destination);
    EXPECT_EQ(Point2D(10, 10).transform(matrix), Point2D(120, 140));
    EXPECT_EQ(Point2D(0, 0).transform(matrix), Point2D(100, 100));

    const Matrix2D ofLine = Rectangle2D(5, 0, 5, 10).computeTransformation(destination);
    EXPECT_EQ(Point2D(5, 10).transform(ofLine), Point2D(100, 140));

    const Matrix2D turn = Matrix2D::createRotation(PageRotation::Clockwise90);
    const Matrix2D afterTurn = Rectangle2D(0, 0, 10, 20).computeTransformation(destination, turn);
    EXPECT_EQ(Point2D(10, 0).transform(turn * afterTurn), Point2D(100, 100));
}

TEST(Rectangle, pointsOutsideAreMovedToTheNearestEdge)
{
    const Rectangle2D box(0, 0, 10, 10);
    EXPECT_EQ(Point2D(13, 14).fitIn(box), Point2D(10, 10));
    EXPECT_EQ(Point2D(13, 14).distanceTo(box), 5);
    EXPECT_EQ(Point2D(3, 4).distanceTo(box), 0);
    EXPECT_THROW(Point2D(3, 4).fitIn({1, 1, 1, 5}), ArgumentError);
}

TEST(Rectangle, textContainsEdgesAndSize)
{
    EXPECT_EQ(Rectangle2D(0, 0, 1.5, 2).toString(2), "L=0.00  T=0.00  R=1.50  B=2.00  S=1.50 x 2.00");
}
