#pragma once

#include <geometry/ColorComponents.h>
#include <geometry/TextQuad2D.h>

#include <ostream>

// Formats these values in the messages of failed comparisons.
inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

inline void PrintTo(const Point2D& point, std::ostream* out)
{
    *out << '(' << point.x << ", " << point.y << ')';
}

inline void PrintTo(const Rectangle2D& rectangle, std::ostream* out)
{
    PrintTo(rectangle.bottomLeft(), out);
    PrintTo(rectangle.topRight(), out);
}

inline void PrintTo(const Line2D& line, std::ostream* out)
{
    PrintTo(line.point1, out);
    PrintTo(line.point2, out);
}

inline void PrintTo(const Matrix2D& matrix, std::ostream* out)
{
    *out << matrix.toString(6).toStdString();
}

inline void PrintTo(const ColorComponents& color, std::ostream* out)
{
    *out << color.hexArgb().toStdString();
}
