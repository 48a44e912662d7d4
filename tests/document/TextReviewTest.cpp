#include <document/DataTextReviews.h>
#include <gtest/gtest.h>
#include <support/Printing.h>

namespace {

const Rectangle2D line1(0, 100, 100, 110);
const Rectangle2D line2(0, 88, 100, 98);
const Rectangle2D line3(0, 76, 100, 86);

std::vector<TextQuad2D> quads(const std::vector<Rectangle2D>& rectangles, const Matrix2D& matrix = {})
{
    std::vector<TextQuad2D> result;
    for (const Rectangle2D& rectangle : rectangles)
        result.push_back(rectangle.toQuadrilateral().transform(matrix));
    return result;
}

} // namespace

TEST(TextReview, isErasedOnTheSameLineOnly)
{
    struct Case {
        const char* what;
        std::vector<Rectangle2D> erased;
        std::vector<Rectangle2D> left;
    };
    const Case cases[] = {
        {"the middle of a line", {{40, 100, 60, 110}}, {{0, 100, 40, 110}, {60, 100, 100, 110}, line2, line3}},
        {"a whole line", {{0.005, 88, 100, 98}}, {line1, line3}},
        {"the left half", {{-5, 76, 50, 86}}, {line1, line2, {50, 76, 100, 86}}},
        {"both ends", {{0, 88, 30, 98}, {70, 88, 100, 98}}, {line1, {30, 88, 70, 98}, line3}},
        {"smaller text", {{40, 100, 60, 109.98}}, {line1, line2, line3}},
        {"another line that touches", {{0, 110, 100, 120}}, {line1, line2, line3}},
    };
    // Tests each case with horizontal and with vertical text.
    for (const Matrix2D& matrix : {Matrix2D(), Matrix2D::createRotation(Angle::fromDegrees(90), {300, 300})}) {
        for (const Case& c : cases) {
            DataTextUnderline mark;
            mark.setRegions(quads({line1, line2, line3}, matrix));
            mark.subtractRegions(quads(c.erased, matrix));
            const auto expected = quads(c.left, matrix);
            ASSERT_EQ(mark.regions().size(), expected.size()) << c.what;
            for (size_t i = 0; i < expected.size(); ++i) {
                EXPECT_TRUE(mark.regions()[i].point1.equalTo(expected[i].point1, 1e-6)) << c.what;
                EXPECT_TRUE(mark.regions()[i].point3.equalTo(expected[i].point3, 1e-6)) << c.what;
            }
        }
    }
}

TEST(TextReview, isNotErasedByTextInAnotherDirection)
{
    DataTextUnderline mark;
    mark.setRegions(quads({line1}));
    mark.subtractRegions(quads({{0, 0, 200, 200}}, Matrix2D::createRotation(Angle::fromDegrees(90), {50, 100})));
    EXPECT_EQ(mark.regions(), quads({line1}));
}
