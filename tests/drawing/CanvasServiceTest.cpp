#include <drawing/CanvasService.h>
#include <support/Near.h>

#include <thread>

namespace {

const CanvasService canvas;

Text2D textOf(const QString& characters)
{
    Text2D text;
    text.setText(characters);
    text.fontFamily = QStringLiteral("Arial");
    text.fontSize = 10;
    text.lineHeight = 12;
    return text;
}

Rectangle2D boundsOf(const PathGeometry2D& geometry)
{
    return canvas.computeBounds(geometry, 0);
}

} // namespace

TEST(CanvasService, boundsIncludeJoinsAndCaps)
{
    Path2D corner;
    corner.data.figures = {PathFigure2D::createAsLines(std::array{Point2D(0, 0), Point2D(10, 0), Point2D(0, 2)})};
    EXPECT_THAT(canvas.computeBounds(corner), isNear(Rectangle2D(0, 0, 10, 2)));

    corner.strokeThickness = 2;
    corner.setMiterLimit(20);
    const double tip = canvas.computeBounds(corner).maxX();
    // The miter ends beyond the corner at 10, by half the stroke width divided by the sine of half the angle.
    EXPECT_NEAR(tip, 20.1, 0.1);
    corner.setMiterLimit(5);
    EXPECT_LT(canvas.computeBounds(corner).maxX(), 11);
    corner.lineJoin = LineJoin::Round;
    EXPECT_NEAR(canvas.computeBounds(corner).maxX(), 11, 0.01);
    EXPECT_NEAR(canvas.computeBounds(corner).minX(), -0.2, 0.01);
    corner.startCap = corner.endCap = CapStyle::Square;
    EXPECT_LT(canvas.computeBounds(corner).minX(), -1);

    corner.transform = Matrix2D::createScale(3, 1) * Matrix2D::createTranslation({100, 0});
    EXPECT_NEAR(canvas.computeBounds(corner).maxX(), 133, 0.1);
    EXPECT_EQ(canvas.computeBounds(Path2D()), Rectangle2D());
}

TEST(CanvasService, textIsAsWideAsInTheSavedFile)
{
    // The widths of A, i and M are 0.667, 0.222 and 0.833 of the font size, as in the font that saved files refer to.
    Text2D text = textOf(QStringLiteral("AiM"));
    EXPECT_THAT(canvas.computeBounds(text), isNear(Rectangle2D(0, 0, 17.22, 12), 0.02));
    text.characterSpacing = 2;
    EXPECT_THAT(canvas.computeBounds(text), isNear(Rectangle2D(0, 0, 23.22, 12), 0.02));
    text.transform = Matrix2D::createRotation(Angle::fromDegrees(90));
    EXPECT_THAT(canvas.computeBounds(text), isNear(Rectangle2D(-12, 0, 0, 23.22), 0.02));
    EXPECT_THAT(canvas.computeBounds(textOf(QStringLiteral("A\ni\r\nM"))), isNear(Rectangle2D(0, 0, 8.33, 36), 0.02));
    EXPECT_EQ(canvas.computeBounds(Text2D()), Rectangle2D());
}

TEST(CanvasService, textIsWrappedInItsBox)
{
    const auto outline = [](const QString& text, double width, const Matrix2D& transform = {}) {
        return boundsOf(canvas.createText(text, QStringLiteral("Arial"), 10, {width, 100}, transform));
    };
    // The lower edge of an H is on the baseline: at 8.8, and 11 lower on each further line.
    EXPECT_NEAR(outline(QStringLiteral("H"), 100).maxY(), 8.8, 0.01);
    EXPECT_NEAR(outline(QStringLiteral("H H"), 100).maxY(), 8.8, 0.01);
    EXPECT_NEAR(outline(QStringLiteral("H H"), 12).maxY(), 19.8, 0.01);
    EXPECT_NEAR(outline(QStringLiteral("HH"), 12).maxY(), 19.8, 0.01);
    EXPECT_NEAR(outline(QStringLiteral("H"), 100, Matrix2D::createTranslation({0, 50})).maxY(), 58.8, 0.01);
    EXPECT_GT(outline(QStringLiteral("ש"), 100).minX(), 80) << "text from right to left begins at the right edge";
    // Decomposed form (NFD), as macOS writes it.
    EXPECT_THAT(outline(QStringLiteral("A\u0308"), 100), isNear(outline(QStringLiteral("\u00C4"), 100)));
    // The box is 100 high. The tenth line starts inside of it, and is the last one.
    EXPECT_NEAR(outline(QStringLiteral("H ").repeated(20), 12).maxY(), 107.8, 0.01);

    const PathGeometry2D letter = canvas.createText(QStringLiteral("O"), QStringLiteral("Arial"), 10, {50, 50}, {});
    EXPECT_EQ(letter.figures.size(), 2U);
    EXPECT_TRUE(letter.figures.front().isClosed && letter.figures.front().isFilled);
}

TEST(CanvasService, textCanBeMeasuredOnSeveralThreads)
{
    const double expected = canvas.computeBounds(textOf(QStringLiteral("Quick"))).width();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int run = 0; run < 20; ++run)
                EXPECT_EQ(canvas.computeBounds(textOf(QStringLiteral("Quick"))).width(), expected);
        });
}

TEST(CanvasService, parsesPathMarkup)
{
    struct Case {
        const char* markup;
        const char* abbreviation;
    };
    for (const Case& c : {
             Case{"", ""},
             Case{"M 1,2 L 3 4 5,6 Z", "M1.00,2.00 L3.00,4.00 L5.00,6.00 Z"},
             Case{"m1 1 2 0 0 2z l 5 0", "M1.00,1.00 L3.00,1.00 L3.00,3.00 ZM1.00,1.00 L6.00,1.00 "},
             Case{"M0,0H5V6h-1v-2.5", "M0.00,0.00 L5.00,0.00 L5.00,6.00 L4.00,6.00 L4.00,3.50 "},
             Case{"M0-1e1.5.5L-.5-3E+0", "M0.00,-10.00 L0.50,0.50 L-0.50,-3.00 "},
             Case{"M1,1 h4 m2,3 h1", "M1.00,1.00 L5.00,1.00 M7.00,4.00 L8.00,4.00 "},
         })
        EXPECT_EQ(canvas.parseGeometry(QString::fromLatin1(c.markup)).abbreviation().toStdString(), c.abbreviation);

    EXPECT_EQ(canvas.parseGeometry(QStringLiteral("M0,0 L1,1")).fillRule, FillRule2D::EvenOdd);
    EXPECT_EQ(canvas.parseGeometry(QStringLiteral("F1 M0,0 L1,1")).fillRule, FillRule2D::Nonzero);
    EXPECT_TRUE(canvas.parseGeometry(QStringLiteral("M0,0 L1,1")).figures.front().isFilled);
}

TEST(CanvasService, smoothCurvesContinueTheDirectionOfThePreviousCurve)
{
    PathFigure2D expected({0, 0});
    expected.isFilled = true;
    expected.appendBezier({10, 0}, {0, 5}, {10, 5});
    expected.appendBezier({20, 0}, {10, -5}, {20, -5});
    // `T` only continues quadratic curves. After the cubic curve of `S`, its control point is its start point.
    expected.appendBezier({30, 0}, {20, 0});
    expected.appendBezier({40, 0}, {35, 5});
    expected.appendBezier({50, 0}, {45, -5});
    expected.appendArc({60, 0}, 5, 3, Angle::fromDegrees(90), RotationDirection::Clockwise, false);
    EXPECT_EQ(
        canvas.parseGeometry(QStringLiteral("M0,0 c0,5 10,5 10,0 S20,-5 20,0 T30,0 Q35,5 40,0 t10,0 A5 3 90 0160,0")),
        PathGeometry2D(expected));
}

TEST(CanvasService, malformedPathMarkupIsRejected)
{
    for (const char* markup :
        {"L1,1", "M1", "M0,0 L1,1 X", "M0,0 L1,x", "M0,0 A1,1 0 2 0 5,5", "M0,0 5", "F2 M0,0", "1,1"})
        EXPECT_THROW(canvas.parseGeometry(QString::fromLatin1(markup)), FormatError) << markup;
}
