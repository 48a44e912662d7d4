#include <geometry/Arc2D.h>
#include <geometry/PathGeometry2D.h>
#include <gtest/gtest.h>
#include <QLocale>
#include <support/Near.h>

using Points = std::vector<Point2D>;
using enum RotationDirection;

namespace {

// Sets a locale with a decimal comma during a test.
class GermanNumbers {
public:
    GermanNumbers() { QLocale::setDefault(QLocale(QLocale::German)); }
    ~GermanNumbers() { QLocale::setDefault(_previous); }

private:
    QLocale _previous;
};

Point2D pointAt(const PathSegment2D& segment, const Point2D& from, double t)
{
    return std::get<ArcSegment2D>(segment).toArc(from).interpolate(t);
}

} // namespace

TEST(PathGeometry, parsesTextUpToTheFirstInvalidCommand)
{
    const GermanNumbers german;
    struct {
        QString text, understood;
    } const cases[] = {
        {"M10,20 L30,40 L50,60 Z", "M10.00,20.00 L30.00,40.00 L50.00,60.00 Z"},
        {"m5.5,5 l6,6 z m1,1", "M5.50,5.00 L6.00,6.00 ZM1.00,1.00 "},
        {"M0,0 C1,2 3,4, 5,6", "M0.00,0.00 C1.00,2.00 3.00,4.00, 5.00,6.00 "},
        {"M0,0Q1,2 3,4", "M0.00,0.00 Q1.00,2.00 3.00,4.00 "},
        {"M0,0 A5,3 0.5 1,1 10.125,0", "M0.00,0.00 A5.00,3.00 0.50 1,1 10.125,0 "},
        // Parsing stops at an invalid command, and keeps the segments before it.
        {"M0,0 C1,2 3,4", "M0.00,0.00 "},
        {"M0,0 L1,1 A5,3 half 1,1 10,0 L2,2", "M0.00,0.00 L1.00,1.00 "},
        {"M1,1 L2,2 L", "M1.00,1.00 L2.00,2.00 "},
        {"M1,1 Z 5,5 L2,2", "M1.00,1.00 Z"},
        {"L10,10 M0,0", ""},
        {"Z", ""},
        {" ", ""},
        // A point that cannot be parsed becomes the origin.
        {"M0,0 X1,1", "M0.00,0.00 "},
        {"M 1,2 3,4", "M0.00,0.00 "},
    };
    for (const auto& [text, understood] : cases)
        EXPECT_EQ(PathGeometry2D(text).abbreviation(), understood) << text.toStdString();
    EXPECT_TRUE(PathGeometry2D(u"M0,0 L1,1").figures.front().isFilled);
}

TEST(PathGeometry, abbreviationCanBeParsedAgain)
{
    const GermanNumbers german;
    PathFigure2D figure({1.25, -2.5});
    figure.isFilled = true;
    figure.isClosed = true;
    figure.appendLine(3, 4);
    figure.appendBezier({5, 6}, {7, 8}, {9, 10.75});
    figure.appendBezier({11, 12}, {13, 14});
    figure.appendArc({100 / 3.0, 1e-7}, 17, 18, 0.25, Clockwise, false);
    figure.appendArc({19, 20}, 21, CounterClockwise, true);
    PathGeometry2D geometry(figure);
    geometry.figures.push_back(figure);

    EXPECT_EQ(PathGeometry2D(geometry.abbreviation()), geometry);
    EXPECT_EQ(geometry.lineCount(), 2);
    EXPECT_EQ(geometry.cubicBezierCount(), 2);
    EXPECT_EQ(geometry.quadraticBezierCount(), 2);
    EXPECT_EQ(geometry.arcCount(), 4);
}

TEST(PathGeometry, transformedArcsPassThroughTheTransformedPoints)
{
    const Point2D from(2, 1);
    const Matrix2D matrices[] = {
        Matrix2D::createTranslation({3, 4}),
        Matrix2D::createRotation(0.7),
        Matrix2D::createFlipY({0, 50}),
        Matrix2D::createScale(3, 0.5) * Matrix2D::createRotation(2),
        Matrix2D::createSkew(0.4, -0.2) * Matrix2D::createFlipX(),
    };
    for (const Matrix2D& matrix : matrices)
        for (const bool isLarge : {false, true})
            for (const double radiusX : {4.0, 9.0, 1.0}) {
                PathFigure2D figure(from);
                figure.appendArc({7, 3}, radiusX, 6, 0.3, Clockwise, isLarge);
                const PathFigure2D mapped = PathGeometry2D(figure).clone(matrix).figures.front();
                for (const double t : {0.0, 0.1, 0.5, 0.9, 1.0})
                    EXPECT_THAT(pointAt(mapped.segments[0], mapped.startPoint, t),
                        isNear(pointAt(figure.segments[0], from, t).transform(matrix)))
                        << matrix.toString().toStdString() << " radius " << radiusX << " at " << t;
            }
}

TEST(PathGeometry, reduceRemovesOnlyDetailsBelowTheTolerance)
{
    PathFigure2D jitter(Point2D(0, 0));
    jitter.appendLines(Points{{1, 0}, {1.5, 0}, {10, 0}});
    EXPECT_EQ(jitter.reduce(2).abbreviation(), "M0.00,0.00 L10.00,0.00 ");

    PathFigure2D curve(Point2D(0, 0));
    curve.appendBezier({3, 3}, {1, 0}, {3, 2});
    curve.appendLine(9, 9);
    EXPECT_EQ(curve.reduce(2), curve);
    EXPECT_EQ(curve.reduce(4).abbreviation(), "M0.00,0.00 L3.00,3.00 L9.00,9.00 ");
    EXPECT_EQ(curve.reduce(5).abbreviation(), "M0.00,0.00 L9.00,9.00 ");

    // If the end points of a curve are equal, it may still be a large loop.
    PathFigure2D loop(Point2D(0, 0));
    loop.appendBezier({0, 0}, {10, 10}, {-10, 10});
    loop.appendBezier({0, 0}, {9, 9});
    loop.appendLine(1, 1);
    EXPECT_EQ(loop.reduce(2), loop);
}

TEST(PathGeometry, boundsIncludeCurvesAndStrokes)
{
    const Rectangle2D box(1, 2, 11, 7);
    EXPECT_EQ(PathFigure2D::createRectangle(box, true).computeBounds(), box);
    EXPECT_THAT(PathFigure2D::createRectangle(box, true).computeBounds(2), isNear(Rectangle2D(0, 1, 12, 8)));
    EXPECT_THAT(PathFigure2D::createEllipse({{5, 5}, 4, 3}, false).computeBounds(), isNear(Rectangle2D(1, 2, 9, 8)));
    EXPECT_THAT(PathFigure2D::createLine({0, 0, 10, 0}).computeBounds(2), isNear(Rectangle2D(0, -1, 10, 1)));
    EXPECT_EQ(PathFigure2D({5, 5}).computeBounds(), Rectangle2D());

    PathFigure2D curves(Point2D(0, 0));
    curves.appendBezier({10, 0}, {5, 10}); // reaches half of the height of its control point
    curves.appendArc({0, 0}, 5, CounterClockwise, false);
    EXPECT_THAT(curves.computeBounds(), isNear(Rectangle2D(0, -5, 10, 5)));
    EXPECT_THAT(curves.computeBounds(1), isNear(Rectangle2D(-0.5, -5.5, 10.5, 5.5)));
}

TEST(PathGeometry, createdFiguresPassThroughAllPoints)
{
    const Points points{{0, 0}, {1, 0}, {3, 0}, {3.5, 0}};
    EXPECT_EQ(PathFigure2D::createAsLines(points).getVertices(), points);
    EXPECT_EQ(PathFigure2D::createAsLines(points, 1.5).getVertices(), Points({{0, 0}, {1, 0}, {3, 0}, {3.5, 0}}));
    EXPECT_EQ(PathFigure2D::createAsLines({}), PathFigure2D());
    EXPECT_EQ(PathFigure2D::createRectangle({0, 0, 2, 2}, false).getLines().size(), 3);

    const PathFigure2D spline = PathFigure2D::createBezierSpline(points);
    EXPECT_EQ(spline.getVertices(), points);
    EXPECT_EQ(spline.lineCount(), 1);
    EXPECT_EQ(spline.cubicBezierCount(), 2);
    EXPECT_EQ(PathFigure2D::createBezierSpline(std::span(points).first(3)).lineCount(), 2);
    EXPECT_THROW(PathFigure2D::createBezierSpline({}), ArgumentOutOfRangeError);

    PathFigure2D frame(Point2D(9, 9));
    frame.appendRectangle({0, 0, 2, 1});
    EXPECT_EQ(frame.getVertices(), Points({{9, 9}, {0, 0}, {2, 0}, {2, 1}, {0, 1}, {0, 0}}));
}

TEST(PathGeometry, linesAreAddedBetweenTheEdgesOnly)
{
    const auto positions = [](const Rectangle2D& bounds, double spacing) {
        PathGeometry2D geometry;
        geometry.addVerticalLines(bounds, spacing);
        std::vector<double> found;
        for (const PathFigure2D& figure : geometry.figures) {
            EXPECT_EQ(figure.startPoint.y, bounds.minY());
            EXPECT_EQ(figure.endPoint(), Point2D(figure.startPoint.x, bounds.maxY()));
            found.push_back(figure.startPoint.x);
        }
        return found;
    };
    EXPECT_THAT(positions({0, 5, 30, 50}, 10), testing::ElementsAre(10, 20));
    EXPECT_TRUE(positions({0, 0, 10, 10}, 10).empty());
    // US Letter is 34 quarter inches wide, although a rounding error makes an inch slightly smaller than 72 points.
    EXPECT_EQ(positions({0, 0, 612, 792}, Length::from(0.25, LengthUnit::Inches).asPostScriptPoints()).size(), 33);

    EXPECT_THROW(positions({0, 0, 30, 30}, 0), ArgumentOutOfRangeError);
    EXPECT_THROW(positions({0, 0, 30, 30}, -1), ArgumentOutOfRangeError);
    EXPECT_EQ(positions({0, 0, 1e300, 1}, 10).size(), PathGeometry2D::maxLineCount);
}
