#pragma once

#include <geometry/ClampedNumbers.h>

#include <compare>

struct Point2D;

// A width and a height, neither of them negative.
class Dimensions {
public:
    constexpr Dimensions() = default;
    constexpr Dimensions(UDouble width, UDouble height) : _width(width), _height(height) { }

    constexpr double width() const { return _width; }
    constexpr double height() const { return _height; }
    constexpr double area() const { return _width * _height; }
    constexpr bool isSquare() const { return _width == _height; }
    constexpr bool isWide() const { return _width > _height; }
    constexpr bool isTall() const { return _height > _width; }
    constexpr Dimensions rotated() const { return {_height, _width}; }
    UDouble ratio() const { return _width / _height; }
    inline Point2D asVector() const; // defined in Point2D.h

    constexpr Dimensions withWidth(UDouble width) const { return {width, _height}; }
    constexpr Dimensions withHeight(UDouble height) const { return {_width, height}; }

    friend Dimensions operator*(const Dimensions& a, const Dimensions& b)
    {
        return {a._width * b._width, a._height * b._height};
    }
    friend Dimensions operator*(const Dimensions& a, double factor) { return {a._width * factor, a._height * factor}; }
    friend Dimensions operator*(double factor, const Dimensions& a) { return a * factor; }

    constexpr bool operator==(const Dimensions& other) const = default;

    // Orders by area, so 2 × 8 is neither smaller nor larger than 4 × 4, though not equal to it.
    constexpr std::partial_ordering operator<=>(const Dimensions& other) const { return area() <=> other.area(); }

    // Also true if width and height are swapped.
    constexpr bool isEquivalent(const Dimensions& other) const { return *this == other || *this == other.rotated(); }

    QString toString() const;

    // The scale at which the source covers the target (`isUniformToFill`) or fits inside it.
    static double calculateOptimalScale(
        double sourceWidth, double sourceHeight, double targetWidth, double targetHeight, bool isUniformToFill = true);

    // Rounds the requested size up to whole pixels, but not above the original size.
    static quint32 getOptimalPixelSize(quint32 originalSize, double requestedSize);

    // Changes the target to the aspect ratio of the source by making one side shorter (`shrink`) or the other one
    // longer. Returns false if the ratio is already the same.
    static bool adjustForOrientation(
        double sourceWidth, double sourceHeight, double& targetWidth, double& targetHeight, bool shrink);
    static bool adjustForOrientation(
        double sourceWidth, double sourceHeight, quint32& targetWidth, quint32& targetHeight, bool shrink);

private:
    double _width = 0;
    double _height = 0;
};
