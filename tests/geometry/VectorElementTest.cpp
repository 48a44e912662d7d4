#include <gtest/gtest.h>
#include <support/Near.h>
#include <support/SimpleCanvas.h>

TEST(FrameworkSettings, canvasCanOnlyBeSetOnce)
{
    // Runs in a separate process, because the other tests have already set a canvas.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto checkLife = [] {
        EXPECT_THROW(Path2D().computeBounds(), InvalidOperationError);
        FrameworkSettings::setCanvas(nullptr);
        EXPECT_THROW(FrameworkSettings::canvas(), InvalidOperationError);

        const auto canvas = std::make_shared<SimpleCanvas>();
        FrameworkSettings::setCanvas(canvas);
        EXPECT_THROW(FrameworkSettings::setCanvas(std::make_shared<SimpleCanvas>()), InvalidOperationError);
        EXPECT_EQ(&FrameworkSettings::canvas(), canvas.get());
        std::_Exit(testing::Test::HasFailure() ? 1 : 0);
    };
    EXPECT_EXIT(checkLife(), testing::ExitedWithCode(0), "");
}

TEST(VectorElement, newElementsAreInvisible)
{
    const IVectorElement2D path = Path2D();
    EXPECT_EQ(path.type(), VectorElementType::Path);
    EXPECT_TRUE(path->stroke.isTransparent() && path->fill.isTransparent());
    EXPECT_EQ(path->strokeThickness, 0);
    EXPECT_TRUE(path->transform.isIdentity());
    EXPECT_EQ(path->miterLimit(), 10);
    EXPECT_EQ(IVectorElement2D(Text2D()).type(), VectorElementType::Text);
}

TEST(VectorElement, miterLimitIsAtLeastOne)
{
    Path2D path;
    path.setMiterLimit(1);
    EXPECT_THROW(path.setMiterLimit(0.5), ArgumentOutOfRangeError);
    EXPECT_EQ(path.miterLimit(), 1);
}

TEST(VectorElement, transformedPathsKeepTheirStroke)
{
    SimpleCanvas::install();
    Path2D path(PathGeometry2D(PathFigure2D::createLine({0, 0, 10, 0})));
    path.strokeThickness = 2;
    path.transform = Matrix2D::createTranslation({5, 5});
    const IVectorElement2D mapped = IVectorElement2D(path).clone(Matrix2D::createScale(2));

    path.data = PathGeometry2D(PathFigure2D::createLine({0, 0, 20, 0}));
    EXPECT_EQ(std::get<Path2D>(mapped), path);
    EXPECT_THAT(mapped.computeBounds(), isNear(Rectangle2D(5, 4, 25, 6)));
}

TEST(VectorElement, transformedTextsKeepContentAndFormat)
{
    SimpleCanvas::install();
    Text2D text;
    text.runs = {{"Quill", {}}, {"mark", {30, 0}}};
    text.fontWeight = 700;
    text.characterSpacing = 1.5f;
    text.lineHeight = 10;
    text.transform = Matrix2D::createScale(2);
    EXPECT_EQ(text.text(), "Quillmark");

    Text2D moved = text.clone(Matrix2D::createTranslation({1, 2}));
    EXPECT_THAT(moved.computeBounds(), isNear(Rectangle2D(1, 2, 91, 22)));
    moved.transform = text.transform;
    EXPECT_EQ(moved, text);

    text.setText("one run");
    EXPECT_EQ(text.runs, std::vector<TextRun2D>({{"one run", {}}}));
    text.setText({});
    EXPECT_TRUE(text.runs.empty());
}
