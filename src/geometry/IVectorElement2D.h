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

// Fill, stroke and position of an element. A new element is invisible.
class VectorElementBase2D {
public:
    // 0 means no stroke.
    UFloat strokeThickness;
    ColorComponents stroke;
    ColorComponents fill;
    BlendMode2D blendMode = BlendMode2D::Normal;
    // Maps element coordinates to page coordinates.
    Matrix2D transform;
    CapStyle startCap = CapStyle::Flat;
    CapStyle endCap = CapStyle::Flat;
    LineJoin lineJoin = LineJoin::Miter;

    bool hasStroke() const { return strokeThickness > 0 && !stroke.isTransparent(); }
    bool hasFill() const { return !fill.isTransparent(); }

    UDouble miterLimit() const { return _miterLimit; }
    // Throws if the limit is less than 1.
    void setMiterLimit(UDouble limit);

    bool operator==(const VectorElementBase2D& other) const = default;

private:
    UDouble _miterLimit = 10;
};

class Path2D : public VectorElementBase2D {
public:
    PathGeometry2D data;
    // Size of the area that a signature was drawn in. Previews of the signature show this whole area.
    std::optional<Dimensions> size;

    Path2D() = default;
    explicit Path2D(PathGeometry2D data) : data(std::move(data)) { }

    // Returns a copy with transformed geometry. Its `transform` and stroke thickness do not change.
    Path2D clone(const Matrix2D& matrix) const;
    // Returns the bounds of the path and its stroke after applying `transform`, in page coordinates.
    Rectangle2D computeBounds() const;

    bool operator==(const Path2D& other) const = default;
};

struct TextRun2D {
    QString text;
    // The start of the run, relative to the element's origin.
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

    // Returns a copy whose `transform` is multiplied by the matrix.
    Text2D clone(const Matrix2D& matrix) const;
    // Returns the bounds of the text lines after applying `transform`, in page coordinates. The height depends on the
    // line height, not on the glyphs.
    Rectangle2D computeBounds() const;

    bool operator==(const Text2D& other) const = default;
};

// A single path or text. The appearance of an annotation is a list of such elements. Use `element->fill` for members
// that both types have, and `std::get_if<Path2D>(&element)` to distinguish them.
class IVectorElement2D : public std::variant<Path2D, Text2D> {
public:
    using variant::variant;

    VectorElementType type() const { return static_cast<VectorElementType>(index() + 1); }
    const VectorElementBase2D* operator->() const;
    IVectorElement2D clone(const Matrix2D& matrix) const;
    Rectangle2D computeBounds() const;
};
