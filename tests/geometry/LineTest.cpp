#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <support/Printing.h>

using std::numbers::pi;

TEST(Line, parallelSegmentsNeverIntersect)
{
    EXPECT_TRUE(Line2D(0, 0, 2, 2).intersectsWith({2, 2, 4, 0}));
    EXPECT_TRUE(Line2D(0, 0, 2, 2).intersectsWith({0, 2, 2, 0}));
    EXPECT_FALSE(Line2D(0, 0, 2, 2).intersectsWith({3, 0, 0, 9}));
    EXPECT_FALSE(Line2D(0, 0, 2, 0).intersectsWith({1, 0, 3, 0}));
}

TEST(Line, tryIntersectExtendsOnlyTheOtherLine)
{
    EXPECT_FALSE(Line2D(0, 0, 1, 0).tryIntersect({5, -1, 5, 1}));
    EXPECT_EQ(Line2D(5, -1, 5, 1).tryIntersect({0, 0, 1, 0}), Point2D(5, 0));
}

TEST(Line, roundingErrorsDoNotHideIntersectionsOfHorizontalSegments)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 100);
    for (int i = 0; i < 1000; ++i) {
        const double y = place(random);
        const Line2D level(0, y, 100, y);
        const Line2D other(place(random), y - 1 - place(random), place(random), y + 1 + place(random));
        ASSERT_TRUE(level.tryIntersect(other)) << i;
        EXPECT_EQ(level.tryIntersect(other)->y, y);
    }
}

TEST(Line, cutStartAndCutEndShortenTheLine)
{
    const Line2D line(0, 0, 10, 0);
    EXPECT_EQ(line.cutEnd(2), Line2D(0, 0, 8, 0));
    EXPECT_EQ(line.cutStart(2), Line2D(2, 0, 10, 0));
    EXPECT_EQ(line.cutEnd(12), Line2D(0, 0, -2, 0));
}

TEST(Line, snapsToAnglesAndSquares)
{
    const Line2D snapped = Line2D(0, 0, 10, 1).snapTo(pi / 4);
    EXPECT_TRUE(snapped.point2.equalTo({std::sqrt(101), 0}, 1e-9));
    EXPECT_EQ(Line2D(0, 0, 4, -10).withUniformBounds(), Line2D(0, 0, 4, -4));
    EXPECT_EQ(Line2D(1, 1, -9, 5).withUniformBounds(), Line2D(1, 1, -3, 5));
}

TEST(Line, projectionReturnsPointAndRatio)
{
    double ratio = 0;
    EXPECT_EQ(Line2D(2, 2, 6, 2).project({8, 5}, &ratio), Point2D(8, 2));
    EXPECT_EQ(ratio, 1.5);
}

namespace {

const TextQuad2D word = Rectangle2D(0, 0, 10, 2).toQuadrilateral();
const TextQuad2D rightToLeft{{10, 0}, {0, 0}, {0, 2}, {10, 2}};

} // namespace

TEST(TextQuad, normalizeMakesRotatedTextHorizontal)
{
    struct {
        TextQuad2D quad;
        double turn;
    } const cases[] = {
        {word, 0}, {word, 0.3}, {word, pi / 2}, {word, 3}, {rightToLeft, 0}, {rightToLeft, 0.3}, {rightToLeft, -2}};
    for (const auto& [quad, turn] : cases) {
        const TextQuad2D turned = quad.transform(Matrix2D::createRotation(turn, {50, 60}));
        const auto [rectangle, matrix] = turned.normalize();
        EXPECT_NEAR(rectangle.width(), 10, 1e-9) << turn;
        EXPECT_NEAR(rectangle.height(), 2, 1e-9) << turn;
        EXPECT_TRUE(turned.point1.transform(matrix).equalTo(rectangle.bottomLeft(), 1e-9)) << turn;
    }
    EXPECT_TRUE(word.normalize().matrix.isIdentity());
}

TEST(TextQuad, hitTestsRespectTheRotation)
{
    const Matrix2D turn = Matrix2D::createRotation(pi / 4);
    const TextQuad2D turned = word.transform(turn);
    EXPECT_TRUE(turned.contains(Point2D(9, 1).transform(turn)));
    EXPECT_FALSE(turned.contains(Point2D(9, 3).transform(turn))); // inside of the bounds, but not of the quad
    EXPECT_NEAR(Point2D(13, 6).transform(turn).distanceTo(turned), 5, 1e-6);
    EXPECT_TRUE(turned.intersectsWith(Line2D(5, -1, 5, 3).transform(turn)));
    EXPECT_EQ(Point2D().distanceTo(TextQuad2D()), std::numeric_limits<double>::max());
    const Line2D drag = Line2D(Point2D(5, 1), Point2D(20, 1)).transform(turn).fitIn(turned);
    EXPECT_TRUE(drag.point2.equalTo(Point2D(10, 1).transform(turn), 1e-9));
}

TEST(TextQuad, unionAndSpaceFollowTheRotation)
{
    const Matrix2D turn = Matrix2D::createRotation(0.3);
    const TextQuad2D next = Rectangle2D(12, -1, 20, 2).toQuadrilateral().transform(turn);
    const TextQuad2D joined = word.transform(turn) + next;
    const TextQuad2D space = TextQuad2D::createSpace(word.transform(turn), next);
    const auto expectQuad = [&](const TextQuad2D& quad, const Rectangle2D& expected) {
        const TextQuad2D back = quad.transform(turn.inverse());
        EXPECT_TRUE(back.point1.equalTo(expected.bottomLeft(), 1e-9));
        EXPECT_TRUE(back.point3.equalTo(expected.topRight(), 1e-9));
    };
    expectQuad(joined, {0, -1, 20, 2});
    expectQuad(space, {10, -1, 12, 2});
    // Where a line changes between left-to-right and right-to-left text, the next word can be on either side.
    const TextQuad2D hebrew = rightToLeft.transform(Matrix2D::createTranslation({20, 0}));
    for (const TextQuad2D& gap : {TextQuad2D::createSpace(hebrew, word), TextQuad2D::createSpace(word, hebrew)})
        EXPECT_EQ(gap.bounds(), Rectangle2D(10, 0, 20, 2));
}

TEST(TextQuad, sameFlowIsDetectedAt180Degrees)
{
    const auto turned = [](double angle) { return word.transform(Matrix2D::createRotation(angle)); };
    EXPECT_TRUE(turned(pi - 0.001).isSameFlow(turned(-pi + 0.001), 0.01));
    EXPECT_TRUE(turned(0.001).isSameFlow(word, 0.01));
    EXPECT_FALSE(turned(0.001).isSameFlow(word));
    EXPECT_FALSE(word.isSameFlow(rightToLeft, 10));
}

TEST(TextQuad, detectsTheDirectionOfASelection)
{
    const TextQuad2D upwards = word.transform(Matrix2D::createRotation(pi / 2));
    EXPECT_TRUE(upwards.isOpposing({0, 0, 1, 5}, true)); // along the text and towards the next line
    EXPECT_TRUE(upwards.isOpposing({0, 0, 1, 5}, false));
    EXPECT_FALSE(upwards.isOpposing({0, 0, -1, -5}, true));
    EXPECT_FALSE(upwards.isOpposing({0, 0, -1, -5}, false));
}
