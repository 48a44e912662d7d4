#pragma once

#include <drawing/PointerInput.h>
#include <geometry/Circle2D.h>
#include <geometry/PathGeometry2D.h>

#include <QPainterPath>

// Builds the outline of a pressure-sensitive pen stroke while it is drawn. Each input sample becomes a circle, joined
// to the previous one by their outer tangents. The returned paths use the nonzero winding fill rule.
//
//     painter.fillPath(ink.start(press), color);       // draws only the new piece of the stroke
//     painter.fillPath(ink.apply(moves), color);
//     record.outline = toPortable(ink.end());
class BlobInk {
public:
    // Stroke width at full pressure. Changes apply from the next sample on.
    UFloat strokeThickness;
    // Scales the width with the pressure, down to 25 %.
    bool enablePressure = true;
    // Maximum distance between the outline and the exact circles.
    UFloat flatteningTolerance = 0.025F;
    // Length by which each new piece overlaps the previous one. Without an overlap, antialiasing would make the joint
    // visible. With an overlap of two pixels, combined by `blendInk`, the pieces look like a single stroke.
    UFloat overlap = 0;
    // Maps input coordinates to outline coordinates. `strokeThickness` is in outline coordinates.
    Matrix2D transform;

    Circle2D createVertex(const PointerInput& input) const;

    // Starts a stroke and returns its initial dot.
    QPainterPath start(const PointerInput& input);
    // Adds samples and returns the outline of the new piece only, so the cost does not depend on the stroke's length.
    QPainterPath apply(std::span<const PointerInput> inputs);
    // Like `apply`, but without adding the samples. Used for the predicted end of the stroke.
    QPainterPath preview(std::span<const PointerInput> inputs) const;
    // Ends the stroke and returns its complete outline.
    QPainterPath end();

    bool isDrawing() const { return !_vertices.empty(); }
    // The center line of the stroke. Valid until the next `start`.
    const PathFigure2D& polyline() const { return _polyline; }

private:
    std::size_t overlapStart() const;

    std::vector<Circle2D> _vertices;
    PathFigure2D _polyline;
};
