#include <drawing/Conversions.h>
#include <support/Near.h>

#include <QImage>

namespace {

QImage paint(const IVectorElement2D& element, const QTransform& transform = {})
{
    QImage image(40, 40, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setTransform(transform);
    draw(painter, element);
    EXPECT_EQ(painter.transform(), transform);
    return image;
}

} // namespace

TEST(Conversions, pathsSurviveARoundTrip)
{
    PathGeometry2D geometry;
    geometry.fillRule = FillRule2D::Nonzero;
    geometry.figures.push_back(PathFigure2D::createRectangle({1, 2, 30, 40}, true));
    PathFigure2D open({5, 5});
    open.isFilled = true;
    open.appendLine(6, 7);
    open.appendBezier({20, 5}, {10, 0}, {15, 12});
    geometry.figures.push_back(open);
    EXPECT_EQ(toPortable(toQt(geometry)), geometry);
}

TEST(Conversions, arcsKeepRotationAndDirection)
{
    // Half of an ellipse with the radii 4 and 2, rotated by 90 degrees. Its tip is 4 above or below the line between
    // the end points.
    for (const auto direction : {RotationDirection::Clockwise, RotationDirection::CounterClockwise}) {
        PathFigure2D figure({0, 0});
        figure.appendArc({4, 0}, 4, 2, Angle::fromDegrees(90), direction, false);
        const Rectangle2D bounds = toPortable(toQt(PathGeometry2D(figure)).boundingRect());
        const double tip = direction == RotationDirection::Clockwise ? -4 : 4;
        EXPECT_THAT(bounds, isNear(Rectangle2D(0, 0, 4, tip), 0.01));
    }
}

TEST(Conversions, lineWithoutLengthIsDrawnAsADot)
{
    const std::array points{Point2D(20, 20), Point2D(20, 20)};
    Path2D path(PathGeometry2D(PathFigure2D::createAsLines(points)));
    path.stroke = ColorPalette::blue;
    path.strokeThickness = 8;
    path.startCap = path.endCap = CapStyle::Round;
    EXPECT_EQ(paint(path).pixelColor(20, 20), Qt::blue);
    EXPECT_THAT(toPortable(strokeOutline(path).boundingRect()), isNear(Rectangle2D(16, 16, 24, 24), 0.01));
    path.startCap = path.endCap = CapStyle::Flat;
    EXPECT_EQ(paint(path).pixelColor(20, 20), Qt::white);
}

TEST(Conversions, unfilledFiguresAreOnlyStroked)
{
    Path2D path;
    path.data.figures = {
        PathFigure2D::createRectangle({2, 2, 18, 38}, true), PathFigure2D::createRectangle({22, 2, 38, 38}, false)};
    path.fill = ColorPalette::red;
    path.stroke = ColorPalette::blue;
    path.strokeThickness = 2;
    const QImage image = paint(path);
    EXPECT_EQ(image.pixelColor(10, 20), Qt::red);
    EXPECT_EQ(image.pixelColor(30, 20), Qt::white);
    EXPECT_EQ(image.pixelColor(22, 20), Qt::blue);

    path.fill = path.stroke = 0;
    EXPECT_EQ(paint(path).pixelColor(22, 20), Qt::white);
}

TEST(Conversions, textIsUprightAtItsPositionOnThePage)
{
    Text2D text;
    text.setText(QStringLiteral("L"));
    text.fontFamily = QStringLiteral("Arial");
    text.fontSize = text.lineHeight = 40;
    text.fill = ColorPalette::black;
    text.transform = Matrix2D::createTranslation({10, 5});
    // Flips the image like the viewer, because y points up on a page. The baseline is 5 above the lower edge.
    const QImage image = paint(text, QTransform(1, 0, 0, -1, 0, 40));
    EXPECT_EQ(image.pixelColor(15, 20), Qt::black);
    EXPECT_EQ(image.pixelColor(25, 33), Qt::black);
    EXPECT_EQ(image.pixelColor(25, 20), Qt::white);
    EXPECT_EQ(image.pixelColor(15, 37), Qt::white);
}
