#include <geometry/FluffyCloud.h>
#include <gtest/gtest.h>
#include <support/Near.h>

namespace {

PathFigure2D outlineOf(const FluffyCloud& cloud)
{
    return std::get<Path2D>(cloud.draw().front()).data.figures.at(0);
}

} // namespace

TEST(FluffyCloud, fillsItsBoundsWithBumps)
{
    const Rectangle2D bounds(0, 0, 100, 60);
    FluffyCloud cloud = FluffyCloud::createFromBounds(bounds, FluffyCloud::computeRadius(2), 2);
    cloud.measure();
    EXPECT_EQ(cloud.bounds, bounds);

    PathFigure2D outline = outlineOf(cloud);
    EXPECT_EQ(outline.arcCount(), 16);
    EXPECT_EQ(outline.segments.size(), 16);
    EXPECT_THAT(outline.computeBounds(), isNear(Rectangle2D(1, 1, 99, 59), 1e-5));
    EXPECT_THAT(outline.endPoint(), isNear(outline.startPoint));
    EXPECT_TRUE(outline.isClosed);
    EXPECT_FALSE(outline.isFilled);

    cloud.fillColor = ColorPalette::yellow;
    EXPECT_TRUE(outlineOf(cloud).isFilled);

    // With `isStretched`, the number of bumps is an integer: 5 on the long edges and 2 on the short ones.
    cloud.isStretched = true;
    EXPECT_EQ(outlineOf(cloud).arcCount(), 14);
}

TEST(FluffyCloud, fitsIntoBoundsOfAnySize)
{
    const float thickness = 2;
    for (int width = 3; width <= 60; ++width)
        for (int height = 3; height <= 60; ++height) {
            const Rectangle2D bounds(10, 20, 10 + width, 20 + height);
            for (const bool isRound : {false, true}) {
                const PathFigure2D outline = outlineOf(FluffyCloud::createFromBounds(bounds, 10, thickness, isRound));
                ASSERT_GE(outline.arcCount(), 4) << width << " x " << height;
                ASSERT_TRUE(bounds.contains(outline.computeBounds().inflate(thickness), 0.01))
                    << width << " x " << height;
            }
        }

    // With bumps of the normal size, those at the corners would be covered, and the cloud would not reach its bounds.
    const PathFigure2D flat = outlineOf(FluffyCloud::createFromBounds({0, 0, 206.431, 39.6161}, 16.7889F, 3.35778F));
    EXPECT_GT(flat.computeBounds(3.35778F).width(), 200);

    const auto plainOutlineOf = [](const Rectangle2D& bounds, float radius, float strokeThickness) {
        const PathFigure2D outline = outlineOf(FluffyCloud::createFromBounds(bounds, radius, strokeThickness));
        EXPECT_EQ(outline.lineCount(), 3);
        return outline.computeBounds();
    };
    EXPECT_EQ(plainOutlineOf({0, 0, 2, 30}, 10, 2), Rectangle2D(1, 1, 1, 29)); // bounds as narrow as the stroke
    EXPECT_EQ(plainOutlineOf({0, 0, 20, 30}, 0, 0), Rectangle2D(0, 0, 20, 30)); // radius 0
    // The bumps would be too small to be visible, so the outline has none.
    EXPECT_EQ(plainOutlineOf({0, 0, 2e6, 3e6}, 1, 0), Rectangle2D(1, 1, 2e6 - 1, 3e6 - 1));
}

TEST(FluffyCloud, bumpsPointOutwardsForBothDirectionsOfThePolygon)
{
    std::vector<Point2D> corners{{0, 0}, {60, 0}, {60, 20}, {20, 20}, {20, 60}, {0, 60}};
    for (const bool isReversed : {false, true}) {
        if (isReversed)
            std::ranges::reverse(corners);
        for (const double overshoot : {0.0, 0.3}) {
            FluffyCloud cloud;
            cloud.shape = Polygon2D(corners);
            cloud.radius = 5;
            cloud.overshoot = overshoot;
            EXPECT_THAT(outlineOf(cloud).computeBounds(), isNear(Rectangle2D(-5, -5, 65, 65), 1e-5));

            cloud.isInverted = true;
            EXPECT_TRUE(Rectangle2D(-5, -5, 65, 65).inflate(-1).contains(outlineOf(cloud).computeBounds()));
        }
    }
}
