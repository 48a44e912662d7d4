#pragma once

#include <geometry/Line2D.h>

enum class CharacterAlignment : quint8 { Left = 0, Right = 1, Center = 2, Justify = 3 };

struct UprightQuad;

// The position of a run of text, which may be rotated. The first two points are its lower edge in reading direction.
// The fourth point is above the first one.
struct TextQuad2D {
    Point2D point1;
    Point2D point2;
    Point2D point3;
    Point2D point4;

    bool isEmpty() const { return point1.isOrigin() && point2.isOrigin() && point3.isOrigin() && point4.isOrigin(); }
    std::array<Point2D, 4> points() const { return {point1, point2, point3, point4}; }
    Rectangle2D bounds() const { return Rectangle2D::from(points()); }
    bool isLeftToRight() const { return (point2 - point1).cross(point4 - point1) >= 0; }
    Angle rotation() const;

    UprightQuad normalize() const;
    TextQuad2D transform(const Matrix2D& matrix) const;

    bool contains(const Point2D& point, double tolerance = 0) const;
    bool intersectsWith(const Line2D& line, double tolerance = 0) const;
    // The quad that covers both, with the rotation of this one.
    TextQuad2D unite(const TextQuad2D& other) const;
    friend TextQuad2D operator+(const TextQuad2D& a, const TextQuad2D& b) { return a.unite(b); }
    // Whether both have the same rotation and reading direction.
    bool isSameFlow(const TextQuad2D& other, double tolerance = 0) const;
    // Despite its name, returns true if a selection along this line runs forward: in reading direction if only one line
    // of text is selected (`asSingular`), otherwise down to the next lines.
    bool isOpposing(const Line2D& selectionLine, bool asSingular) const;
    // The gap between two quads of one line of text.
    static TextQuad2D createSpace(const TextQuad2D& quad1, const TextQuad2D& quad2);

    bool operator==(const TextQuad2D& other) const = default;
};

// The bounds of a quad after `matrix` has made its text horizontal and left-to-right.
struct UprightQuad {
    Rectangle2D rectangle;
    Matrix2D matrix;
};
