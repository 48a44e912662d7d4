#pragma once

#include <geometry/Point2D.h>

#include <QFlags>

// The transformations that a matrix was built from, so that pure translations are recognized without comparing numbers.
enum class TransformationMode : quint8 { None = 0, Translate = 1, Rotate = 2, Scale = 4 };
Q_DECLARE_FLAGS(TransformationModes, TransformationMode)
Q_DECLARE_OPERATORS_FOR_FLAGS(TransformationModes)

struct MatrixComposition2D;

// An affine transformation that maps (x, y) to (x·m11 + y·m21 + m31, x·m12 + y·m22 + m32). a * b applies a first.
struct Matrix2D {
    double m11 = 1;
    double m12 = 0;
    double m21 = 0;
    double m22 = 1;
    double m31 = 0;
    double m32 = 0;
    TransformationModes composition = TransformationMode::None;

    static Matrix2D createTranslation(const Point2D& offset)
    {
        return {1, 0, 0, 1, offset.x, offset.y, TransformationMode::Translate};
    }
    static Matrix2D createScale(double scaleX, double scaleY, const Point2D& center = {})
    {
        return {scaleX, 0, 0, scaleY, (1 - scaleX) * center.x, (1 - scaleY) * center.y, TransformationMode::Scale};
    }
    static Matrix2D createScale(double uniformScale, const Point2D& center = {})
    {
        return createScale(uniformScale, uniformScale, center);
    }
    static Matrix2D createFlipX(const Point2D& center = {}) { return createScale(-1, 1, center); }
    static Matrix2D createFlipY(const Point2D& center = {}) { return createScale(1, -1, center); }
    static Matrix2D createSkew(double radiansX, double radiansY, const Point2D& center = {});
    // Multiples of 90° are exact, so that rotated pages keep integer coordinates.
    static Matrix2D createRotation(Angle angle, const Point2D& center = {});
    static Matrix2D createRotation(PageRotation rotation, const Point2D& center = {})
    {
        return createRotation(Angle(rotation), center);
    }

    bool isIdentity() const { return *this == Matrix2D{}; }
    Point2D translation() const { return {m31, m32}; }
    double scaleX() const { return std::sqrt(m11 * m11 + m12 * m12); }
    double scaleY() const { return std::sqrt(m21 * m21 + m22 * m22); }
    Angle rotation() const;
    double determinant() const { return m11 * m22 - m12 * m21; }

    // Contains infinite or NaN values if the matrix is not invertible. Use `tryInvert` to check that.
    Matrix2D inverse() const;
    std::optional<Matrix2D> tryInvert() const;
    // Transposes the linear part, and drops the translation.
    Matrix2D transpose() const { return {m11, m21, m12, m22, 0, 0}; }
    Matrix2D round(int digits = 2) const;
    Matrix2D interpolate(const Matrix2D& toMatrix, double amount) const;
    // Only exact for matrices without skew and reflection. If there is a rotation, both scales must be equal.
    MatrixComposition2D decompose(const Point2D& center) const;

    friend Matrix2D operator*(const Matrix2D& a, const Matrix2D& b)
    {
        return {a.m11 * b.m11 + a.m12 * b.m21, a.m11 * b.m12 + a.m12 * b.m22, a.m21 * b.m11 + a.m22 * b.m21,
            a.m21 * b.m12 + a.m22 * b.m22, a.m31 * b.m11 + a.m32 * b.m21 + b.m31, a.m31 * b.m12 + a.m32 * b.m22 + b.m32,
            a.composition | b.composition};
    }
    friend Matrix2D operator*(const Matrix2D& a, double factor);
    friend Matrix2D operator+(const Matrix2D& a, const Matrix2D& b);
    friend Matrix2D operator-(const Matrix2D& a, const Matrix2D& b);
    Matrix2D operator-() const { return {-m11, -m12, -m21, -m22, -m31, -m32, composition}; }

    // Ignores `composition`.
    bool operator==(const Matrix2D& other) const;
    bool equalTo(const Matrix2D& other, double tolerance) const;

    QString toString(int precision = 4) const;
};

// The steps that a matrix consists of: rotation and scale about the center, then translation.
struct MatrixComposition2D {
    Point2D center;
    double scaleX = 1;
    double scaleY = 1;
    Angle rotation;
    Point2D translation;

    Matrix2D matrix() const
    {
        return Matrix2D::createRotation(rotation, center) * Matrix2D::createScale(scaleX, scaleY, center)
            * Matrix2D::createTranslation(translation);
    }
};

inline Point2D Point2D::transform(const Matrix2D& matrix) const
{
    return {x * matrix.m11 + y * matrix.m21 + matrix.m31, x * matrix.m12 + y * matrix.m22 + matrix.m32};
}
