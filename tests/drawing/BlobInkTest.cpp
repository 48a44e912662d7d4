#include <chrono>
#include <drawing/BlobInk.h>
#include <drawing/Conversions.h>
#include <random>
#include <support/Near.h>

namespace {

using Stroke = std::vector<PointerInput>;

PointerInput sampleAt(const Point2D& point, float pressure = 1)
{
    return {.pointerId = 1, .type = PointerType::Pen, .point = point, .pressure = pressure};
}

// Returns the distance of a point from the piece of ink that joins two samples. It is negative inside of the ink.
double distanceToInk(const Point2D& point, const Circle2D& from, const Circle2D& to)
{
    const auto distanceAt = [&](double t) {
        return (point - from.center.interpolate(to.center, t)).length() - (from.radius + (to.radius - from.radius) * t);
    };
    double low = 0;
    double high = 1;
    for (int i = 0; i < 40; ++i) {
        const double third = (high - low) / 3;
        if (distanceAt(low + third) < distanceAt(high - third))
            high -= third;
        else
            low += third;
    }
    return distanceAt((low + high) / 2);
}

double distanceToInk(const Point2D& point, const BlobInk& ink, const Stroke& stroke)
{
    double distance = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < stroke.size(); ++i)
        distance = std::min(
            distance, distanceToInk(point, ink.createVertex(stroke[i == 0 ? 0 : i - 1]), ink.createVertex(stroke[i])));
    return distance;
}

// Creates a random stroke with smooth curves, sharp corners, reversals and pauses.
Stroke randomStroke(std::mt19937& random)
{
    const auto number = [&](double from, double to) { return std::uniform_real_distribution(from, to)(random); };
    const double longestStep = std::pow(10, number(-1, 1));
    const double sharpestTurn = number(0, 4);
    Stroke stroke;
    Point2D point(50, 50);
    double heading = number(0, 6);
    for (int i = 0; i < 12; ++i) {
        stroke.push_back(sampleAt(point, static_cast<float>(number(0, 1))));
        heading += number(0, 1) < 0.1 ? std::numbers::pi : number(-sharpestTurn, sharpestTurn);
        if (number(0, 1) > 0.1)
            point = point + Angle(heading).unitPoint() * number(0, longestStep);
    }
    return stroke;
}

} // namespace

TEST(BlobInk, widthDependsOnPressure)
{
    struct Case {
        bool enablePressure;
        float pressure;
        double radius;
    };
    for (const Case& c : {Case{true, 0.8F, 2.4}, Case{true, 0.1F, 0.75}, Case{true, 0, 0.75}, Case{false, 0.1F, 3}}) {
        BlobInk ink;
        ink.strokeThickness = 6;
        ink.enablePressure = c.enablePressure;
        ink.transform = Matrix2D::createScale(2);
        const Circle2D vertex = ink.createVertex(sampleAt({10, 20}, c.pressure));
        EXPECT_NEAR(vertex.radius, c.radius, 1e-6);
        EXPECT_EQ(vertex.center, Point2D(20, 40)); // the transform moves the ink, but does not scale its width
    }
}

// The outlines shown while drawing and the final one must contain all of the ink, and nothing else.
TEST(BlobInk, outlineCoversExactlyTheInk)
{
    std::mt19937 random(7);
    for (int round = 0; round < 150; ++round) {
        const Stroke stroke = randomStroke(random);
        BlobInk ink;
        ink.strokeThickness = 8;
        ink.overlap = round % 2 == 0 ? 0 : 5;
        std::vector<QPainterPath> pieces{ink.start(stroke.front())};
        for (std::size_t i = 1; i < stroke.size(); i += 3)
            pieces.push_back(ink.apply(std::span(stroke).subspan(i, std::min<std::size_t>(3, stroke.size() - i))));
        const QPainterPath outline = ink.end();

        const QRectF box = outline.boundingRect().adjusted(-1, -1, 1, 1);
        for (int i = 0; i < 400; ++i) {
            const Point2D point(std::uniform_real_distribution(box.left(), box.right())(random),
                std::uniform_real_distribution(box.top(), box.bottom())(random));
            const double distance = distanceToInk(point, ink, stroke);
            if (std::abs(distance) < 0.06)
                continue;
            const bool isInk = distance < 0;
            ASSERT_EQ(outline.contains(toQt(point)), isInk)
                << "round " << round << " at " << testing::PrintToString(point);
            const bool isDrawn =
                std::ranges::any_of(pieces, [&](const QPainterPath& piece) { return piece.contains(toQt(point)); });
            ASSERT_EQ(isDrawn, isInk) << "while drawing, round " << round << " at " << testing::PrintToString(point);
        }
    }
}

TEST(BlobInk, restingPenAddsInkOnlyWithMorePressure)
{
    BlobInk ink;
    ink.strokeThickness = 4;
    ink.start(sampleAt({5, 5}, 0.5F));
    EXPECT_TRUE(ink.apply({}).isEmpty());
    EXPECT_TRUE(ink.apply(std::array{sampleAt({5, 5}, 0.5F), sampleAt({5, 5}, 0.3F)}).isEmpty());
    EXPECT_EQ(ink.apply(std::array{sampleAt({5, 5}, 1)}).boundingRect(), QRectF(3, 3, 4, 4));
    EXPECT_EQ(ink.polyline().segments.size(), 3U);
    EXPECT_EQ(ink.end().boundingRect(), QRectF(3, 3, 4, 4));
    EXPECT_THROW(ink.apply(std::array{sampleAt({5, 5})}), InvalidOperationError);
    EXPECT_THROW(ink.end(), InvalidOperationError);
}

TEST(BlobInk, timeIsProportionalToTheLengthOfTheStroke)
{
    // CPU time, which does not depend on other programs.
    const auto now = [] {
        timespec time = {};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    };
    const auto timeFor = [now](int count) {
        auto shortest = std::chrono::nanoseconds::max();
        for (int run = 0; run < 5; ++run) {
            const auto begin = now();
            BlobInk ink;
            ink.strokeThickness = 3;
            ink.start(sampleAt({0, 0}));
            for (int i = 1; i < count; ++i)
                ink.apply(std::array{sampleAt({i * 0.3, 50 * std::sin(i * 0.05)}, 0.5F + 0.4F * std::sin(i * 0.1F))});
            EXPECT_FALSE(ink.end().isEmpty());
            shortest = std::min<std::chrono::nanoseconds>(shortest, now() - begin);
        }
        return shortest;
    };
    // For 16 times as many samples, the time must stay far below the factor of 256 that a union with the whole previous
    // stroke would cost.
    EXPECT_LT(timeFor(16'000), 64 * timeFor(1'000));
}
