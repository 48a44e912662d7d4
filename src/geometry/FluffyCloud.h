#pragma once

#include <geometry/Circle2D.h>
#include <geometry/IVectorGraphic.h>

// The border of a cloud: round bumps along the edges of a polygon.
class FluffyCloud : public IVectorGraphic {
public:
    // The bumps are centered on the edges of this polygon.
    Polygon2D shape;
    // Radius of the bumps. 0 draws the plain polygon.
    UFloat radius;
    // Distance between the centers of adjacent bumps, relative to their diameter. Smaller values mean more overlap.
    ProportionF overlap = 5 / 6.0f;
    // Extends each bump by this angle into the next one.
    Angle overshoot;
    // Spreads the bumps so that each edge has a whole number of them.
    bool isStretched = false;
    // Draws the bumps on the inner side of the edges.
    bool isInverted = false;
    UFloat strokeThickness;
    ColorComponents strokeColor;
    ColorComponents fillColor;

    static UFloat computeRadius(UFloat strokeThickness) { return 5 * strokeThickness; }
    // A cloud that fills the bounds, as a rectangle or an ellipse. If the bounds are too small for this radius, the
    // bumps are smaller.
    static FluffyCloud createFromBounds(
        const Rectangle2D& bounds, UFloat radius, UFloat strokeThickness, bool isRound = false);
    static Rectangle2D computeBounds(const Polygon2D& shape, UFloat radius, UFloat strokeThickness);

    // Sets `bounds` to the area that the cloud covers.
    void measure() { bounds = computeBounds(shape, radius, strokeThickness); }
    std::vector<IVectorElement2D> draw() const override;

private:
    struct Bump;

    void fitInto(const Rectangle2D& box, UFloat newRadius, bool isRound);
    std::vector<Circle2D> createCircles() const;
    std::vector<Bump> createBumps() const;
    PathFigure2D createOutline() const;
};
