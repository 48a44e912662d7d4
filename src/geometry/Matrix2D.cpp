#include <geometry/Matrix2D.h>

#include <geometry/LocalNumbers.h>

namespace {

template <class TFunction> Matrix2D combine(const Matrix2D& a, const Matrix2D& b, TFunction function)
{
    return {function(a.m11, b.m11), function(a.m12, b.m12), function(a.m21, b.m21), function(a.m22, b.m22),
        function(a.m31, b.m31), function(a.m32, b.m32), a.composition | b.composition};
}

// Cosine and sine. Angles within 0.001° of a multiple of 90° are treated as that multiple.
Point2D snappedUnitPoint(Angle angle)
{
    constexpr double tolerance = 1.74532942764927e-05;
    const Point2D unit = angle.unitPoint();
    if (std::abs(unit.y) < tolerance)
        return {std::copysign(1, unit.x), 0};
    return std::abs(unit.x) < tolerance ? Point2D(0, std::copysign(1, unit.y)) : unit;
}

} // namespace

Matrix2D Matrix2D::createSkew(double radiansX, double radiansY, const Point2D& center)
{
    const double skewX = std::tan(radiansX);
    const double skewY = std::tan(radiansY);
    return {1, skewY, skewX, 1, -center.y * skewX, -center.x * skewY,
        TransformationMode::Rotate | TransformationMode::Scale};
}

Matrix2D Matrix2D::createRotation(Angle angle, const Point2D& center)
{
    const auto [c, s] = snappedUnitPoint(angle);
    return {
        c, s, -s, c, (1 - c) * center.x + s * center.y, (1 - c) * center.y - s * center.x, TransformationMode::Rotate};
}

Angle Matrix2D::rotation() const
{
    return -std::atan2(m21 * scaleX(), m11 * scaleY());
}

Matrix2D Matrix2D::inverse() const
{
    const double d = 1 / determinant();
    return {
        m22 * d, -m12 * d, -m21 * d, m11 * d, (m32 * m21 - m22 * m31) * d, (m12 * m31 - m32 * m11) * d, composition};
}

std::optional<Matrix2D> Matrix2D::tryInvert() const
{
    const bool isInvertible = std::abs(determinant()) >= std::numeric_limits<float>::denorm_min();
    return isInvertible ? std::optional(inverse()) : std::nullopt;
}

Matrix2D Matrix2D::round(int digits) const
{
    const double factor = std::pow(10, digits);
    return combine(*this, *this, [&](double value, double) { return std::nearbyint(value * factor) / factor; });
}

Matrix2D Matrix2D::interpolate(const Matrix2D& toMatrix, double amount) const
{
    Matrix2D between = combine(*this, toMatrix, [&](double from, double to) { return from + (to - from) * amount; });
    between.composition = composition;
    return between;
}

MatrixComposition2D Matrix2D::decompose(const Point2D& center) const
{
    const Matrix2D undone =
        createRotation(-rotation(), center) * createScale(1 / scaleX(), 1 / scaleY(), center) * *this;
    return {center, scaleX(), scaleY(), rotation(), undone.translation()};
}

Matrix2D operator*(const Matrix2D& a, double factor)
{
    Matrix2D product = combine(a, a, [&](double value, double) { return value * factor; });
    product.composition = TransformationMode::None;
    return product;
}

Matrix2D operator+(const Matrix2D& a, const Matrix2D& b)
{
    return combine(a, b, std::plus<double>());
}

Matrix2D operator-(const Matrix2D& a, const Matrix2D& b)
{
    return combine(a, b, std::minus<double>());
}

bool Matrix2D::operator==(const Matrix2D& other) const
{
    return isSameValue(m11, other.m11) && isSameValue(m12, other.m12) && isSameValue(m21, other.m21)
        && isSameValue(m22, other.m22) && isSameValue(m31, other.m31) && isSameValue(m32, other.m32);
}

bool Matrix2D::equalTo(const Matrix2D& other, double tolerance) const
{
    const Matrix2D difference = *this - other;
    return difference.translation().equalTo({}, tolerance) && std::abs(difference.m11) <= tolerance
        && std::abs(difference.m12) <= tolerance && std::abs(difference.m21) <= tolerance
        && std::abs(difference.m22) <= tolerance;
}

QString Matrix2D::toString(int precision) const
{
    const auto number = [&](double value) { return localNumber(value, precision); };
    return QStringLiteral("%1, %2, %3, %4, %5, %6 :: T=%5,%6  R=%7  S=%8x%9")
        .arg(number(m11), number(m12), number(m21), number(m22), number(m31), number(m32),
            number(rotation().actual().degrees()), number(scaleX()), number(scaleY()));
}
