#include <gtest/gtest.h>
#include <numbers>
#include <support/Printing.h>

using std::numbers::pi;

TEST(Matrix, rotationsBy90DegreesAreExact)
{
    EXPECT_EQ(Matrix2D::createRotation(pi / 2), (Matrix2D{0, 1, -1, 0, 0, 0}));
    EXPECT_EQ(Matrix2D::createRotation(-5 * pi), (Matrix2D{-1, 0, 0, -1, 0, 0}));
    EXPECT_EQ(Matrix2D::createRotation(PageRotation::Clockwise90), (Matrix2D{0, -1, 1, 0, 0, 0}));
    EXPECT_EQ(Matrix2D::createRotation(PageRotation::Clockwise90, {306, 396}), (Matrix2D{0, -1, 1, 0, -90, 702}));
    EXPECT_TRUE(Matrix2D::createRotation(0.00001).isIdentity());
    EXPECT_FALSE(Matrix2D::createRotation(0.00002).isIdentity());
}

TEST(Matrix, productAppliesTheFirstFactorFirst)
{
    const Matrix2D matrix = Matrix2D::createTranslation({5, 0}) * Matrix2D::createScale(2);
    EXPECT_EQ(Point2D(1, 1).transform(matrix), Point2D(12, 2));
    EXPECT_EQ(matrix.composition, TransformationMode::Translate | TransformationMode::Scale);
}

TEST(Matrix, centerIsNotMoved)
{
    const Point2D center(3, 7);
    const Matrix2D matrices[] = {Matrix2D::createScale(2, 3, center), Matrix2D::createFlipX(center),
        Matrix2D::createFlipY(center), Matrix2D::createSkew(0.3, 0.4, center), Matrix2D::createRotation(1, center)};
    for (const Matrix2D& matrix : matrices)
        EXPECT_TRUE(center.transform(matrix).equalTo(center, 1e-12)) << matrix.toString().toStdString();
}

TEST(Matrix, inverseRevertsTheTransformation)
{
    const Matrix2D matrix{2, 1, -1, 3, 40, -50};
    EXPECT_TRUE((matrix * matrix.inverse()).equalTo({}, 1e-12));
    EXPECT_TRUE((*matrix.tryInvert() * matrix).equalTo({}, 1e-12));
    EXPECT_FALSE(Matrix2D::createScale(0, 1).tryInvert());
}

TEST(Matrix, decomposedStepsRestoreTheMatrix)
{
    const Point2D center(10, 20);
    const Matrix2D matrix =
        Matrix2D::createRotation(-0.5, center) * Matrix2D::createScale(3, center) * Matrix2D::createTranslation({7, 8});
    const MatrixComposition2D steps = matrix.decompose(center);
    EXPECT_NEAR(steps.rotation.radians, -0.5, 1e-12);
    EXPECT_NEAR(steps.scaleX, 3, 1e-12);
    EXPECT_TRUE(steps.translation.equalTo({7, 8}, 1e-12));
    EXPECT_TRUE(steps.matrix().equalTo(matrix, 1e-12));
}

TEST(Matrix, roundsHalvesToEven)
{
    EXPECT_EQ((Matrix2D{0.125, 0.375, 1.234, -1.236, 0, 0}.round()), (Matrix2D{0.12, 0.38, 1.23, -1.24, 0, 0}));
}
