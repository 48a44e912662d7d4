#include <geometry/PaperPatterns.h>
#include <gtest/gtest.h>
#include <support/Near.h>

namespace {

const Rectangle2D letter(0, 0, 612, 792);

// Returns the lines of an element in page coordinates.
std::vector<Line2D> linesOnPage(const IVectorElement2D& element)
{
    std::vector<Line2D> lines;
    for (const PathFigure2D& figure : std::get<Path2D>(element).data.figures)
        lines.push_back(Line2D(figure.startPoint, figure.endPoint()).transform(element->transform));
    return lines;
}

} // namespace

TEST(RuledPaper, collegePaperHasStandardSpacingAndMargin)
{
    const auto elements = RuledPaper::createForPage(RuledPaperType::College, letter).draw();
    ASSERT_EQ(elements.size(), 2);
    const auto rules = linesOnPage(elements[0]);
    EXPECT_THAT(rules[0], testing::Eq(Line2D(0, rules[0].point1.y, 612, rules[0].point1.y)));
    EXPECT_NEAR(rules[0].point1.y, 711.496, 5e-4);
    EXPECT_NEAR(rules[0].point1.y - rules[1].point1.y, 20.126, 5e-4);
    EXPECT_LT(rules.back().point1.y, 20.126);
    EXPECT_GT(rules.back().point1.y, 0);
    EXPECT_FLOAT_EQ(elements[0]->strokeThickness, 0.5669291615486145f);
    EXPECT_EQ(elements[0]->stroke.hexRgb(), "ADD8E6");

    const auto margin = linesOnPage(elements[1]);
    ASSERT_EQ(margin.size(), 1);
    EXPECT_NEAR(margin[0].point1.x, 90.709, 5e-4);
    EXPECT_EQ(margin[0].toRectangle().height(), 792);
    EXPECT_EQ(elements[1]->stroke, ColorPalette::red);
}

TEST(RuledPaper, otherTypesHaveTheirOwnSpacingAndMargin)
{
    struct {
        RuledPaperType type;
        double firstRule, spacing;
        std::optional<double> margin;
    } const cases[] = {
        {RuledPaperType::Narrow, 719.433, 18.142, {}},
        {RuledPaperType::Legal, 693.354, 24.661, 90.709},
        {RuledPaperType::Gregg, 767.339, 24.661, 306},
        {RuledPaperType::Pitman, 756, 36, 306},
    };
    for (const auto& [type, firstRule, spacing, margin] : cases) {
        const auto elements = RuledPaper::createForPage(type, letter).draw();
        const auto rules = linesOnPage(elements[0]);
        EXPECT_NEAR(rules[0].point1.y, firstRule, 1e-3) << int(type);
        EXPECT_NEAR(rules[0].point1.y - rules[1].point1.y, spacing, 1e-3) << int(type);
        ASSERT_EQ(elements.size(), margin ? 2 : 1) << int(type);
        if (margin)
            EXPECT_NEAR(linesOnPage(elements[1])[0].point1.x, *margin, 1e-3) << int(type);
    }
    EXPECT_THROW(RuledPaper::createForPage(RuledPaperType(5), letter), ArgumentOutOfRangeError);
}

TEST(RuledPaper, veryShortPagesHaveNoRules)
{
    const auto elements = RuledPaper::createForPage(RuledPaperType::College, {0, 0, 100, 10}).draw();
    EXPECT_TRUE(linesOnPage(elements[0]).empty());
}

TEST(QuadrillePaper, everyFifthLineIsThick)
{
    const auto elements = QuadrillePaper::createForPage(letter, Length::fromMillimeters(5)).draw();
    ASSERT_EQ(elements.size(), 2);
    const auto minor = linesOnPage(elements[0]);
    const auto major = linesOnPage(elements[1]);
    EXPECT_NEAR(minor[0].point1.y, 792 - 14.173, 5e-4);
    EXPECT_NEAR(minor[0].point1.y - minor[1].point1.y, 14.173, 5e-4);
    EXPECT_NEAR(major[0].point1.y, 792 - 70.866, 5e-4);
    EXPECT_NEAR(minor.back().point1.x - minor[minor.size() - 2].point1.x, 14.173, 5e-4);
    EXPECT_FLOAT_EQ(elements[0]->strokeThickness, 0.5669291615486145f);
    EXPECT_FLOAT_EQ(elements[1]->strokeThickness, 1.4173228740692139f);

    QuadrillePaper paper = QuadrillePaper::createForPage(letter, Length::fromMillimeters(5));
    paper.majorCount = 0;
    EXPECT_THROW(paper.draw(), ArgumentOutOfRangeError);
}

TEST(GraphPaper, startsAtTheTopOfThePage)
{
    const auto elements = GraphPaper::createForPage({0, 0, 30, 25}, Length::fromPostScriptPoints(10)).draw();
    const auto lines = linesOnPage(elements.at(0));
    ASSERT_EQ(lines.size(), 4);
    EXPECT_THAT(lines[0].toRectangle(), isNear(Rectangle2D(0, 15, 30, 15)));
    EXPECT_THAT(lines[1].toRectangle(), isNear(Rectangle2D(0, 5, 30, 5)));
    EXPECT_THAT(lines[2].toRectangle(), isNear(Rectangle2D(10, 0, 10, 25)));
    EXPECT_THAT(lines[3].toRectangle(), isNear(Rectangle2D(20, 0, 20, 25)));
}

TEST(IsometricGridPaper, slantedLinesRunFromEdgeToEdge)
{
    IsometricGridPaper paper = IsometricGridPaper::createForPage(letter, Length::from(0.5, LengthUnit::Inches));
    const auto lines = linesOnPage(paper.draw().at(0));
    const auto isOnEdge = [](const Point2D& point) {
        return letter.contains(point, 1e-6) && !letter.pad(-1e-6).contains(point);
    };
    int slantedCount = 0;
    for (const Line2D& line : lines) {
        EXPECT_TRUE(isOnEdge(line.point1) && isOnEdge(line.point2));
        if (line.left() == line.right())
            continue;
        ++slantedCount;
        EXPECT_NEAR(std::abs(std::tan(line.angle().radians)), std::tan(Angle::toRadians(30)), 1e-6);
    }
    EXPECT_EQ(lines.size() - slantedCount, 16); // the page is 17 half inches wide
    // Rising and falling lines cross the left edge, or its extension above or below the page, every 41.569 points.
    EXPECT_EQ(slantedCount, 28 + 27);

    paper.angle = 0;
    EXPECT_EQ(linesOnPage(paper.draw().at(0)).size(), 16);
    paper.angle = -0.1;
    EXPECT_THROW(paper.draw(), ArgumentOutOfRangeError);
}
