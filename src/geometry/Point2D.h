#pragma once

#include <geometry/Angle.h>
#include <geometry/Dimensions.h>
#include <geometry/Length.h>

#include <optional>
#include <span>
#include <vector>

class Rectangle2D;
struct Matrix2D;
struct TextQuad2D;

// A point or a vector. Unless a name says otherwise, all coordinates in this folder are in PDF points (1/72 inch), with
// y pointing up.
struct Point2D {
    double x = 0;
    double y = 0;

    constexpr Point2D() = default;
    constexpr Point2D(double x, double y) : x(x), y(y) { }
    constexpr Point2D(const Dimensions& dimensions) : x(dimensions.width()), y(dimensions.height()) { }

    // Text in the format "1.50,2.00", independent of the locale.
    static Point2D parse(QStringView text);
    static std::optional<Point2D> tryParse(QStringView text);
    QString abbreviation() const;

    constexpr bool isOrigin() const { return x == 0 && y == 0; }
    constexpr Quadrant quadrant() const
    {
        if (x >= 0)
            return y >= 0 ? Quadrant::Quadrant1 : Quadrant::Quadrant4;
        return y >= 0 ? Quadrant::Quadrant2 : Quadrant::Quadrant3;
    }
    constexpr double lengthSquared() const { return x * x + y * y; }
    double length() const { return std::sqrt(lengthSquared()); }
    Point2D normalized() const { return *this / length(); }
    // The vector, rotated by 90° counterclockwise.
    constexpr Point2D normal2() const { return {-y, x}; }
    Angle angle() const { return std::atan2(y, x); }
    Point2D absolute() const { return {std::abs(x), std::abs(y)}; }

    constexpr Point2D withX(double x) const { return {x, y}; }
    constexpr Point2D withY(double y) const { return {x, y}; }
    constexpr Point2D translate(double offsetX, double offsetY) const { return {x + offsetX, y + offsetY}; }
    constexpr Point2D translate(double uniformOffset) const { return {x + uniformOffset, y + uniformOffset}; }
    constexpr Point2D translate(const Point2D& offset) const { return {x + offset.x, y + offset.y}; }
    Point2D rotate(Angle angle) const;
    Point2D rotate(Angle angle, const Point2D& center) const { return (*this - center).rotate(angle) + center; }
    // `normal` must have a length of 1.
    constexpr Point2D reflect(const Point2D& normal) const { return *this - normal * (2 * dot(normal)); }
    constexpr Point2D interpolate(const Point2D& point, double amount) const
    {
        return *this + (point - *this) * amount;
    }
    Point2D convert(LengthUnit fromUnit, LengthUnit toUnit) const;
    inline Point2D transform(const Matrix2D& matrix) const; // defined in Matrix2D.h
    Point2D fitIn(const Rectangle2D& rectangle) const;

    // All distances have single precision, even those returned as double.
    float distanceTo(const Point2D& point) const { return UFloat(static_cast<float>((point - *this).length())); }
    double distanceTo(const Rectangle2D& rectangle) const;
    // Returns the largest possible number for a quad without an area.
    double distanceTo(const TextQuad2D& quad) const;
    constexpr Quadrant directionTo(const Point2D& point) const { return (point - *this).quadrant(); }

    constexpr double dot(const Point2D& point) const { return x * point.x + y * point.y; }
    constexpr double cross(const Point2D& point) const { return x * point.y - y * point.x; }
    // Projects this vector onto the other one. `ratio` is the length of the result as a multiple of the other vector.
    constexpr Point2D project(const Point2D& vector, double* ratio = nullptr) const
    {
        const double times = dot(vector) / vector.dot(vector);
        if (ratio)
            *ratio = times;
        return vector * times;
    }
    Point2D project(Angle rotation) const { return project(rotation.unitPoint()); }
    // Projects the point onto the line through `origin` with this angle.
    Point2D project(Angle rotation, const Point2D& origin) const { return (*this - origin).project(rotation) + origin; }

    constexpr Point2D operator-() const { return {-x, -y}; }
    friend constexpr Point2D operator+(const Point2D& a, const Point2D& b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Point2D operator+(const Point2D& a, double b) { return {a.x + b, a.y + b}; }
    friend constexpr Point2D operator-(const Point2D& a, const Point2D& b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Point2D operator-(const Point2D& a, double b) { return {a.x - b, a.y - b}; }
    friend constexpr Point2D operator*(const Point2D& a, const Point2D& b) { return {a.x * b.x, a.y * b.y}; }
    friend constexpr Point2D operator*(const Point2D& a, double b) { return {a.x * b, a.y * b}; }
    friend constexpr Point2D operator*(double a, const Point2D& b) { return {a * b.x, a * b.y}; }
    friend constexpr Point2D operator/(const Point2D& a, const Point2D& b) { return {a.x / b.x, a.y / b.y}; }
    friend constexpr Point2D operator/(const Point2D& a, double b) { return {a.x / b, a.y / b}; }

    static constexpr Point2D min(const Point2D& a, const Point2D& b)
    {
        return {std::min(a.x, b.x), std::min(a.y, b.y)};
    }
    static constexpr Point2D max(const Point2D& a, const Point2D& b)
    {
        return {std::max(a.x, b.x), std::max(a.y, b.y)};
    }
    static constexpr Point2D clamp(const Point2D& point, const Point2D& min, const Point2D& max)
    {
        return {point.x < min.x ? min.x : std::min(point.x, max.x), point.y < min.y ? min.y : std::min(point.y, max.y)};
    }

    // Omits points that are closer than `tolerance` to the last one that was kept. Always keeps the end point.
    static std::vector<Point2D> reduce(std::span<const Point2D> points, double tolerance);

    bool operator==(const Point2D& other) const { return isSameValue(x, other.x) && isSameValue(y, other.y); }
    bool equalTo(const Point2D& other, double tolerance) const
    {
        return std::abs(x - other.x) <= tolerance && std::abs(y - other.y) <= tolerance;
    }

    QString toString() const;
};

inline Point2D Dimensions::asVector() const
{
    return *this;
}
