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

// A line with a shape at each end and, for measured distances, a label above it. The sizes follow from the thickness
// and the length of the line.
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
    // How the page is turned that shows the label: it reads from left to right there.
    Angle targetRotation;
    bool includeMeasurementButts = false;

    // The path, and the label if there is one.
    std::vector<IVectorElement2D> draw() const override;

    static Path2D create(const Line2D& line, LineEndStyle startStyle, LineEndStyle endStyle, UFloat thickness,
        ColorComponents stroke, ColorComponents fill = {});
    // The head at the line's end. With more than a quarter turn its wings point past the tip.
    static PathFigure2D createOpenArrow(const Line2D& line, double arrowLength, Angle angle);

private:
    Path2D createPath() const;
    Text2D createLabel() const;
};
