#pragma once

#include <geometry/IVectorGraphic.h>

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace LineEndStyles {
Q_NAMESPACE
QML_NAMED_ELEMENT(LineEndStyle)
enum class LineEndStyle : qint32 {
    None = 0,
    Square = 1,
    Circle = 2,
    Diamond = 3,
    ArrowOpen = 4,
    ArrowOpenReversed = 5,
    ArrowClosed = 6,
    ArrowClosedReversed = 7,
    Butt = 8,
    Slash = 9,
};
Q_ENUM_NS(LineEndStyle)
} // namespace LineEndStyles
using LineEndStyles::LineEndStyle;

// A line with a shape at each end and an optional label above it, for measured distances. The size of the shapes
// depends on the line's thickness and length.
class LineArrow : public IVectorGraphic {
public:
    Line2D line;
    LineEndStyle startStyle = LineEndStyle::None;
    LineEndStyle endStyle = LineEndStyle::None;
    UFloat thickness = 1;
    ColorComponents strokeColor;
    ColorComponents fillColor;
    QString labelText;
    ColorComponents labelColor;
    UFloat labelSize;
    QString labelFontFamily;
    // Rotation of the page. The label reads from left to right on the rotated page.
    Angle targetRotation;
    bool includeMeasurementButts = false;

    // Returns the path, and the label if there is one.
    std::vector<IVectorElement2D> draw() const override;

    static Path2D create(const Line2D& line, LineEndStyle startStyle, LineEndStyle endStyle, UFloat thickness,
        ColorComponents stroke, ColorComponents fill = {});
    // Creates the arrow head at the end of the line. `angle` is the angle between the line and each side of the head.
    // Above 90°, the head points back to the start of the line.
    static PathFigure2D createOpenArrow(const Line2D& line, double arrowLength, Angle angle);

private:
    Path2D createPath() const;
    Text2D createLabel() const;
};
