#include <geometry/LineArrow.h>
#include <gtest/gtest.h>
#include <support/Near.h>
#include <support/SimpleCanvas.h>

using testing::ElementsAre;
using enum LineEndStyle;

namespace {

std::vector<PathFigure2D> figuresOf(const Line2D& line, LineEndStyle startStyle, LineEndStyle endStyle, float thickness)
{
    return LineArrow::create(line, startStyle, endStyle, thickness, ColorPalette::black).data.figures;
}

} // namespace

TEST(LineArrow, arrowHeadsEndAtTheEndOfTheLine)
{
    const auto figures = figuresOf({0, 0, 100, 0}, None, ArrowOpen, 2);
    ASSERT_EQ(figures.size(), 2);
    EXPECT_THAT(figures[0].getVertices(),
        ElementsAre(isNear(Point2D(84.144, -8), 1e-3), isNear(Point2D(98, 0)), isNear(Point2D(84.144, 8), 1e-3)));
    EXPECT_THAT(figures[1].getVertices(), ElementsAre(Point2D(0, 0), isNear(Point2D(98, 0))));
    EXPECT_FALSE(figures[0].isClosed);

    // On a short line, each head takes two fifths of the length.
    const auto shortLine = figuresOf({0, 0, 20, 0}, None, ArrowOpen, 2);
    EXPECT_NEAR(shortLine[0].startPoint.distanceTo({18, 0}), 7.2, 1e-5);

    const auto bothEnds = figuresOf({0, 0, 100, 0}, ArrowClosed, ArrowClosed, 1);
    EXPECT_THAT(bothEnds[2].getVertices(), ElementsAre(isNear(Point2D(1, 0)), isNear(Point2D(99, 0))));
}

TEST(LineArrow, allStylesAreDrawnAtTheCorrectEnd)
{
    const double wing = 8 * std::cos(Angle::toRadians(30));
    const Point2D slash = Angle(2 * std::acos(-1) / 7).unitPoint() * 3;
    struct {
        LineEndStyle style;
        Rectangle2D bounds;
        bool isFilled;
    } const cases[] = {
        {Square, {96, -4, 104, 4}, true},
        {Circle, {97, -3, 103, 3}, true},
        {Diamond, {{100, 0}, 6 * std::sqrt(2), 6 * std::sqrt(2)}, true},
        {ArrowOpen, {99 - wing, -4, 99, 4}, false},
        {ArrowOpenReversed, {100, -4, 100 + wing, 4}, false},
        {ArrowClosed, {99 - wing, -4, 99, 4}, true},
        {ArrowClosedReversed, {100, -4, 100 + wing, 4}, true},
        {Butt, {100, -3, 100, 3}, false},
        {Slash, {Point2D(100, 0) - slash, Point2D(100, 0) + slash}, false},
    };
    for (const auto& [style, bounds, isFilled] : cases) {
        const auto atEnd = figuresOf({0, 0, 100, 0}, None, style, 1).front();
        EXPECT_THAT(atEnd.computeBounds(), isNear(bounds, 1e-5)) << int(style);
        EXPECT_EQ(atEnd.isFilled, isFilled) << int(style);
        EXPECT_EQ(atEnd.isClosed, isFilled) << int(style);

        const auto atStart = figuresOf({100, 0, 0, 0}, style, None, 1).front();
        EXPECT_THAT(atStart.computeBounds(), isNear(bounds, 1e-5)) << int(style);
    }
    EXPECT_THROW(figuresOf({0, 0, 100, 0}, None, LineEndStyle(10), 1), ArgumentOutOfRangeError);
}

TEST(LineArrow, arrowHeadsOfShortLinesAreNotReversed)
{
    EXPECT_TRUE(figuresOf({5, 5, 5, 5}, None, ArrowOpen, 4).front().segments.empty());
    for (const PathFigure2D& figure : figuresOf({0, 0, 3, 0}, None, ArrowClosed, 4))
        EXPECT_THAT(figure.computeBounds(), isNear(Rectangle2D(), 1e-6));
}

TEST(LineArrow, measuredLinesHaveEndMarksAndAReadableLabel)
{
    SimpleCanvas::install();
    struct {
        Line2D line;
        double pageRotation;
        Point2D textStart, textEnd;
    } const cases[] = {
        {{0, 0, 100, 0}, 0, {40, 4}, {60, 4}},
        {{100, 0, 0, 0}, 0, {40, 4}, {60, 4}},
        {{0, 0, 100, 0}, 180, {60, -4}, {40, -4}},
        {{0, 0, 0, 100}, 90, {4, 60}, {4, 40}},
    };
    for (const auto& [line, pageRotation, textStart, textEnd] : cases) {
        LineArrow arrow;
        arrow.line = line;
        arrow.labelText = "2 cm";
        arrow.labelSize = 10; // makes the label 20 wide
        arrow.targetRotation = Angle::fromDegrees(pageRotation);
        arrow.includeMeasurementButts = true;

        const auto elements = arrow.draw();
        ASSERT_EQ(elements.size(), 2);
        EXPECT_THAT(Point2D(0, 0).transform(elements[1]->transform), isNear(textStart, 1e-4)) << pageRotation;
        EXPECT_THAT(Point2D(20, 0).transform(elements[1]->transform), isNear(textEnd, 1e-4)) << pageRotation;

        const auto& figures = std::get<Path2D>(elements[0]).data.figures;
        ASSERT_EQ(figures.size(), 3);
        EXPECT_THAT((figures[1].startPoint + figures[1].endPoint()) / 2, isNear(line.point1));
        EXPECT_THAT((figures[2].startPoint + figures[2].endPoint()) / 2, isNear(line.point2));
        EXPECT_NEAR(figures[1].getLines().front().length(), 9, 1e-5);
        EXPECT_NEAR((figures[2].endPoint() - figures[2].startPoint).dot(line.asVector()), 0, 1e-5);
    }
}
