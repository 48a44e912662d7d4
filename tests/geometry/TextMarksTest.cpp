#include <geometry/TextMarks.h>
#include <gtest/gtest.h>
#include <support/Near.h>
#include <support/SimpleCanvas.h>

namespace {

TextQuad2D lineOfText(double x, double y, double length)
{
    return Rectangle2D(x, y, x + length, y + 4).toQuadrilateral();
}

PathGeometry2D geometryOf(const IVectorGraphic& graphic)
{
    return std::get<Path2D>(graphic.draw().front()).data;
}

PathFigure2D waveOf(double length, bool autoFit = true, const Line2D& selectionLine = {0, 0, 1, 0})
{
    TextSquiggles squiggles;
    squiggles.regions = {lineOfText(10, 5, length)};
    squiggles.autoFit = autoFit;
    squiggles.selectionLine = selectionLine;
    return geometryOf(squiggles).figures.at(0);
}

} // namespace

TEST(TextMarks, areDrawnOnEachLineOfText)
{
    const std::vector<TextQuad2D> regions{lineOfText(0, 0, 10), lineOfText(0, 8, 5)};
    TextHighlight highlight;
    highlight.regions = regions;
    const PathGeometry2D areas = geometryOf(highlight);
    EXPECT_EQ(areas.abbreviation(),
        "M0.00,0.00 L10.00,0.00 L10.00,4.00 L0.00,4.00 ZM0.00,8.00 L5.00,8.00 L5.00,12.00 "
        "L0.00,12.00 Z");
    EXPECT_TRUE(areas.figures[1].isFilled);
    EXPECT_EQ(areas.fillRule, FillRule2D::Nonzero);
    highlight.updateBounds();
    EXPECT_EQ(highlight.bounds, Rectangle2D(0, 0, 10, 12));

    TextUnderline underline;
    underline.regions = regions;
    underline.thickness = 2;
    EXPECT_EQ(geometryOf(underline).abbreviation(), "M0.00,0.00 L10.00,0.00 M0.00,8.00 L5.00,8.00 ");
    EXPECT_EQ(underline.computeBounds(regions), Rectangle2D(0, -1, 10, 9));

    TextStrikeout strikeout;
    strikeout.regions = regions;
    EXPECT_EQ(geometryOf(strikeout).abbreviation(), "M0.00,2.00 L10.00,2.00 M0.00,10.00 L5.00,10.00 ");
}

TEST(TextMarks, selectionIsVisibleOnDarkPages)
{
    TextSelection selection;
    selection.color = ColorPalette::blue.withAlpha(100);
    selection.regions = {lineOfText(0, 0, 10)};
    const auto elements = selection.draw();
    ASSERT_EQ(elements.size(), 2);
    EXPECT_EQ(elements[0]->blendMode, BlendMode2D::Multiply); // darkens white pages
    EXPECT_EQ(elements[1]->blendMode, BlendMode2D::Normal); // lightens dark pages
    EXPECT_EQ(elements[1]->fill, ColorComponents(0x1AFFFFFF));

    selection.enableDarkBackgroundSupport = false;
    EXPECT_EQ(selection.draw().size(), 1);
}

TEST(TextSquiggles, coverTheWholeLine)
{
    struct {
        double length;
        bool autoFit;
        std::size_t curveCount;
    } const cases[] = {
        {35, true, 21}, // 10 complete waves; the first and the last curve are halves
        {5, true, 4}, // one and a half waves
        {2, true, 3},
        {0.5, false, 1},
        {5, false, 4},
    };
    for (const auto& [length, autoFit, curveCount] : cases) {
        const PathFigure2D wave = waveOf(length, autoFit);
        EXPECT_EQ(wave.segments.size(), curveCount) << length;
        EXPECT_NEAR(wave.startPoint.x, 10, 1e-6) << length;
        EXPECT_NEAR(wave.endPoint().x, 10 + length, 1e-6) << length;
    }

    const PathFigure2D wave = waveOf(35);
    EXPECT_THAT(wave.segments[0].point(), isNear(Point2D(10.875, 5.5)));
    EXPECT_THAT(wave.segments[1].point(), isNear(Point2D(12.625, 4.5)));
    // With a backward selection, the wave starts at the other end.
    EXPECT_NEAR(waveOf(35, true, {1, 0, 0, 0}).startPoint.x, 45, 1e-6);
}

TEST(TextSquiggles, numberOfWavesIsLimited)
{
    SimpleCanvas::install();
    TextSquiggles squiggles;
    squiggles.regions = {lineOfText(0, 0, 0.05), lineOfText(0, 0, 1e12)};
    EXPECT_EQ(geometryOf(squiggles).figures.size(), 1);
    EXPECT_LE(geometryOf(squiggles).cubicBezierCount(), 20'001);

    squiggles.period = -1;
    EXPECT_THROW(squiggles.draw(), ArgumentOutOfRangeError);
    squiggles.period = 3.5;

    const std::vector<TextQuad2D> others{lineOfText(10, 10, 20)};
    EXPECT_THAT(squiggles.computeBounds(others), isNear(Rectangle2D(10, 9, 30, 14), 0.6));
}
