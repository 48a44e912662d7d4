#pragma once

#include <geometry/ColorComponents.h>
#include <geometry/Matrix2D.h>
#include <geometry/PathGeometry2D.h>

enum class VectorElementType : qint32 { Unknown = 0, Path = 1, Text = 2 };

enum class CapStyle : quint8 { Flat = 0, Square = 1, Round = 2, Triangle = 3 };

enum class LineJoin : quint8 { Miter = 0, Bevel = 1, Round = 2 };

enum class BlendMode2D : quint8 {
    Normal = 0,
    Multiply = 1,
    Screen = 2,
    Difference = 3,
    Darken = 4,
    Lighten = 5,
    ColorDodge = 6,
    ColorBurn = 7,
    Exclusion = 8,
    HardLight = 9,
    Overlay = 10,
    SoftLight = 11,
    Luminosity = 12,
    Hue = 13,
    Saturation = 14,
    Color = 15,
};

// How an element is painted and where it stands. A new one is invisible.
class VectorElementBase2D {
public:
    // 0 means no stroke.
    UFloat strokeThickness;
    ColorComponents stroke;
    ColorComponents fill;
    BlendMode2D blendMode = BlendMode2D::Normal;
    // From the element's own coordinates to the page's.
    Matrix2D transform;
    CapStyle startCap = CapStyle::Flat;
    CapStyle endCap = CapStyle::Flat;
    LineJoin lineJoin = LineJoin::Miter;

    bool hasStroke() const { return strokeThickness > 0 && !stroke.isTransparent(); }
    bool hasFill() const { return !fill.isTransparent(); }

    UDouble miterLimit() const { return _miterLimit; }
    // At least 1.
    void setMiterLimit(UDouble limit);

    bool operator==(const VectorElementBase2D& other) const = default;

private:
    UDouble _miterLimit = 10;
};

class Path2D : public VectorElementBase2D {
public:
    PathGeometry2D data;
    // For those who scale the path into a box; the element itself does not look at it.
    std::optional<Dimensions> size;

    Path2D() = default;
    explicit Path2D(PathGeometry2D data) : data(std::move(data)) { }

    // The copy whose geometry the matrix maps. Its transform and the thickness of its stroke stay as they are.
    Path2D clone(const Matrix2D& matrix) const;
    // As drawn, on the page.
    Rectangle2D computeBounds() const;

    bool operator==(const Path2D& other) const = default;
};

struct TextRun2D {
    QString text;
    // From the element's origin to where the run starts.
    Point2D offset;

    bool operator==(const TextRun2D& other) const = default;
};

class Text2D : public VectorElementBase2D {
public:
    std::vector<TextRun2D> runs;
    QString fontFamily;
    UFloat fontSize;
    UFloat lineHeight;
    float characterSpacing = 0;
    quint16 fontWeight = 400;
    quint16 verticalStem = 80;

    QString text() const;
    void setText(const QString& text);

    // The copy that stands where the matrix moves it.
    Text2D clone(const Matrix2D& matrix) const;
    // As laid out, on the page.
    Rectangle2D computeBounds() const;

    bool operator==(const Text2D& other) const = default;
};

// One thing to draw, a path or a text: what the shapes produce, the viewer paints and the file receives.
// `element->fill` reads what both kinds have; `std::get_if<Path2D>(&element)` tells them apart.
class IVectorElement2D : public std::variant<Path2D, Text2D> {
public:
    using variant::variant;

    VectorElementType type() const { return static_cast<VectorElementType>(index() + 1); }
    const VectorElementBase2D* operator->() const;
    IVectorElement2D clone(const Matrix2D& matrix) const;
    Rectangle2D computeBounds() const;
};
