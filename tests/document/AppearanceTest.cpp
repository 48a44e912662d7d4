#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <gtest/gtest.h>
#include <support/FakeCanvas.h>
#include <support/FakePage.h>
#include <support/Printing.h>

namespace {

class Appearance : public testing::Test {
protected:
    void SetUp() override { FakeCanvas::install(); }

    std::shared_ptr<DataMeasure> feet = DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2);
};

} // namespace

TEST_F(Appearance, strokesLieInsideTheBounds)
{
    const auto record = DataRectangle::createNew(nullptr, {0, 0, 100, 50}, 4, ColorPalette::red, 0);
    const auto& appearance = *record->dataAppearance();
    EXPECT_EQ(appearance.bounds(), Rectangle2D(0, 0, 100, 50));
    ASSERT_EQ(appearance.pathCount(), 1);
    const PathFigure2D figure = appearance.paths().front().data.figures.front();
    EXPECT_EQ(figure.computeBounds(), Rectangle2D(2, 2, 98, 48));
    EXPECT_FALSE(figure.isFilled);
}

TEST_F(Appearance, measuredShapesHaveALabel)
{
    const auto page = std::make_shared<FakePage>();
    const auto line = DataLine::createNew(
        page, {100, 100, 172, 100}, LineEndStyle::None, LineEndStyle::None, 1, ColorPalette::red, 0, feet);
    EXPECT_EQ(line->contents(), u"2.00ft");
    EXPECT_TRUE(line->bounds().contains(line->dataAppearance()->text().front().computeBounds()));

    const auto rectangle = DataRectangle::createNewWithArea(page, {0, 0, 72, 36}, 1, ColorPalette::red, 0, feet);
    EXPECT_EQ(rectangle->contents(), u"2.00sq ft");
}

TEST_F(Appearance, areaLabelsFitInsideAndAreUprightOnRotatedPages)
{
    const auto label = [this](PageRotation rotation, const Rectangle2D& bounds) {
        const auto page = std::make_shared<FakePage>(rotation);
        return DataRectangle::createNewWithArea(page, bounds, 2, ColorPalette::red, 0, feet)
            ->dataAppearance()
            ->text()
            .front();
    };
    const Text2D large = label(PageRotation::None, {0, 0, 200, 100});
    EXPECT_FLOAT_EQ(large.fontSize, 10.2F);
    EXPECT_TRUE(large.computeBounds().center().equalTo({100, 50}, 1e-9));

    const Text2D small = label(PageRotation::None, {0, 0, 20, 10});
    EXPECT_TRUE(Rectangle2D(2, 2, 18, 8).contains(small.computeBounds(), 1e-4));

    const Text2D turned = label(PageRotation::Clockwise90, {0, 0, 200, 100});
    EXPECT_TRUE(turned.computeBounds().center().equalTo({100, 50}, 1e-9));
    EXPECT_TRUE(Point2D(1, 0).transform(turned.transform).x == Point2D().transform(turned.transform).x);
    EXPECT_GT(Point2D(1, 0).transform(turned.transform).y, Point2D().transform(turned.transform).y);

    // On a rotated page, the label runs along the long side of this narrow shape, so it is not reduced to the width of
    // the shape. The label must not extend the bounds, because later edits calculate the area from them.
    const auto page = std::make_shared<FakePage>(PageRotation::Clockwise90);
    const Rectangle2D narrow(0, 0, 14, 200);
    const auto column = DataRectangle::createNewWithArea(page, narrow, 1, ColorPalette::red, 0, feet);
    EXPECT_GT(column->dataAppearance()->text().front().fontSize, 8);
    EXPECT_EQ(column->bounds(), narrow);
}

// Free text must start in the corner of its box that is at the upper left when the page is displayed. `firstLetter` is
// the expected position of the first character.
TEST_F(Appearance, freeTextIsUprightOnRotatedPages)
{
    const Rectangle2D bounds(100, 200, 160, 220);
    const std::pair<PageRotation, Rectangle2D> cases[] = {
        {PageRotation::None, {100, 210, 105, 220}},
        {PageRotation::Clockwise90, {100, 200, 110, 205}},
        {PageRotation::Clockwise180, {155, 200, 160, 210}},
        {PageRotation::Clockwise270, {150, 215, 160, 220}},
    };
    for (const auto& [rotation, firstLetter] : cases) {
        const auto page = std::make_shared<FakePage>(rotation);
        const auto record = DataFreeText::createNew(page, QString(24, 'x'), bounds, 10, ColorPalette::black);
        // There is only one path, because the characters of FakeCanvas touch each other.
        const Path2D text = record->dataAppearance()->paths().front();
        const PathGeometry2D letters = text.data.clone(text.transform);
        EXPECT_EQ(letters.figures.front().computeBounds(), firstLetter) << static_cast<int>(rotation);
        EXPECT_EQ(FakeCanvas().computeBounds(letters, 0), bounds) << static_cast<int>(rotation);
    }
}

// Equal glyphs must have equal paths, so that text compresses well. Otherwise, a page of typed text takes 1.5 MB.
TEST_F(Appearance, equalGlyphsHaveEqualPaths)
{
    const auto letters = DataAppearance::createText("x x", 10, ColorPalette::black, {0, 0, 50, 10}, {})->paths();
    ASSERT_EQ(letters.size(), 2);
    EXPECT_EQ(letters[0].data, letters[1].data);
    EXPECT_NE(letters[0].transform, letters[1].transform);
}

TEST_F(Appearance, rotationOfAShapeIsStoredInTheMatrix)
{
    DataRectangle record;
    record.setStrokeThickness(2);
    const Angle angle = Angle::fromDegrees(30);
    const Rectangle2D upright(10, 10, 50, 30);
    const auto appearance = DataAppearance::from(record, angle, upright.rotate(angle, upright.center()));
    EXPECT_TRUE(appearance->bounds().equals(upright, 1e-9));
    EXPECT_NEAR(appearance->matrix().rotation().degrees(), 30, 1e-9);
}

TEST_F(Appearance, highlightsAreMultipliedWithTheText)
{
    DataTextHighlight mark;
    mark.setColor(ColorPalette::yellow);
    EXPECT_EQ(DataAppearance::from(mark), nullptr);

    mark.setRegions({Rectangle2D(10, 10, 60, 20).toQuadrilateral()});
    const auto appearance = DataAppearance::from(mark);
    EXPECT_EQ(appearance->bounds(), Rectangle2D(10, 10, 60, 20));
    EXPECT_EQ(appearance->paths().front().blendMode, BlendMode2D::Multiply);
}

TEST_F(Appearance, aLineWithoutLengthDrawsNothing)
{
    DataLine line;
    line.setLine({5, 5, 5, 5});
    line.setStrokeThickness(3);
    EXPECT_TRUE(DataAppearance::from(line)->isEmpty());
}
