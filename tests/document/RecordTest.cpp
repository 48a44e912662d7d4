#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataTexts.h>
#include <document/DataViewport.h>
#include <gtest/gtest.h>
#include <support/FakeCanvas.h>
#include <support/FakePage.h>
#include <support/Printing.h>

namespace {

class Record : public testing::Test {
protected:
    void SetUp() override { FakeCanvas::install(); }

    static std::shared_ptr<DataPath> createStroke()
    {
        auto stroke = std::make_shared<DataPath>();
        stroke->setStrokeThickness(2);
        stroke->setInkPaths(PathGeometry2D(PathFigure2D::createLine({10, 10, 50, 30})));
        stroke->setAppearance(DataAppearance::from(*stroke));
        stroke->setBounds(stroke->dataAppearance()->bounds());
        return stroke;
    }
};

const Matrix2D toTheRight = Matrix2D::createTranslation({100, 0});

} // namespace

// Moves only change the matrix of the appearance, so a copy must take its position from there.
TEST_F(Record, copyOfAMovedStrokeHasItsNewPosition)
{
    const auto stroke = createStroke();
    const Rectangle2D drawn = stroke->bounds();
    stroke->transform(toTheRight);
    EXPECT_TRUE(stroke->bounds().equals(drawn + Point2D(100, 0), 1e-9));

    const auto copy = std::dynamic_pointer_cast<DataPath>(DataPageElementBase::createCopy(stroke, true));
    copy->transform(Matrix2D::createTranslation({0, 10}));
    EXPECT_TRUE(copy->bounds().equals(drawn + Point2D(100, 10), 1e-9));
    EXPECT_EQ(copy->inkPaths().figures.front().startPoint, Point2D(110, 20));
    EXPECT_EQ(copy->dataAppearance()->pathCount(), 1);
    EXPECT_EQ(stroke->inkPaths().figures.front().startPoint, Point2D(110, 10)) << "the copy must not share its ink";
}

TEST_F(Record, copiedImageKeepsItsPositionAndSize)
{
    const auto page = std::make_shared<FakePage>();
    const auto picture = DataRectangle::createNewImage(
        page, {200, 200, 400, 300}, true, false, "picture", 4000, 2000, PhotoOrientation::Normal);
    EXPECT_EQ(picture->bounds(), Rectangle2D(200, 200, 400, 300));

    const auto copy = DataPageElementBase::createCopy(picture, true);
    copy->transform(Matrix2D::createTranslation({10, -10}));
    EXPECT_TRUE(copy->bounds().equals({210, 190, 410, 290}, 1e-9));
}

TEST_F(Record, imagesAreUprightAndFitIntoTheAvailableArea)
{
    struct Case {
        PageRotation rotation;
        PhotoOrientation orientation;
        bool forceMaxBounds;
        Rectangle2D bounds;
        double angle; // rotation of the stored image on the page
    };
    // The image has 400 by 300 pixels. Cameras store photos in portrait format rotated by 90 degrees.
    const Rectangle2D wide(100, 150, 500, 450);
    const Rectangle2D tall(150, 100, 450, 500);
    const Case cases[] = {
        {PageRotation::None, PhotoOrientation::Normal, false, wide, 0},
        {PageRotation::None, PhotoOrientation::Normal, true, {0, 75, 600, 525}, 0},
        {PageRotation::None, PhotoOrientation::Rotate90, false, tall, 90},
        {PageRotation::Clockwise90, PhotoOrientation::Normal, false, tall, 90},
        {PageRotation::Clockwise90, PhotoOrientation::Rotate90, false, wide, 180},
    };
    for (const Case& c : cases) {
        const auto picture = DataRectangle::createNewImage(std::make_shared<FakePage>(c.rotation), {0, 0, 600, 600},
            c.forceMaxBounds, true, "picture", 400, 300, c.orientation);
        EXPECT_TRUE(picture->bounds().equals(c.bounds, 1e-6)) << picture->bounds().toString().toStdString();
        EXPECT_NEAR(picture->rotation().degrees(), c.angle, 1e-6);
        const auto& drawing = *picture->dataAppearance();
        const Rectangle2D drawn = drawing.bounds().transform(drawing.matrix()).bounds();
        EXPECT_NEAR(drawn.width() / drawn.height(), c.bounds.width() / c.bounds.height(), 1e-6) << "not distorted";
    }
}

TEST_F(Record, onlyCopiesGetANewId)
{
    const auto stroke = createStroke();
    stroke->setIndex(4);
    const auto record = DataAnnotationBase::createFrom(stroke);
    EXPECT_EQ(record->id(), stroke->id());
    EXPECT_EQ(record->associatedAnnotation(), stroke);
    EXPECT_EQ(record->index(), 4);
    EXPECT_EQ(record->dataAppearance()->pathCount(), 0) << "a shallow copy has no content";
    EXPECT_NE(DataAnnotationBase::createFrom(stroke, false, true)->id(), stroke->id());
}

TEST_F(Record, copiedViewportHasItsOwnMeasure)
{
    const auto page = std::make_shared<FakePage>();
    const auto viewport = DataViewport::createFrom(page, true);
    EXPECT_EQ(viewport->name(), u"Page 3");
    EXPECT_EQ(viewport->measurement()->ratioLabel(), u"1mm = 1mm");

    const auto copy = DataViewport::createCopy(viewport);
    EXPECT_NE(copy->id(), viewport->id());
    EXPECT_NE(copy->measurement()->distance().front(), viewport->measurement()->distance().front());
    EXPECT_TRUE(copy->measurement()->scaleY().empty());
}

TEST_F(Record, boundsOfACloudIncludeItsBumps)
{
    const auto cloud = DataRectangle::createCloudFromLineDrag({100, 100, 300, 200}, 3, ColorPalette::red, 0);
    EXPECT_TRUE(cloud->isCloudy());
    EXPECT_NEAR(cloud->borderEffectIntensity(), 3.4, 1e-6);
    EXPECT_EQ(cloud->bounds(), Rectangle2D(83.5, 83.5, 316.5, 216.5));
    EXPECT_FALSE(cloud->dataAppearance()->isEmpty());
}

TEST_F(Record, signatureIsUprightAndFitsIntoTheAvailableArea)
{
    const auto drawn = [](const Rectangle2D& bounds) {
        PathFigure2D triangle(bounds.topRight()); // lower right corner, because y points down
        triangle.appendLine(bounds.topLeft());
        triangle.appendLine(bounds.bottomLeft());
        triangle.isFilled = true;
        Path2D path{PathGeometry2D(std::move(triangle))};
        path.fill = ColorPalette::blue;
        return path;
    };
    struct Case {
        PageRotation rotation;
        Rectangle2D signature;
        Rectangle2D place; // expected bounds, in an area from 50, 50 to 150, 150
        Point2D lowerRight; // expected position of the corner that is at the lower right when the page is displayed
    };
    using enum PageRotation;
    const Case cases[] = {
        {None, {0, 0, 200, 100}, {50, 50, 150, 100}, {150, 50}},
        // This signature does not start at the corner of the signature pad.
        {None, {700, 300, 900, 400}, {50, 50, 150, 100}, {150, 50}},
        {Clockwise90, {0, 0, 200, 100}, {100, 50, 150, 150}, {150, 150}},
        {Clockwise180, {0, 0, 200, 100}, {50, 100, 150, 150}, {50, 150}},
        {Clockwise270, {0, 0, 200, 100}, {50, 50, 100, 150}, {50, 50}},
    };
    for (const Case& c : cases) {
        const auto record =
            DataPath::createFromDrawing(std::make_shared<FakePage>(c.rotation), drawn(c.signature), {50, 50, 150, 150});
        EXPECT_TRUE(record->bounds().equals(c.place, 1e-6)) << record->bounds().toString().toStdString();
        EXPECT_TRUE(record->inkPaths().figures.front().startPoint.equalTo(c.lowerRight, 1e-6));
    }
    EXPECT_EQ(DataPath::createFromDrawing(std::make_shared<FakePage>(), Path2D(), {50, 50, 150, 150}), nullptr);
    Path2D outlined = drawn({0, 0, 200, 100});
    outlined.strokeThickness = 4;
    const auto smaller = DataPath::createFromDrawing(std::make_shared<FakePage>(), outlined, {50, 50, 150, 150});
    EXPECT_NEAR(smaller->strokeThickness(), 2, 0.05);
}
